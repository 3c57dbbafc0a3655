/*
 * Evaluates and edits a value that is either one constant or follows keys over time. A lookup
 * finds the neighbouring keys by binary search, InterpolateKeys chooses between a rest, a line and
 * a curve, and Mix<T> does the arithmetic for the type; texts skip this and change in steps. The
 * searches rely on keys_ being sorted by time, so edits insert or rotate keys into place. Handles
 * are offsets from their own key, and automatic ones depend on the neighbours, so they are
 * computed anew when neighbours change. References to keys hold only until the next insertion,
 * removal or reordering.
 */
#include "model/values/keyed.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <ranges>

#include "model/time_math.h"

namespace {

// The weights of a point on the curve between two keys: of the first key, its handle, the second key's handle, and the
// second key.
struct CurveWeights {
    // For a parameter s and r = 1 - s these are r³, 3r²s, 3rs² and s³, which sum up to 1. Halfway
    // they are 0.125, 0.375, 0.375 and 0.125.
    double first, afterFirst, beforeSecond, second;
};

bool IsZero(double offset) { return IsNearZero(offset); }
bool IsZero(MVPoint offset) { return IsNearZero(offset.x) && IsNearZero(offset.y); }
bool IsZero(const MVColor& offset) {
    return IsNearZero(offset.red) && IsNearZero(offset.green) && IsNearZero(offset.blue);
}

// Values in the middle between equal keys differ from them by rounding, and files keep only six decimals.
constexpr double kPrecision = 2e-6;
bool IsSameValue(double a, double b) { return std::abs(a - b) < kPrecision; }
bool IsSameValue(MVPoint a, MVPoint b) { return IsSameValue(a.x, b.x) && IsSameValue(a.y, b.y); }
bool IsSameValue(const MVColor& a, const MVColor& b) {
    return IsSameValue(a.red, b.red) && IsSameValue(a.green, b.green) && IsSameValue(a.blue, b.blue);
}
bool IsSameValue(const MVPathVertex& a, const MVPathVertex& b) {
    return IsSameValue(a.before, b.before) && IsSameValue(a.point, b.point) && IsSameValue(a.after, b.after);
}
// Outlines with different numbers of vertices are never the same, even if one begins like the
// other.
bool IsSameValue(const MVVertices& a, const MVVertices& b) {
    return std::ranges::equal(a, b, [](auto& one, auto& other) { return IsSameValue(one, other); });
}
bool IsSameValue(const MVGradient& a, const MVGradient& b) { return a == b; }

// The arithmetic of interpolation for a type of value. Numbers, points and colours are simply added.
template <class T>
struct Mix {
    static bool IsNoOffset(const T& offset) { return IsZero(offset); }

    // The weights sum up to `total`.
    static T Line(const T& a, double weightA, const T& b, double weightB, double total) {
        // Each weight is the distance to the opposite key. For keys at 10 and 20 and the time 12,
        // a weighs 8, b weighs 2 and the total is 10.
        return (b * weightB + a * weightA) / total;
    }
    // Handles hold offsets, so the control points of the curve are the sums of a key's value and
    // its handle's value.
    static T Curve(const MVAnimationKey<T>& a, const MVAnimationKey<T>& b, const CurveWeights& weights) {
        return a.value * weights.first + (a.value + a.next.value) * weights.afterFirst +
               (b.value + b.previous.value) * weights.beforeSecond + b.value * weights.second;
    }

    // The offsets of an automatic handle, and of the opposite handle.
    static T Slope(const T& from, const T& to, double parts) { return (to - from) / parts; }
    static T Opposite(const T& slope) { return -slope; }
    // Of two offsets
    static T Sum(const T& a, double weightA, const T& b, double weightB) { return a * weightA + b * weightB; }
};

// Integers are rounded towards 0. A small tolerance compensates for inexact sums.
template <>
struct Mix<int32_t> {
    // 2.9999999 becomes 3, but 2.7 becomes 2 and -2.7 becomes -2. The clamp comes before the cast,
    // because converting a double that an integer cannot hold is undefined.
    static int32_t Cut(double value) {
        const double nearest = std::round(value);
        value = std::abs(value - nearest) < 1e-6 ? nearest : std::trunc(value);
        return static_cast<int32_t>(std::clamp<double>(value, INT32_MIN, INT32_MAX));
    }

    static double Add(double a, double b) { return a + b; }  // more than an integer holds

