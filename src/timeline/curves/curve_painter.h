// Paints the curves of a property, over a grid of horizontal lines with their values.
#pragma once

#include "paint/paint_context.h"
#include "timeline/curves/curves.h"

void PaintValueAxis(LPaintContext& context, const MVCurvePlane& plane, double width, double displayScale);
void PaintCurves(LPaintContext& context, const MVCurves& curves, const MVCurvePlane& plane, double width);
