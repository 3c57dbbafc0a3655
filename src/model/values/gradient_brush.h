// Gradients as paint.
#pragma once

#include <optional>

#include "model/values/values.h"
#include "paint/brush.h"

// For filling the rectangle to which the gradient's points refer; nothing for a gradient without stops.
std::optional<LGuiBrush> CreateGradientBrush(const MVGradient& gradient, const MVRectangle& area, uint8_t alpha);
