// The outlines of objects over and under the picture of the composition.
#pragma once

#include "canvas/canvas_view.h"

class LPaintContext;

void PaintSelection(LPaintContext& context, const MVCanvasView& view);

// Of objects that stick out of the composition. It is painted over them.
void PaintObjectBounds(LPaintContext& context, const MVCanvasView& view);
