#include "timeline/ruler/ruler_ticks.h"

#include <algorithm>
#include <cmath>

#include "corelib/text/format.h"
#include "model/time_math.h"
#include "model/timecode.h"

namespace {

constexpr double kLabelWidth = 64;  // in points

// The distance between two ticks. A count of 0 means that there are no such ticks.
struct Step {
    enum Unit { Hours, Minutes, Seconds, Frames } unit = Frames;
    int count = 0;
};
struct Steps {
    Step major, minor;
};

// For minutes and seconds: rounds `atLeast` up to a distance that is easy to read.
Steps RoundSixtieths(int atLeast, Step::Unit unit) {
    const auto larger = static_cast<Step::Unit>(unit - 1);
    if (atLeast > 30) return {{larger, 1}, {unit, 10}};
    if (atLeast > 10) return {{unit, 30}, {unit, 10}};
    if (atLeast > 5) return {{unit, 10}, {unit, 1}};
    if (atLeast > 1) return {{unit, 5}, {unit, 1}};
    return {{unit, 1}, {}};
}

Steps RoundFrames(int atLeast, double frameRate) {
    const auto perSecond = static_cast<int>(RoundToInteger(frameRate));
    if (atLeast > frameRate / 2) return {{Step::Seconds, 1}, {Step::Frames, atLeast <= 10 ? 1 : 0}};
    int frames = atLeast;
    while (frames < perSecond / 2 && perSecond % frames != 0) ++frames;
    if (perSecond % frames != 0) frames = atLeast;
    return {{Step::Frames, frames}, {Step::Frames, frames > 1 && frames <= 10 ? 1 : 0}};
}

Steps GetTickSteps(const MVTimeScale& scale, double frameRate) {
    const double labels = std::max(1.0, std::floor(scale.width / kLabelWidth));
    const double frames = std::ceil(static_cast<double>(scale.GetSpan()) / labels / FrameLength(frameRate));
    const auto perSecond = static_cast<double>(RoundToInteger(frameRate));  // durations have no dropped frame numbers
    const MVTimecode least = FramesToTimecode(std::max<int64_t>(RoundToInteger(frames), 1), perSecond);
    if (least.hours) {
        const int hours = least.hours + (least.minutes || least.seconds || least.frames ? 1 : 0);
        if (hours == 1) return {{Step::Hours, 1}, {Step::Minutes, 30}};
        return {{Step::Hours, hours}, {Step::Hours, hours <= 10 ? 1 : 0}};
    }
    if (least.minutes) return RoundSixtieths(least.minutes + (least.seconds || least.frames ? 1 : 0), Step::Minutes);
    if (least.seconds) return RoundSixtieths(least.seconds + (least.frames ? 1 : 0), Step::Seconds);
    return RoundFrames(least.frames, frameRate);
}

// Drop-frame time codes skip this many frame numbers at the start of most minutes, to stay in step with the clock.
int GetDroppedFrames(double frameRate) {
    const auto isRate = [=](double rate) { return std::abs(frameRate - rate) < 0.001; };  // or 30000/1001 exactly
    return isRate(29.97) ? 2 : isRate(59.94) ? 4 : 0;
}

// Returns the time code that follows `from` after one step. Steps are counted in time codes, not in milliseconds, so
// that labels stay round numbers where frame numbers are dropped.
MVTimecode Advance(const MVTimecode& from, const Step& step, double frameRate) {
    const auto next = [&](int value) { return (value / step.count + 1) * step.count; };
    const auto perSecond = static_cast<int>(RoundToInteger(frameRate));
    MVTimecode to = from;
    switch (step.unit) {
        case Step::Hours: to = {next(from.hours), 0, 0, 0}; break;
        case Step::Minutes: to = {from.hours, next(from.minutes), 0, 0}; break;
        case Step::Seconds: to = {from.hours, from.minutes, next(from.seconds), 0}; break;
        case Step::Frames:
            to.frames = next(from.frames);
            // Otherwise, its label would overlap the one of the next second.
            if (perSecond - to.frames < step.count / 2) to.frames = perSecond;
            break;
    }
    if (to.frames >= perSecond) {
        to.frames = 0;
        ++to.seconds;
    }
    to.minutes += to.seconds / 60;
    to.seconds %= 60;
    to.hours += to.minutes / 60;
    to.minutes %= 60;
    const int dropped = GetDroppedFrames(frameRate);
    if (to.seconds == 0 && to.minutes % 10 != 0) to.frames = std::max(to.frames, dropped);
    return to;
}

// Drop-frame time codes start again each day, but the ruler continues.
MVTimecode FindTimecode(int64_t time, double frameRate) {
    const int64_t frame = FrameAt(static_cast<double>(time), frameRate);
    const int64_t day = TimecodeToFrames({24}, frameRate);
    MVTimecode code = FramesToTimecode(frame % day, frameRate);
    code.hours += static_cast<int32_t>(24 * (frame / day));
    return code;
}

std::string MakeLabel(const MVTimecode& code, Step::Unit unit, double frameRate) {
    switch (unit) {
        case Step::Hours: return FormatString("%dh", code.hours);
        case Step::Minutes:
            return code.minutes ? FormatString("%dm", code.minutes) : FormatString("%02d:%02dm", code.hours, 0);
        case Step::Seconds:
            return code.seconds ? FormatString("%ds", code.seconds) : FormatString("%02d:%02ds", code.minutes, 0);
        case Step::Frames: break;
    }
    if (code.frames == 0) return FormatString("%02ds", code.seconds);
    // Where frame numbers are dropped, a minute has no frame 0 that could show the second.
    const bool showsSecond = code.frames <= GetDroppedFrames(frameRate);
    return (showsSecond ? FormatString("%02ds", code.seconds) : "") + FormatString("%02df", code.frames);
}

}  // namespace

std::vector<MVRulerTick> ListRulerTicks(const MVTimeScale& scale, double frameRate) {
    std::vector<MVRulerTick> ticks;
    if (scale.GetSpan() <= 0 || scale.width <= 0 || IsNearZero(frameRate)) return ticks;
    const auto [major, minor] = GetTickSteps(scale, frameRate);
    const auto timeOf = [=](const MVTimecode& code) {
        return TimeOfFrame(TimecodeToFrames(code, frameRate), frameRate);
    };

    // Starts at a round number before the visible part.
    const MVTimecode start = FindTimecode(scale.start, frameRate);
    MVTimecode at{start.hours / std::max(major.unit == Step::Hours ? major.count : 1, 1) *
                  (major.unit == Step::Hours ? major.count : 1)};
    if (major.unit >= Step::Minutes) {
        at.minutes = major.unit == Step::Minutes ? start.minutes / major.count * major.count : start.minutes;
    }
    if (major.unit >= Step::Seconds) {
        at.seconds = major.unit == Step::Seconds ? start.seconds / major.count * major.count : start.seconds;
    }
    if (at.seconds == 0 && at.minutes % 10 != 0) at.frames = GetDroppedFrames(frameRate);

    while (timeOf(at) <= scale.end) {
        ticks.push_back({timeOf(at), MakeLabel(at, major.unit, frameRate)});
        const MVTimecode next = Advance(at, major, frameRate);
        const int64_t end = std::min(timeOf(next), scale.end + 1);
        if (minor.count) {
            for (MVTimecode between = Advance(at, minor, frameRate); timeOf(between) < end;
                 between = Advance(between, minor, frameRate)) {
                ticks.push_back({timeOf(between), ""});
            }
        }
        at = next;
    }
    return ticks;
}
