// Everything that users can grab beside the objects themselves. The cursor and all mouse buttons ask here what is on
// top under the pointer.
#pragma once

#include "canvas/edited_paths.h"
#include "canvas/handles.h"
#include "canvas/motion_path.h"
#include "editor/gesture.h"

struct MVCanvasMark {
    MVVertexHit vertex;  // at most one of these is set
    MVHandle handle;
    MVMotionPoint point;

    explicit operator bool() const { return vertex || handle || point; }
};

// With Command, finds anchor points instead of the other handles.
MVCanvasMark HitTestMarks(const MVCanvasView& view, const MVPointer& pointer);