    static bool IsNoOffset(int32_t) { return true; }  // only the time of a handle matters
    static int32_t Line(int32_t a, double weightA, int32_t b, double weightB, double total) {
        return Cut(Mix<double>::Line(a, weightA, b, weightB, total));
    }
    static int32_t Curve(const MVAnimationKey<int32_t>& a, const MVAnimationKey<int32_t>& b,
                         const CurveWeights& weights) {
        return Cut(a.value * weights.first + Add(a.value, a.next.value) * weights.afterFirst +
                   Add(b.value, b.previous.value) * weights.beforeSecond + b.value * weights.second);
    }
    // The factor 1.0 makes the subtraction one of doubles, as the difference of two integers can
    // overflow. Small slopes vanish: from 2 to 7 in 12 parts gives 0.
    static int32_t Slope(int32_t from, int32_t to, double parts) { return Cut((1.0 * to - from) / parts); }
    static int32_t Opposite(int32_t slope) { return -slope; }
    static int32_t Sum(int32_t a, double weightA, int32_t b, double weightB) { return Cut(a * weightA + b * weightB); }
};

// Outlines are mixed vertex by vertex, up to the shorter one. Vertices that a handle lacks have no offset there.
template <>
struct Mix<MVVertices> {
    // Offsets that are present but zero still count as a handle, so such a segment is computed as
    // a curve.
    static bool IsNoOffset(const MVVertices& offset) { return offset.empty(); }

    static MVVertices Line(const MVVertices& a, double weightA, const MVVertices& b, double weightB, double total) {
        MVVertices result(std::min(a.size(), b.size()));
        for (size_t i = 0; i < result.size(); ++i) {
            result[i] = Mix<MVPathVertex>::Line(a[i], weightA, b[i], weightB, total);
        }
        return result;
    }
    static MVVertices Curve(const MVAnimationKey<MVVertices>& a, const MVAnimationKey<MVVertices>& b,
                            const CurveWeights& weights) {
        // The key's own value carries the weight of its handle too, and the offset is added on
        // top. That way a handle with fewer vertices, or none, leaves the remaining vertices well
        // defined.
        const MVVertices &after = a.next.value, &before = b.previous.value;
        MVVertices result(std::min(a.value.size(), b.value.size()));
        for (size_t i = 0; i < result.size(); ++i) {
            result[i] = a.value[i] * (weights.first + weights.afterFirst) +
                        b.value[i] * (weights.beforeSecond + weights.second);
            if (i < after.size()) result[i] = result[i] + after[i] * weights.afterFirst;
            if (i < before.size()) result[i] = result[i] + before[i] * weights.beforeSecond;
        }
        return result;
    }

    static MVVertices Slope(const MVVertices& from, const MVVertices& to, double parts) {
        MVVertices result(std::min(from.size(), to.size()));
        for (size_t i = 0; i < result.size(); ++i) result[i] = (to[i] - from[i]) / parts;
        return result;
    }
    static MVVertices Opposite(const MVVertices&) { return {}; }  // paths have no handle before a key
    // Takes the longer length, unlike Line and Slope, so that an empty operand changes nothing.
    // CutCurve relies on this when it scales a handle by adding an empty one.
    static MVVertices Sum(const MVVertices& a, double weightA, const MVVertices& b, double weightB) {
        MVVertices result(std::max(a.size(), b.size()));
        for (size_t i = 0; i < a.size(); ++i) result[i] = a[i] * weightA;
        for (size_t i = 0; i < b.size(); ++i) result[i] = result[i] + b[i] * weightB;
        return result;
    }
};

// The handles of a vertex are positions, not offsets, so a vertex without curvature has them on
// its point.
bool IsCorner(const MVPathVertex& vertex) {
    return IsSameValue(vertex.before, vertex.point) && IsSameValue(vertex.after, vertex.point);
}

// Vertices that lie on each other in both keys stay together on their way: a hole that has closed must not open again.
void KeepTogether(MVVertices& offsets, const MVVertices& from, const MVVertices& to) {
    // Going forwards lets a whole run of coinciding vertices share one offset: the second takes
    // that of the first, and the third takes the one just copied to the second.
    for (size_t i = 1; i < std::min({offsets.size(), from.size(), to.size()}); ++i) {
        if (!IsSameValue(from[i], from[i - 1]) || !IsSameValue(to[i], to[i - 1])) continue;
        MVPathVertex& offset = offsets[i - 1];
        if (IsCorner(from[i]) && IsCorner(to[i])) offset.before = offset.after = offset.point;  // the hole was round
        offsets[i] = offset;
    }
}

using Stops = std::vector<MVGradientStopColor>;

// Adds the stops of `other` where `stops` has none, with the colours that it has there. Both are sorted.
Stops AddStopsOf(const Stops& other, const Stops& stops) {
    std::vector<float> places;
    // A place that occurs several times is kept as often as in the list that has it more often, so
    // two stops at one position, a hard edge, survive.
    std::ranges::set_union(stops | std::views::transform(&MVGradientStopColor::position),
                           other | std::views::transform(&MVGradientStopColor::position), std::back_inserter(places));
    Stops all;
    for (size_t next = 0; const float place : places) {
        if (next < stops.size() && stops[next].position == place) {
            all.push_back(stops[next++]);
            continue;
        }
        // Before the first stop and after the last one both neighbours are the same stop, so `way`
        // is 0 and its colour is used unchanged. Between stops at 0 and 1, a new one at 0.25 takes
        // a quarter of the difference.
        const MVGradientStopColor &before = stops[next > 0 ? next - 1 : 0],
                                  &after = stops[std::min(next, stops.size() - 1)];
        const float way = after.position - before.position, part = way > 0 ? (place - before.position) / way : 0;
        all.push_back({before.color + (after.color - before.color) * part, place,
                       before.opacity + (after.opacity - before.opacity) * part});
    }
    return all;
}

// Only the colours of the stops are mixed; everything else is taken from one of the gradients. If they have different
// numbers of stops, each gets those of the other one, with the colours that it has there.
template <>
struct Mix<MVGradient> {
    // Gradients with equally many stops are paired by index, even where the positions differ. One
    // without stops has no colours to give or to fill in, so the gradient is returned as it is.
    static MVGradient WithStopsOf(const MVGradient& other, const MVGradient& gradient) {
        if (other.stops.size() == gradient.stops.size() || other.stops.empty() || gradient.stops.empty())
            return gradient;
        MVGradient result = gradient;
        // Sorting has to be stable, because the order of stops at the same position decides which
        // colour lies on which side of the edge.
        Stops added = other.stops;
        for (Stops* const stops : {&result.stops, &added})
            std::ranges::stable_sort(*stops, {}, &MVGradientStopColor::position);
        result.stops = AddStopsOf(added, result.stops);
        return result;
    }
    static void Add(MVGradient& to, const MVGradient& other, double weight) {
        for (size_t i = 0; i < std::min(to.stops.size(), other.stops.size()); ++i) {
            to.stops[i].color = to.stops[i].color + other.stops[i].color * weight;
        }
    }
    static void Scale(MVGradient& gradient, double factor) {
        for (MVGradientStopColor& stop : gradient.stops) stop.color = stop.color * factor;
    }

