// The way that the keys of its position lead a selected object, drawn over the composition. Its points can be moved
// there.
#pragma once

#include "canvas/canvas_view.h"

class LPaintContext;

struct MVMotionPoint {
    enum Part { Key, Previous, Next };  // the key, and the ends of its handles

    MVObject* object = nullptr;
    MVKeyId key = 0;
    Part part = Key;

    explicit operator bool() const { return object; }
};

// Handles can only be hit while they show: at selected keys and their neighbours.
MVMotionPoint HitTestMotionPath(const MVCanvasView& view, platform::Point at);

void PaintMotionPath(LPaintContext& context, const MVCanvasView& view, const MVObject& object);
