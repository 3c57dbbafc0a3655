// Paints the frames, handles and motion paths of the selected objects. Those of many objects are kept as an image,
// since the canvas is also painted when the pointer only meets another object.
#pragma once

#include "canvas/canvas_view.h"
#include "imaging/core/image_buffer.h"

class LPaintContext;

class MVSelectionMarks {
public:
    void MarkChanged() { isChanged_ = true; }  // call it after a change of the objects, the selection or the time

    // While very many objects are dragged, there is only one frame around all of them.
    void Paint(LPaintContext& context, const MVCanvasView& view, bool isDragging);

private:
    bool isChanged_ = true;
    MVMatrix shownMatrix_;  // of the view when the image was painted
    LImageBuffer image_;
};