    static bool IsNoOffset(const MVGradient& offset) {
        // A default gradient stands for a missing handle. A computed slope keeps the stops and
        // positions of a real gradient, so it differs from this even if its colours are zero.
        static const MVGradient none;
        return offset == none;
    }
    static MVGradient Line(const MVGradient& a, double weightA, const MVGradient& b, double weightB, double total) {
        MVGradient result = WithStopsOf(a, b);
        Scale(result, weightB / total);
        Add(result, WithStopsOf(b, a), weightA / total);
        return result;
    }
    static MVGradient Curve(const MVAnimationKey<MVGradient>& a, const MVAnimationKey<MVGradient>& b,
                            const CurveWeights& weights) {
        MVGradient result = WithStopsOf(b.value, a.value);
        Scale(result, weights.first + weights.afterFirst);
        if (!IsNoOffset(a.next.value)) Add(result, a.next.value, weights.afterFirst);
        Add(result, WithStopsOf(a.value, b.value), weights.beforeSecond + weights.second);
        if (!IsNoOffset(b.previous.value)) Add(result, b.previous.value, weights.beforeSecond);
        return result;
    }

    static MVGradient Slope(const MVGradient& from, const MVGradient& to, double parts) {
        // Starting from a whole gradient gives the offset stops for Add to pair with; their
        // colours then become differences and can be negative.
        MVGradient result = to;
        Add(result, from, -1);
        Scale(result, 1 / parts);
        return result;
    }
    static MVGradient Opposite(MVGradient slope) {
        Scale(slope, -1);
        return slope;
    }
    static MVGradient Sum(const MVGradient& a, double weightA, const MVGradient& b, double weightB) {
        // The result takes its stops from its first operand, so a missing one changes places with
        // the other and gets the weight 0. The swapped call cannot swap again, because its first
        // operand is not missing.
        if (IsNoOffset(a)) return IsNoOffset(b) ? b : Sum(b, weightB, a, 0);
        MVGradient result = a;
        Scale(result, weightA);
        if (!IsNoOffset(b)) Add(result, b, weightB);
        return result;
    }
};

// Solves the time curve from 0 over its two handles to `end`: returns the parameter, 0 to 1, for a time.
double SolveCurveTime(double handle1, double handle2, double end, double time) {
    // The time at s is ((a * s + b) * s + c) * s.
    const double c = 3 * handle1;
    // These are the coefficients of the Bézier polynomial whose first point is 0. With handles at
    // 4 and 8 and the end at 12, c is 12 and both b and a are 0: time runs evenly, and time / end
    // is already the solution.
    const double b = 3 * (handle2 - handle1) - c;
    const double a = end - c - b;

    // If both handles stay between the keys, the time only grows. Then there is one solution, and each step of Halley's
    // method triples its correct digits. Other handles come from foreign files: halving the interval always finds the
    // same one of their solutions.
    constexpr double kLastStep = 1e-5;
    const bool grows = handle1 >= 0 && handle1 <= end && handle2 >= 0 && handle2 <= end;
    // The solution stays between these bounds: at 0 the curve is not later than the wanted time,
    // at 1 not earlier, and each miss moves the bound on its own side.
    double low = 0, high = 1;
    double s = grows ? time / end : 0.5;
    for (int i = 0; i < 64; ++i) {
        const double miss = ((a * s + b) * s + c) * s - time;
        if (IsNearZero(miss)) return s;
        (miss > 0 ? high : low) = s;

        // `bend` is half the second derivative, which is the form that Halley's formula needs.
        const double slope = (3 * a * s + 2 * b) * s + c, bend = 3 * a * s + b;
        const double step = miss * slope / (slope * slope - miss * bend);
        // The last correction is still applied. As the error shrinks with its third power, what
        // remains after a step this small is negligible.
        if (grows && std::abs(step) < kLastStep) return s - step;
        double next = s - step;
        // The condition is written as a negation so that a NaN, from a division of zero by zero,
        // also leads to halving the interval.
        if (!grows || !(next > low && next < high)) next = low + (high - low) / 2;
        if (IsNearZero(next - s)) return next;
        s = next;
    }
    return s;
}

// Texts have nothing in between, so each stays until the next key. The code that interpolates is
// compiled out for them.
template <class T>
constexpr bool kIsBlended = !std::is_same_v<T, MVString>;

// Looks just at the two handles that face each other; the outer handles of both keys belong to
// other segments.
template <class T>
bool IsStraight(const MVAnimationKey<T>& a, const MVAnimationKey<T>& b) {
    const auto hasNone = [](const MVControlPoint<T>& handle) {
        return IsNearZero(handle.time) && Mix<T>::IsNoOffset(handle.value);
    };
    return hasNone(a.next) && hasNone(b.previous);
}

// Expects a not later than b. Times outside the keys give the nearer key's value, and keys at the
// same time give the first one's, which also avoids dividing by a length of 0.
template <class T>
T InterpolateKeys(const MVAnimationKey<T>& a, const MVAnimationKey<T>& b, double time) {
    const double length = b.time - a.time;
    if (IsNearZero(length) || time <= a.time) return a.value;
    if (time >= b.time) return b.value;
    // Without rounding: a key that is added there must be equal to both.
    if (a.value == b.value && Mix<T>::IsNoOffset(a.next.value) && Mix<T>::IsNoOffset(b.previous.value)) return a.value;

    if (IsStraight(a, b)) {
        return Mix<T>::Line(a.value, b.time - time, b.value, time - a.time, length);
    }
    // Everything is measured from the first key. With keys at 10 and 22 and a handle 4 before the
    // second one, that handle lies at -4 + 12 = 8.
    const double s = SolveCurveTime(a.next.time, length + b.previous.time, length, time - a.time);
    const double r = 1 - s;
    return Mix<T>::Curve(a, b, {r * r * r, 3 * r * r * s, 3 * r * s * s, s * s * s});
}

// Shares the curve between two keys with a new one on it, by De Casteljau's rule.
template <class T>
void CutCurve(MVAnimationKey<T>& a, MVAnimationKey<T>& key, MVAnimationKey<T>& b) {
    if (IsStraight(a, b)) return;
    const double length = b.time - a.time;
    const double s = SolveCurveTime(a.next.time, length + b.previous.time, length, key.time - a.time), r = 1 - s;
    // Gives the vector between the two inner points of the last construction step, on which the
    // new key lies. It is r² of the first handle, 2rs of the way between the handles and s² of the
    // way to the end, sorted by offsets.
    const auto getSlope = [=]<class V>(const V& from, const V& after, const V& before, const V& to) {
        return Mix<V>::Sum(Mix<V>::Sum(after, r * (r - 2 * s), before, s * (2 * r - s)), 1, Mix<V>::Slope(from, to, 1),
                           2 * r * s);
    };
    const MVControlPoint<T> slope{getSlope(a.time, a.next.time, b.previous.time, b.time),
                                  getSlope(a.value, a.next.value, b.previous.value, b.value)};
    const auto scale = [](const MVControlPoint<T>& handle, double factor) {
        return MVControlPoint<T>{handle.time * factor, Mix<T>::Sum(handle.value, factor, T(), 0)};
    };
    // With a length of 12, handles of 4 and -4 and a cut in the middle, the slope is -1 - 1 + 6 =
    // 4 in time. Each of the four handles becomes 2 long, a third of its new segment of 6.
    a.next = scale(a.next, s);
    key.previous = scale(slope, -s);
    key.next = scale(slope, r);
    b.previous = scale(b.previous, r);
}

}  // namespace

