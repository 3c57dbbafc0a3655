/*
 * Turns an animated parameter of any type into plain numbers per channel, and works out everything
 * the editor shows from them. ReadCurves makes the copy, FitValues picks the visible range,
 * ListGridValues divides that range into round steps, and ListCurveMarks places the keys and
 * handles. The painter and the mouse code both use ListCurveMarks, so what is painted is also what
 * can be pressed.
 */
#include "timeline/curves/curves.h"

#include <algorithm>
#include <cmath>

#include "corelib/text/format.h"
#include "model/time_math.h"
#include "timeline/rows/property_numbers.h"

namespace {

// The corners of a mark 7 points wide are about 4.95 points from its centre.
constexpr double kReach = 5;      // in points, around the centre of a mark: all that is painted of it
constexpr double kGridStep = 30;  // the smallest distance between grid lines, in points

template <class T>
MVCurvePoint MakePoint(double time, const T& value) {
    MVCurvePoint point{time};
    for (int i = 0; i < kChannels<T>; ++i) point.values[i] = static_cast<double>(GetChannel(value, i));
    return point;
}

// Handles are stored as offsets, but the result is a point on the curve's own axes: a key at time
// 1000 with value 40 and a handle of -200 and 10 give time 800 and value 50. A handle without any
// offset gives no point.
template <class T>
std::optional<MVCurvePoint> MakeHandle(const MVAnimationKey<T>& key, const MVControlPoint<T>& handle) {
    const MVCurvePoint offset = MakePoint(handle.time, handle.value);
    if (IsNearZero(offset.time) && std::ranges::all_of(offset.values, IsNearZero)) return {};
    MVCurvePoint end = MakePoint(key.time + handle.time, key.value);
    for (int i = 0; i < kMostChannels; ++i) end.values[i] += offset.values[i];
    return end;
}

}  // namespace

MVCurves ReadCurves(const MVAnimationBase& parameter) {
    MVCurves curves;
    VisitParameter(parameter, [&](const auto& typed) {
        using T = std::remove_const_t<decltype(typed.constant)>;
        // Reads as `kChannels<T>` greater than 0. Other types leave the curves without keys.
        if constexpr (kChannels < T >> 0) {
            curves.channels = kChannels<T>;
            std::ranges::copy(MakePoint(0, typed.GetValueAtTime(0)).values, curves.start);
            curves.keys.reserve(typed.Keys().size());
            for (const MVAnimationKey<T>& key : typed.Keys()) {
                curves.keys.push_back({key.id, key.Has(MVKey::Selected), MakePoint(key.time, key.value),
                                       MakeHandle(key, key.previous), MakeHandle(key, key.next)});
            }
        }
    });
    return curves;
}

// Handles count too, so that their ends can be reached with the mouse. Values from 0 to 100 give a
// range from -10 to 110.
MVValueRange FitValues(const MVCurves& curves) {
    constexpr double kLeastSpan = 1e-4, kMargin = 0.1;
    MVValueRange range{curves.start[0], curves.start[0]};
    const auto include = [&](const double(&values)[kMostChannels]) {
        for (int i = 0; i < curves.channels; ++i) {
            range.minimum = std::min(range.minimum, values[i]);
            range.maximum = std::max(range.maximum, values[i]);
        }
    };
    include(curves.start);
    for (const MVCurveKey& key : curves.keys) {
        include(key.at.values);
        if (key.previous) include(key.previous->values);
        if (key.next) include(key.next->values);
    }
    const double size = std::max(std::abs(range.minimum), std::abs(range.maximum));
    double span = range.maximum - range.minimum;
    // A double can't tell apart smaller steps of such large values.
    const double least = std::max(IsNearZero(span) ? 1 : kLeastSpan, size * 1e-12);
    const double more = std::max(least - span, 0.0) / 2;
    span += 2 * more;
    return {range.minimum - more - span * kMargin, range.maximum + more + span * kMargin};
}

std::vector<double> ListGridValues(const MVValueRange& range, double height) {
    const double most = std::floor(height / kGridStep), span = range.maximum - range.minimum;
    // Written as a negation so that a span that is not a number is refused as well.
    if (most < 1 || !(span > 0) || !std::isfinite(span)) return {};
    // Starts at the power of ten at or below the ideal step, then tries 2.5, 5 and 10 times that
    // until the lines fit. For a height of 300 at most 10 steps fit; a span of 120 starts with 10,
    // which would need 12, and ends with 25.
    double step = std::pow(10, std::floor(std::log10(span / most)));
    for (const double factor : {2.5, 2.0, 2.0}) {
        if (span / step > most) step *= factor;
    }
    std::vector<double> values;
    const double first = std::ceil(range.minimum / step);
    // Counts the steps, since adding a tiny step to a large value may not change it.
    for (int i = 0; i <= static_cast<int>(most); ++i) {
        const double value = (first + i) * step;
        if (value < range.maximum) values.push_back(value);
    }
    return values;
}

std::string FormatGridValue(double value, double displayScale) {
    // Adding 0.0 turns a negative zero into a plain one. A tiny negative value can still be
    // rounded to "-0", which the next line catches.
    const std::string text = TrimTrailingZeros(FormatString("%lf", value * displayScale + 0.0));
    return text == "-0" ? "0" : text;
}

std::vector<MVCurveMark> ListCurveMarks(const MVCurves& curves, const MVCurvePlane& plane) {
    std::vector<MVCurveMark> marks;
    const auto isSelected = [&](size_t index) { return index < curves.keys.size() && curves.keys[index].isSelected; };
    for (size_t i = 0; i < curves.keys.size(); ++i) {
        const MVCurveKey& key = curves.keys[i];
        // A handle is listed only if a neighbouring key exists on its side, and either its own key
        // or that neighbour is selected. Before the first key and after the last one the curve is
        // flat, so a handle there would shape nothing.
        const bool showsPrevious = key.previous && i > 0 && (key.isSelected || isSelected(i - 1));
        const bool showsNext = key.next && i + 1 < curves.keys.size() && (key.isSelected || isSelected(i + 1));
        for (int channel = 0; channel < curves.channels; ++channel) {
            const platform::Point at = plane.ToPoint(key.at, channel);
            const auto add = [&](MVCurveMark::Part part, platform::Point end) {
                marks.push_back({part, key.id, channel, key.isSelected, end, at});
            };
            add(MVCurveMark::Key, at);
            if (showsPrevious) add(MVCurveMark::PreviousHandle, plane.ToPoint(*key.previous, channel));
            if (showsNext) add(MVCurveMark::NextHandle, plane.ToPoint(*key.next, channel));
        }
    }
    return marks;
}

// The result points into `marks`, which must outlive it. At equal distance and channel the first
// mark wins, so a key comes before its own handles.
const MVCurveMark* FindMark(const std::vector<MVCurveMark>& marks, platform::Point at) {
    const auto distance = [=](const MVCurveMark& mark) { return std::hypot(mark.at.x - at.x, mark.at.y - at.y); };
    // Where curves meet, the last one is painted on top.
    const auto nearest = std::ranges::min_element(
        marks, {}, [&](const MVCurveMark& mark) { return std::pair(distance(mark), -mark.channel); });
    return nearest == marks.end() || distance(*nearest) > kReach ? nullptr : &*nearest;
}
