// Paints the small squares for dragging frames, paths and keys. They are at whole points, so that they look sharp.
#pragma once

#include "corelib/base/color.h"
#include "gui/units.h"
#include "platform/geometry.h"

class LPaintContext;

constexpr double kGripReach = UnitX(0.5) + 2.5;  // in points, from the centre to the corners of a grip

void PaintGrip(LPaintContext& context, platform::Point at, LGuiColor edge, LGuiColor fill);

// Paints the handle that shapes the curve at `point`.
void PaintCurveHandle(LPaintContext& context, platform::Point point, platform::Point handle, LGuiColor color);