// The address tells whether the result was blended into the local variable, which can be moved
// out, or is stored in this object and must be copied.
template <class T>
T MVKeyedValue<T>::GetValueAtTime(double time) const {
    T blend;
    const T& value = GetValueAtTime(time, blend);
    return &value == &blend ? std::move(blend) : value;
}

// Returns a reference to `constant`, to a key's value or to `blend`, so that outlines at rest need
// no copy. It is valid only as long as neither `blend` nor the keys change.
template <class T>
const T& MVKeyedValue<T>::GetValueAtTime(double time, T& blend) const {
    if (keys_.empty()) return constant;
    if constexpr (kIsBlended<T>) {
        // Finds the first key that is not earlier than the time. Outside the keys the nearest
        // one's value holds, and of several keys at exactly this time the first one counts.
        const auto next = std::ranges::lower_bound(keys_, time, {}, &Key::time);
        if (next == keys_.end()) return keys_.back().value;
        if (next == keys_.begin() || next->time == time) return next->value;
        blend = InterpolateKeys(next[-1], *next, time);
        return blend;
    } else {
        // The last key at or before the time counts: with keys at 10 and 20, the time 19.9 gives
        // the first text and 20 the second. Before the first key its text is used already.
        const auto next = std::ranges::upper_bound(keys_, time, {}, &Key::time);
        return next == keys_.begin() ? next->value : next[-1].value;
    }
}

