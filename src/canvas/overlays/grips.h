// What frames, paths and keys on the canvas are gripped by. Grips lie on whole points, so that they are crisp.
#pragma once

#include "corelib/base/color.h"
#include "platform/geometry.h"

class LPaintContext;

void PaintGrip(LPaintContext& context, platform::Point at, LGuiColor edge, LGuiColor fill);

// The handle that bends the curve at that point.
void PaintCurveHandle(LPaintContext& context, platform::Point point, platform::Point handle, LGuiColor color);
