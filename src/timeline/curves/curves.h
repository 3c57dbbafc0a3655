// The keys of a property as curves of its value over time. A value made of several numbers, such as a position, has one
// curve for each. The curve editor paints the curves, and finds the key or handle under the mouse.
//
//   const MVCurves curves = ReadCurves(parameter);                            after each change
//   const MVCurvePlane plane{scale, object.origin, height, FitValues(curves)};
//   const MVCurveMark* pressed = FindMark(ListCurveMarks(curves, plane), at);
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "model/values/parameter.h"
#include "platform/geometry.h"
#include "timeline/time_scale.h"

inline constexpr int kMostChannels = 3;

// The number of curves that a value of type T has. Texts, paths and gradients have none.
template <class T>
inline constexpr int kChannels = std::is_arithmetic_v<T> ? 1 : 0;
template <>
inline constexpr int kChannels<MVPoint> = 2;
template <>
inline constexpr int kChannels<MVColor> = 3;

template <class T>
inline constexpr bool kHasHandles = kChannels<T> > 0 && !std::is_integral_v<T>;  // true if handles can shape the curve

template <class T>
auto& GetChannel(T& value, int channel) {
    if constexpr (std::is_same_v<std::remove_const_t<T>, MVPoint>) {
        return channel == 0 ? value.x : value.y;
    } else if constexpr (std::is_same_v<std::remove_const_t<T>, MVColor>) {
        return channel == 0 ? value.red : channel == 1 ? value.green : value.blue;
    } else {
        return value;
    }
}

struct MVCurvePoint {
    double time = 0;  // in object time
    double values[kMostChannels] = {};
};

struct MVCurveKey {
    MVKeyId id = 0;
    bool isSelected = false;
    MVCurvePoint at;
    std::optional<MVCurvePoint> previous, next;  // the ends of the handles, if the key has them
};

struct MVCurves {
    int channels = 0;               // 0 if the property can't be drawn as curves
    double start[kMostChannels]{};  // the value at the start of the object
    std::vector<MVCurveKey> keys;
};
MVCurves ReadCurves(const MVAnimationBase& parameter);

struct MVValueRange {
    double minimum = 0, maximum = 1;
};
MVValueRange FitValues(const MVCurves& curves);  // the range of all values, with a margin above and below

// The values at which a view of that height shows grid lines. Labels show them multiplied by `displayScale`.
std::vector<double> ListGridValues(const MVValueRange& range, double height);
std::string FormatGridValue(double value, double displayScale);

// Converts times and values to points of the curve editor, and back.
struct MVCurvePlane {
    // Margin to the left of the track, so that a key at the very start is fully visible.
    static constexpr double kLeft = 4;

    const MVTimeScale& scale;
    int64_t origin;  // the object's time 0 in composition time
    double height;
    MVValueRange values;

    double ToX(double time) const { return kLeft + scale.ToX(static_cast<double>(origin) + time); }
    double ToY(double value) const { return height * (values.maximum - value) / (values.maximum - values.minimum); }
    double ToTime(double x) const { return static_cast<double>(scale.ToTime(x - kLeft) - origin); }
    double ToValue(double y) const { return values.maximum - (values.maximum - values.minimum) * y / height; }
    platform::Point ToPoint(const MVCurvePoint& point, int channel) const {
        return {ToX(point.time), ToY(point.values[channel])};
    }
};

struct MVCurveMark {
    enum Part { Key, PreviousHandle, NextHandle } part = Key;
    MVKeyId key = 0;
    int channel = 0;
    bool isSelected = false;    // true if the key is selected
    platform::Point at, keyAt;  // the mark itself, and the key that it belongs to
};

// Lists keys and, for selected keys, the ends of their handles. FindMark returns the nearest one, and of equally near
// ones the first.
std::vector<MVCurveMark> ListCurveMarks(const MVCurves& curves, const MVCurvePlane& plane);
const MVCurveMark* FindMark(const std::vector<MVCurveMark>& marks, platform::Point at);  // null if there is no mark
