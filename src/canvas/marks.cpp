/*
 * Asks for vertices, then handles, then points of the motion path, and returns the first hit, so
 * that this order decides between overlapping marks.
 */
#include "canvas/marks.h"

MVCanvasMark HitTestMarks(const MVCanvasView& view, const MVPointer& pointer) {
    if (const MVVertexHit vertex = HitTestVertices(view, pointer.at)) return {.vertex = vertex};
    const bool anchors = pointer.Has(LKey::Command);
    if (const MVHandle handle = HitTestHandle(view, pointer.at, anchors)) return {.handle = handle};
    if (anchors && HitTestHandle(view, pointer.at, false)) return {};  // it covers the motion path
    return {.point = HitTestMotionPath(view, pointer.at)};
}