// Every key is compared with the first one rather than with its neighbour, so that many tiny steps
// cannot add up unnoticed. Without keys the value rests.
template <class T>
bool MVKeyedValue<T>::Rests() const {
    return std::ranges::all_of(keys_, [&](const Key& key) {
        if constexpr (kIsBlended<T>) {
            return IsSameValue(key.value, keys_[0].value);
        } else {
            return key.value == keys_[0].value;
        }
    });
}

// Recognizes a key by its address, so a copy of a key is not found; the result is then the number
// of keys. The function objects are used because `<` on pointers into different arrays has no
// specified result.
template <class T>
size_t MVKeyedValue<T>::IndexOf(const MVKey& key) const {
    const Key* at = static_cast<const Key*>(&key);
    const bool isOurs = std::greater_equal<>()(at, keys_.data()) && std::less<>()(at, keys_.data() + keys_.size());
    return isOurs ? static_cast<size_t>(at - keys_.data()) : keys_.size();
}

template <class T>
MVAnimationKey<T>* MVKeyedValue<T>::FindKey(MVKeyId id) {
    const auto found = std::ranges::find(keys_, id, &Key::id);
    return found == keys_.end() ? nullptr : &*found;
}

// The search starts a tolerance early, to find keys slightly before the time as well. If the key
// found there is too late, so are those after it.
template <class T>
MVAnimationKey<T>* MVKeyedValue<T>::FindKeyAtTime(double time) {
    const auto found = std::ranges::lower_bound(keys_, time - kTolerance, {}, &Key::time);
    return found != keys_.end() && IsSame(found->time, time) ? &*found : nullptr;
}

// An existing key keeps its id, flags and handles and gets just the new value. Handles that follow
// from it have to be updated by the caller, for example with UpdateKeyHandles.
template <class T>
MVAnimationKey<T>& MVKeyedValue<T>::SetKeyAtTime(T value, double time) {
    Key* key = FindKeyAtTime(time);
    if (!key) return InsertKey(std::move(value), time);
    key->value = std::move(value);
    return *key;
}

template <class T>
MVAnimationKey<T>& MVKeyedValue<T>::InsertKey(T value, double time) {
    Key key;
    key.time = time;
    // New keys take over the handle mode that SetKeyHandleMode stored last. Their handles are not
    // computed here.
    key.flags = userData & MVKey::Automatic;
    key.id = ++lastId_;
    key.value = std::move(value);
    // Goes behind keys with the same time. The insertion can move the others in memory, so
    // references to them must not be used afterwards.
    return *keys_.insert(std::ranges::upper_bound(keys_, time, {}, &Key::time), std::move(key));
}

// The value is computed before the insertion, so the new key lies on the present curve. The
// handles around it stay as they are, unlike in AddKeyOnCurve.
template <class T>
MVAnimationKey<T>& MVKeyedValue<T>::AddKeyAtTime(double time) {
    if (Key* key = FindKeyAtTime(time)) return *key;
    return InsertKey(GetValueAtTime(time), time);
}

