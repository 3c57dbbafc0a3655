// The motion path: the curve along which the keys of its position move a selected object. Its points can be dragged on
// the canvas.
#pragma once

#include "canvas/canvas_view.h"

class LPaintContext;

struct MVMotionPoint {
    enum Part { Key, Previous, Next };  // the key itself, or the end of one of its handles

    MVObject* object = nullptr;
    MVKeyId key = 0;
    Part part = Key;

    explicit operator bool() const { return object; }
};

// Finds a point under the pointer. Handles are only visible at selected keys and their neighbours.
MVMotionPoint HitTestMotionPath(const MVCanvasView& view, platform::Point at);

void PaintMotionPaths(LPaintContext& context, const MVCanvasView& view);
