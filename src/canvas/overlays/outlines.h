// Paints frames and outlines of objects, over and under the image of the composition.
#pragma once

#include "canvas/handles.h"

class LPaintContext;

// The frames of the selected objects with their handles, and their motion paths.
void PaintSelection(LPaintContext& context, const MVCanvasView& view, const std::vector<MVObject*>& objects);
void PaintHoveredHandle(LPaintContext& context, const MVCanvasView& view, const MVHandle& handle);

// A single frame around all of them.
void PaintFrameAround(LPaintContext& context, const MVCanvasView& view, const std::vector<MVObject*>& objects);

// Marks the corners of the object under the pointer.
void PaintHovered(LPaintContext& context, const MVCanvasView& view, const MVObject& object);

void PaintNullObjects(LPaintContext& context, const MVCanvasView& view);

// Dashed outlines of objects that extend beyond the composition. The composition is painted over them.
void PaintObjectBounds(LPaintContext& context, const MVCanvasView& view);