// Keeps the course of the value: the segment is cut in two, and the handles of the key and its
// neighbours become fixed. Before the first and after the last key the value is constant, so there
// is nothing to cut.
template <class T>
MVAnimationKey<T>& MVKeyedValue<T>::AddKeyOnCurve(double time) {
    if (Key* key = FindKeyAtTime(time)) return *key;
    const size_t index = IndexOf(InsertKey(GetValueAtTime(time), time)), next = index + 1;
    for (size_t i = index > 0 ? index - 1 : 0; i < std::min(next + 1, keys_.size()); ++i)
        keys_[i].Set(MVKey::Automatic, false);  // their handles would follow from the new neighbours
    if constexpr (kIsBlended<T>) {
        if (index > 0 && next < keys_.size()) CutCurve(keys_[index - 1], keys_[index], keys_[next]);
    }
    return keys_[index];
}

// Without keys the time plays no role: the constant changes, and null tells the caller that there
// is no key whose handles need an update.
template <class T>
MVAnimationKey<T>* MVKeyedValue<T>::SetValueAtTime(T value, double time) {
    if (HasKeys()) return &SetKeyAtTime(std::move(value), time);
    constant = std::move(value);
    return nullptr;
}

template <class T>
bool MVKeyedValue<T>::RetimeKey(const MVKey& key, double time) {
    const size_t index = IndexOf(key);
    if (index == keys_.size()) return false;
    // The id is needed because `key` refers to a place in the list, which may hold another key
    // after the rotation.
    const MVKeyId id = key.id;
    keys_[index].time = time;
    const auto at = keys_.begin() + static_cast<ptrdiff_t>(index);
    const auto later = [](double t, const Key& other) { return t < other.time; };
    // The keys on either side of the changed one are still sorted, so each side can be searched by
    // itself. Moving 20 to 35 among 10, 20, 30 and 40 finds nothing earlier to pass, then rotates
    // it behind 30. At equal times it goes behind the others.
    if (const auto place = std::upper_bound(keys_.begin(), at, time, later); place != at) {
        std::rotate(place, at, at + 1);
    } else {
        std::rotate(at, at + 1, std::upper_bound(at + 1, keys_.end(), time, later));
    }
    if (&keys_[index] != FindKey(id)) {  // it has passed others, which are neighbours now
        for (size_t i = index > 0 ? index - 1 : 0; i < std::min(index + 2, keys_.size()); ++i)
            SmoothKeyHandles(keys_[i]);
    }
    return true;
}

template <class T>
bool MVKeyedValue<T>::RemoveKey(const MVKey& key) {
    const size_t index = IndexOf(key);
    if (index == keys_.size()) return false;
    // The last key leaves its value as the constant; otherwise the value would jump to the one
    // from before the animation.
    if (keys_.size() == 1) constant = std::move(keys_[0].value);
    keys_.erase(keys_.begin() + static_cast<ptrdiff_t>(index));
    // After the erasure the following key has this index, so these are the two keys that have
    // become neighbours.
    for (size_t i = index > 0 ? index - 1 : 0; i < std::min(index + 1, keys_.size()); ++i) SmoothKeyHandles(keys_[i]);
    return true;
}

template <class T>
bool MVKeyedValue<T>::RemoveSelectedKeys() {
    const auto isSelected = [](const Key& key) { return key.Has(MVKey::Selected); };
    if (std::ranges::none_of(keys_, isSelected)) return false;
    // Backwards, since a removal shifts the keys behind it. If every key is selected, the first
    // one goes last and its value becomes the constant.
    for (size_t i = keys_.size(); i-- > 0;) {
        if (isSelected(keys_[i])) RemoveKey(keys_[i]);
    }
    return true;
}

// The keys must already be sorted by time. They get fresh ids, so an id remembered from the former
// keys does not find one of these by chance.
template <class T>
void MVKeyedValue<T>::ReplaceKeys(std::vector<Key> keys) {
    keys_ = std::move(keys);
    for (Key& key : keys_) key.id = ++lastId_;
}

template <class T>
void MVKeyedValue<T>::DropKeys(double time) {
    constant = GetValueAtTime(time);
    keys_.clear();
}

template <class T>
void MVKeyedValue<T>::MapKeyTimes(double origin, double factor) {
    for (Key& key : keys_) key.time = (key.time - origin) * factor;
    if (factor > 0 || keys_.empty()) return;
    std::ranges::reverse(keys_);  // also those with the same time: the value jumps back there
    if constexpr (!kIsBlended<T>) {
        // Each text lasted until the next key, so backwards it begins there.
        for (size_t i = keys_.size(); i-- > 1;) keys_[i].time = keys_[i - 1].time;
        // The first text has to begin before the second and no later than 0. Texts A at 2 and B at
        // 5, mirrored around 6, first give B at 1 and A at 4; after the shift B begins at 0 and A
        // at 1.
        keys_[0].time = std::min(0.0, keys_[0].time - 1);
    }
}

