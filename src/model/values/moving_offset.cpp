/*
 * Adds an offset that changes over time to a keyed position. If the offset doesn't visibly change,
 * it just shifts the values. Otherwise AddMovingOffset keeps a copy of the position, whose sum
 * with the offset is the path to follow, and goes through the spans between keys in order: IsSeen
 * looks for a visible miss, BendAlong fits a curve, and a span that still misses gets another key.
 */
#include "model/values/moving_offset.h"

#include <algorithm>
#include <cmath>

#include "model/time_math.h"

namespace {

using Path = std::function<MVPoint(double time)>;
using Key = MVPointParameter::Key;

constexpr double kVisible = 1e-4;  // a tenth of a pixel in Full HD
constexpr size_t kMostKeys = 10'000;

// Looks at the corners and at each frame between the two times. In long spans it looks at fewer places: a prime number
// of them, which full turns don't coincide with.
bool IsSeen(const Path& difference, double from, double to, const std::vector<double>& corners, double frameRate) {
    const auto isSeenAt = [&](double time) {
        const MVPoint way = difference(time);
        return std::hypot(way.x, way.y) > kVisible;
    };
    // Takes the corners after `from`, up to and including `to`; they must be sorted.
    const auto first = std::ranges::upper_bound(corners, from), last = std::ranges::upper_bound(corners, to);
    if (std::any_of(first, last, isSeenAt)) return true;
    const auto steps = std::clamp<int64_t>(RoundToInteger((to - from) / FrameLength(frameRate)), 1, 997);
    for (int64_t i = 1; i < steps; ++i) {
        if (isSeenAt(std::lerp(from, to, static_cast<double>(i) / static_cast<double>(steps)))) return true;
    }
    return false;
}

void SetHandlesBetween(Key& a, Key& b, MVControlPoint<MVPoint> afterA, MVControlPoint<MVPoint> beforeB) {
    a.next = afterA;
    b.previous = beforeB;
    a.Set(MVKey::Automatic, false);
    b.Set(MVKey::Automatic, false);
}

// The curve that meets the path at the thirds of the time between the keys.
void BendAlong(const Path& path, Key& a, Key& b) {
    // With handles at the thirds, time runs evenly along the curve, so its values at 1/3 and 2/3
    // give two linear equations for the handles. A straight path with p = 1, q = 2 and end = 3
    // yields 1 and -1.
    const double third = (b.time - a.time) / 3;
    const MVPoint p = path(a.time + third) - a.value, q = path(b.time - third) - a.value, end = b.value - a.value;
    SetHandlesBetween(a, b, {third, (p * 18 - q * 9 + end * 2) / 6}, {-third, (q * 18 - p * 9 - end * 11) / 6});
}

}  // namespace

void AddMovingOffset(MVPointParameter& position, MVMovingOffset offset, int64_t origin, double frameRate) {
    std::ranges::sort(offset.corners);
    const double first = offset.corners.empty() ? 0 : offset.corners.front();
    const double last = offset.corners.empty() ? 0 : offset.corners.back();
    const MVPoint start = offset.at(first);
    if (!IsSeen([&](double time) { return offset.at(time) - start; }, first, last, offset.corners, frameRate)) {
        position.MapValues([=](MVPoint place) { return place + start; }, [](MVPoint handle) { return handle; });
        return;
    }

    // The path must come from the unchanged values, as the keys of `position` are rewritten below.
    const MVKeyedValue<MVPoint> before = position;
    const Path path = [&](double time) { return before.GetValueAtTime(time) + offset.at(time); };
    const Path miss = [&](double time) { return position.GetValueAtTime(time) - path(time); };
    const auto addKey = [&](double time) {
        if (position.FindKeyAtTime(time)) return;
        const size_t i = static_cast<size_t>(&position.InsertKey(path(time), time) - position.Keys().data());
        const auto keys = position.Keys();
        // A new key splits a span whose handles were made for its whole length, so both parts
        // start out linear.
        if (i > 0) SetHandlesBetween(keys[i - 1], keys[i], {}, {});
        if (i + 1 < keys.size()) SetHandlesBetween(keys[i], keys[i + 1], {}, {});
    };

    for (Key& key : position.Keys()) key.value = key.value + offset.at(key.time);
    addKey(first);
    addKey(last);
    for (size_t i = 0; i + 1 < position.Keys().size();) {
        Key &a = position.Keys()[i], &b = position.Keys()[i + 1];
        const auto isWrong = [&] { return IsSeen(miss, a.time, b.time, offset.corners, frameRate); };
        if (isWrong()) BendAlong(path, a, b);

        // Where that isn't enough, the curve gets a key at the next corner, else halfway.
        const auto corner = std::ranges::upper_bound(offset.corners, a.time);
        const bool hasCorner = corner != offset.corners.end() && *corner < b.time;
        // Rounding to a frame needs the time with `origin` added; the times of keys are without
        // it.
        const double middle = static_cast<double>(origin) + std::midpoint(a.time, b.time);
        const double time = hasCorner ? *corner : static_cast<double>(TimeOnFrame(middle, frameRate) - origin);
        // After an insertion `i` stays, and the shorter span is looked at again. It moves on when
        // the span fits, when no time strictly between its ends is found, or at the limit of keys.
        if (time > a.time && time < b.time && position.Keys().size() < kMostKeys && isWrong()) {
            addKey(time);
        } else {
            ++i;
        }
    }
}
