/*
 * Makes the way between two neighbouring position keys straight if the object grows evenly there
 * while one corner of its bounds ends where it began. Scale and corners are sampled at a few
 * times, not followed along the whole way. Tests that only read the keys come before those that
 * need bounds and matrices.
 */
#include "editor/fixed_edges.h"

#include <cmath>
#include <iterator>

namespace {

bool IsNear(MVPoint a, MVPoint b) {
    constexpr double kHardlySeen = 0.001;  // in heights of the frame
    return std::hypot(a.x - b.x, a.y - b.y) < kHardlySeen;
}

// A scale that goes from 1 to 2 in 1000 ms has to be near 1.25 after 250 ms. A scale that doesn't
// change is refused.
bool GrowsEvenly(const MVPointParameter& scale, double start, double end) {
    const MVPoint from = scale.GetValueAtTime(start), to = scale.GetValueAtTime(end);
    const double early = start + (end - start) / 4;  // in the middle, half is done even if both ends are eased
    return !IsNear(from, to) && IsNear(scale.GetValueAtTime(early), from + (to - from) / 4);
}

bool HasFixedCorner(const MVObject& object, double start, double end) {
    const auto findCorners = [&](double time) {  // its parents may move
        return TransformQuad(object.GetTransform().GetLocalMatrix(time), MVQuad(object.GetBoundsAtTime(time)));
    };
    const MVQuad from = findCorners(start), to = findCorners(end);
    for (size_t i = 0; i < std::size(from.corners); ++i) {
        if (IsNear(from.corners[i], to.corners[i])) return true;
    }
    return false;
}

}  // namespace

bool KeepFixedEdges(MVObject& object) {
    const MVPointParameter& scale = object.GetTransform().GetScale();
    if (!scale.HasKeys()) return false;
    const auto keys = object.GetTransform().GetPosition().Keys();
    bool hasChanged = false;
    for (size_t i = 1; i < keys.size(); ++i) {
        auto &key = keys[i - 1], &next = keys[i];
        // Time 0 in both handles that face each other means that this piece is straight already.
        const bool isStraight = key.next.time == 0 && next.previous.time == 0;
        if (isStraight || !key.Has(MVKey::Automatic) || !next.Has(MVKey::Automatic)) continue;
        if (IsNear(key.value, next.value) || !GrowsEvenly(scale, key.time, next.time)) continue;
        if (!HasFixedCorner(object, key.time, next.time)) continue;
        key.next = next.previous = {};
        hasChanged = true;
    }
    return hasChanged;
}
