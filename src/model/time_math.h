// The rounding rules of times, all in one place: mixed ones make keys creep with every drag.
//
// Times of a composition are whole milliseconds. Key times are doubles, counted from their object's origin, and may
// be negative. Frame rates are frames per second; a rate of 0 has no frames, and everything is at time 0.
// From times to pixels and back goes RescaleRounded (imaging/core/rational.h), which can't overflow.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <span>

constexpr double kTolerance = 0x1p-52;  // absolute, for times and values alike

inline bool IsNearZero(double value) { return std::abs(value) <= kTolerance; }
inline bool IsSame(double a, double b) { return IsNearZero(a - b); }

// Rounds halves away from zero, and saturates.
inline int64_t RoundToInteger(double value) {
    if (std::abs(value) < 0x1p63) return static_cast<int64_t>(std::round(value));
    if (std::isnan(value)) return 0;
    return value < 0 ? std::numeric_limits<int64_t>::min() : std::numeric_limits<int64_t>::max();
}

// Beyond the end of any composition, and small enough that sums of times can't overflow.
constexpr int64_t kFarthestTime = int64_t{1} << 50;
inline int64_t LimitTime(int64_t time) { return std::clamp(time, -kFarthestTime, kFarthestTime); }

inline double FrameLength(double frameRate) { return IsNearZero(frameRate) ? 0 : 1000 / frameRate; }

// The frame whose start is nearest.
inline int64_t FrameAt(double time, double frameRate) { return RoundToInteger(time * frameRate / 1000); }

inline int64_t TimeOfFrame(int64_t frame, double frameRate) {
    return IsNearZero(frameRate) ? 0 : static_cast<int64_t>(static_cast<double>(frame) * 1000 / frameRate);
}

// The frame that is seen at that time.
inline int64_t FrameSeenAt(int64_t time, double frameRate) {
    int64_t frame = FrameAt(static_cast<double>(time), frameRate) + 1;
    while (frame > 0 && TimeOfFrame(frame, frameRate) > time) --frame;
    return std::max<int64_t>(frame, 0);
}

// Puts the time cursor, the ends of objects and bookmarks on a frame.
inline int64_t TimeOnFrame(double time, double frameRate) { return TimeOfFrame(FrameAt(time, frameRate), frameRate); }

// The time of the first frame that doesn't begin before `time`. Sums of times in whole milliseconds can be two too
// late.
inline int64_t FindFrameFrom(double time, double frameRate) {
    const double rounding = std::min(2.0, FrameLength(frameRate) / 2);
    return TimeOfFrame(RoundToInteger(std::ceil((time - rounding) / 1000 * frameRate)), frameRate);
}

// Sums of times in whole milliseconds may lie one beside the start of a frame. Returns that start for them, and other
// times as they are.
template <class Time>
Time OnNearFrame(Time time, double frameRate) {
    const auto frame = static_cast<Time>(TimeOnFrame(static_cast<double>(time), frameRate));
    return std::abs(frame - time) <= 1 ? frame : time;
}

// Puts a key on a frame: rounded down, so that keys on both sides of the origin keep their distances.
inline double KeyTimeOnFrame(double time, double frameRate) {
    return IsNearZero(frameRate) ? 0 : std::floor(static_cast<double>(FrameAt(time, frameRate)) * 1000 / frameRate);
}

// Where a look changes at once, the last key of the old look lies just before the frame on which the new one begins.
// Put on that frame, it would hide the new look there. So it is placed together with the next key: returns its distance
// from that, and 0 for all other keys. `times` are those of a property's keys in the composition, in their order.
inline double GetLeadToChange(std::span<const double> times, size_t key, double frameRate) {
    constexpr double kMostLead = 2;  // a millisecond, unless the object was slowed down
    // Before the start of the composition, the two roundings differ.
    const auto isOnFrame = [=](double time) {
        return IsSame(KeyTimeOnFrame(time, frameRate), time) ||
               IsSame(static_cast<double>(TimeOnFrame(time, frameRate)), time);
    };
    size_t change = key;
    while (change + 1 < times.size() && times[change + 1] - times[change] <= kMostLead) ++change;
    return isOnFrame(times[key]) && !isOnFrame(times[change]) ? 0 : times[change] - times[key];
}
