// What is painted over and under the image of the composition to tell where its objects are.
#pragma once

#include "canvas/handles.h"

class LPaintContext;

// The frames of the selected objects with their handles, and the ways that they take.
void PaintSelection(LPaintContext& context, const MVCanvasView& view, const MVHandle& hovered);

// Corners around the object under the pointer.
void PaintHovered(LPaintContext& context, const MVCanvasView& view, const MVObject& object);

void PaintNullObjects(LPaintContext& context, const MVCanvasView& view);

// Of objects that stick out of the composition. It is painted over them.
void PaintObjectBounds(LPaintContext& context, const MVCanvasView& view);
