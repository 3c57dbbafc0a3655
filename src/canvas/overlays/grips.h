// Paints the small squares for dragging frames, paths and keys. They are at whole points, so that they look sharp.
#pragma once

#include "corelib/base/color.h"
#include "platform/geometry.h"

class LPaintContext;

void PaintGrip(LPaintContext& context, platform::Point at, LGuiColor edge, LGuiColor fill);

// Paints the handle that shapes the curve at `point`.
void PaintCurveHandle(LPaintContext& context, platform::Point point, platform::Point handle, LGuiColor color);