// The neighbours come along because their automatic slopes depend on this key's value and time.
// Clamping is last, since it also covers handles that were set by hand.
template <class T>
bool MVKeyedValue<T>::UpdateKeyHandles(const MVKey& key) {
    const size_t index = IndexOf(key);
    if (index == keys_.size()) return false;
    SmoothKeyHandles(key);
    if (index > 0) SmoothKeyHandles(keys_[index - 1]);
    if (index + 1 < keys_.size()) SmoothKeyHandles(keys_[index + 1]);
    ClampKeyHandles(key);
    return true;
}

template <class T>
void MVKeyedValue<T>::SmoothKeyHandles(const MVKey& which) {
    const size_t index = IndexOf(which);
    if (index == keys_.size() || keys_.size() < 2 || !which.Has(MVKey::Automatic)) return;
    Key& key = keys_[index];
    const Key* before = index > 0 ? &keys_[index - 1] : nullptr;
    const Key* after = index + 1 < keys_.size() ? &keys_[index + 1] : nullptr;

    if constexpr (kIsBlended<T>) {
        // Between equal keys the value rests. With a slope there, a figure that stands still would drift.
        const bool rests =
            before && after && (IsSameValue(before->value, key.value) || IsSameValue(after->value, key.value));
        // A missing neighbour is replaced by the key itself, so a key at an end takes the slope of
        // its one segment. If the value rests, both ends are the key and the slope is zero.
        const T& from = before && !rests ? before->value : key.value;
        const T& to = after && !rests ? after->value : key.value;
        // Handles reach a sixth of the way to each neighbour in time. The way between both
        // neighbours is two segments, hence 12. With values 0, 30 and 120 at 0, 6 and 12, the
        // middle handles are 1 long with an offset of 10, the average speed.
        const T slope = Mix<T>::Slope(from, to, before && after ? 12 : 6);
        key.previous = key.next = {};
        if (before) key.previous = {(before->time - key.time) / 6, Mix<T>::Opposite(slope)};
        if (after) key.next = {(after->time - key.time) / 6, slope};
        if constexpr (std::is_same_v<T, MVVertices>) {
            if (after) KeepTogether(key.next.value, key.value, after->value);
        }
    }
}

template <class T>
void MVKeyedValue<T>::ClampKeyHandles(const MVKey& which) {
    const size_t index = IndexOf(which);
    if (index == keys_.size()) return;
    // The handles between two keys must not pass the other key.
    const auto clampBetween = [](Key& a, Key& b) {
        const double length = b.time - a.time;
        a.next.time = std::min(a.next.time, length);
        b.previous.time = std::max(b.previous.time, -length);
    };
    // Together with the bounds between the keys this keeps every handle inside its segment, the
    // condition under which SolveCurveTime has a single solution. A handle of 14 in a gap of 10
    // becomes 10; its value is left alone.
    Key& key = keys_[index];
    key.previous.time = std::min(key.previous.time, 0.0);
    key.next.time = std::max(key.next.time, 0.0);
    if (index > 0) clampBetween(keys_[index - 1], key);
    if (index + 1 < keys_.size()) clampBetween(key, keys_[index + 1]);
}

template <class T>
bool MVKeyedValue<T>::SetKeyHandleMode(const MVKey& which, MVHandleMode mode) {
    const size_t index = IndexOf(which);
    if (index == keys_.size()) return false;
    Key& key = keys_[index];
    const bool automatic = mode == MVHandleMode::Automatic;
    key.Set(MVKey::Automatic, automatic);
    // The mask is widened before it is inverted so that it covers the full width of userData and
    // clears no other flag.
    userData = automatic ? userData | MVKey::Automatic : userData & ~uint64_t{MVKey::Automatic};
    if (automatic) {
        UpdateKeyHandles(key);
    } else {
        // The neighbours need no update here: their automatic handles follow from values and
        // times, not from this key's handles.
        key.previous = key.next = {};
    }
    return true;
}

template <class T>
bool MVKeyedValue<T>::SetEaseHandles(const MVKey& which) {
    const size_t index = IndexOf(which);
    if (index == keys_.size()) return false;
    Key& key = keys_[index];
    key.Set(MVKey::Automatic, false);
    if (keys_.size() == 1) return true;
    key.previous = key.next = {};
    // With a third of the gap on both sides time runs evenly along the curve, and as the handles
    // have no value offset, the value follows 3s² - 2s³. A quarter of the way in time is then
    // about 16 percent of the change.
    if (index > 0) key.previous.time = (keys_[index - 1].time - key.time) / 3;
    if (index + 1 < keys_.size()) key.next.time = (keys_[index + 1].time - key.time) / 3;
    return true;
}

