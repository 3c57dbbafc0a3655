// The same place for the model, and for those who paint and watch the mouse.
#pragma once

#include "model/values/values.h"
#include "platform/geometry.h"

inline MVPoint ToModel(platform::Point point) { return {point.x, point.y}; }
inline platform::Point ToView(MVPoint point) { return {point.x, point.y}; }
