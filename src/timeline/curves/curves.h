// The keys of a property as curves of its value over time, with one curve for each number of the value. The curve
// editor paints them; the mouse finds keys and handles where they were painted.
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

// How many numbers a value has that can be drawn: those of texts, paths and gradients can't.
template <class T>
inline constexpr int kChannels = std::is_arithmetic_v<T> ? 1 : 0;
template <>
inline constexpr int kChannels<MVPoint> = 2;
template <>
inline constexpr int kChannels<MVColor> = 3;

template <class T>
inline constexpr bool kHasHandles = kChannels<T> > 0 && !std::is_integral_v<T>;  // and can be dragged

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
    double time = 0;  // of the object
    double values[kMostChannels] = {};
};

struct MVCurveKey {
    MVKeyId id = 0;
    bool isSelected = false;
    MVCurvePoint at;
    std::optional<MVCurvePoint> previous, next;  // the ends of its handles, if it has them
};

struct MVCurves {
    int channels = 0;               // 0: such a property has no curves
    double start[kMostChannels]{};  // its value when the object begins
    std::vector<MVCurveKey> keys;
};
MVCurves ReadCurves(const MVAnimationBase& parameter);

struct MVValueRange {
    double minimum = 0, maximum = 1;
};
MVValueRange FitValues(const MVCurves& curves);  // everything shows, with room above and below

// The values at which a view of that height has lines across. The labels show them `displayScale` times as large.
std::vector<double> ListGridValues(const MVValueRange& range, double height);
std::string FormatGridValue(double value, double displayScale);

// Where times and values lie in the curve editor.
struct MVCurvePlane {
    static constexpr double kLeft = 4;  // before the track: a key at its very start shows, too

    const MVTimeScale& scale;
    int64_t origin;  // of the object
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
    bool isSelected = false;    // the key
    platform::Point at, keyAt;  // the end of a handle, and what it belongs to
};

// Handles only beside selected keys. What comes first is found first.
std::vector<MVCurveMark> ListCurveMarks(const MVCurves& curves, const MVCurvePlane& plane);
const MVCurveMark* FindMark(const std::vector<MVCurveMark>& marks, platform::Point at);  // null: there is none