template <class T>
void MVKeyedValue<T>::PasteKeys(const MVKeyedValue& source, double offset) {
    if (!source.HasKeys()) {
        if (const Key* key = SetValueAtTime(source.constant, offset)) UpdateKeyHandles(*key);
        return;
    }
    for (const Key& copied : std::vector<Key>(source.keys_)) {  // a copy, since `source` may be this value itself
        if (!copied.Has(MVKey::Selected)) continue;
        // A key already at this time is overwritten but keeps its id. The reference is fetched
        // anew for each copied key, since the insertion may have moved the list.
        Key& key = SetKeyAtTime(copied.value, copied.time + offset);
        key.Set(MVKey::Selected);
        key.Set(MVKey::Automatic, copied.Has(MVKey::Automatic));
        key.previous = copied.previous;
        key.next = copied.next;
        // Fits the copied handles to the gaps at the new place and recomputes automatic ones, also
        // those of the key pasted just before.
        UpdateKeyHandles(key);
    }
}

// The member functions are defined here and not in the header, so a further type of value needs
// its own line.
template class MVKeyedValue<double>;
template class MVKeyedValue<int32_t>;
template class MVKeyedValue<MVPoint>;
template class MVKeyedValue<MVColor>;
template class MVKeyedValue<MVString>;
template class MVKeyedValue<MVVertices>;
template class MVKeyedValue<MVGradient>;

void SplitColorChannels(const MVKeyedValue<MVColor>& color, MVKeyedValue<double>& red, MVKeyedValue<double>& green,
                        MVKeyedValue<double>& blue) {
    const auto split = [&](MVKeyedValue<double>& channel, double MVColor::*part) {
        std::vector<MVAnimationKey<double>> keys;
        for (const auto& from : color.Keys()) {
            // Takes over what keys of every type share, such as time and flags. Channels count to
            // 255 while colours count to 1, so 0.5 becomes 127.5, and the handle offsets are
            // scaled alike.
            MVAnimationKey<double> key{from};
            key.value = from.value.*part * 255;
            key.previous = {from.previous.time, from.previous.value.*part * 255};
            key.next = {from.next.time, from.next.value.*part * 255};
            keys.push_back(key);
        }
        channel.constant = color.constant.*part * 255;
        channel.userData = color.userData;
        channel.ReplaceKeys(std::move(keys));
    };
    split(red, &MVColor::red);
    split(green, &MVColor::green);
    split(blue, &MVColor::blue);
}

void JoinColorChannels(const MVKeyedValue<double>& red, const MVKeyedValue<double>& green,
                       const MVKeyedValue<double>& blue, MVKeyedValue<MVColor>& color) {
    std::vector<MVAnimationKey<MVColor>> all, joined;
    const auto add = [&](const MVKeyedValue<double>& channel, double MVColor::*part) {
        for (const auto& from : channel.Keys()) {
            const double time = from.time;
            auto& key = all.emplace_back(MVAnimationKey<MVColor>{from});
            // A colour key needs all three channels, even if just one has a key here. With red
            // keys at 0 and 10 and a green one at 5, the key at 5 gets the red that is
            // interpolated there.
            key.value = MVColor{red.GetValueAtTime(time), green.GetValueAtTime(time), blue.GetValueAtTime(time)} / 255;
            key.previous.time = from.previous.time;
            key.previous.value.*part = from.previous.value / 255;
            key.next.time = from.next.time;
            key.next.value.*part = from.next.value / 255;
        }
    };
    add(red, &MVColor::red);
    add(green, &MVColor::green);
    add(blue, &MVColor::blue);
    // Stable, so at equal times red comes before green and green before blue. The first of them
    // provides the flags and the handle times of the joined key.
    std::ranges::stable_sort(all, {}, &MVKey::time);
    for (const auto& key : all) {
        if (joined.empty() || !IsSame(joined.back().time, key.time)) {
            joined.push_back(key);
        } else {
            // The values are already complete. Each key has filled in the handle offset of its own
            // channel alone, so adding them puts the channels together.
            joined.back().previous.value = joined.back().previous.value + key.previous.value;
            joined.back().next.value = joined.back().next.value + key.next.value;
        }
    }
    color.constant = MVColor{red.constant, green.constant, blue.constant} / 255;
    color.userData = red.userData;
    color.ReplaceKeys(std::move(joined));
}

// Sorts the times and puts seven evenly spaced ones into each gap, so 0 and 8 also yield 1 to 7.
// Times that count as the same get none between them, but both stay.
void AddTimesBetween(std::vector<double>& times) {
    constexpr int kParts = 8;
    std::ranges::sort(times);
    std::vector<double> all;
    for (size_t i = 0; i < times.size(); ++i) {
        all.push_back(times[i]);
        if (i + 1 == times.size() || IsSame(times[i], times[i + 1])) continue;
        for (int part = 1; part < kParts; ++part) all.push_back(std::lerp(times[i], times[i + 1], 1.0 * part / kParts));
    }
    times = std::move(all);
}
