// Drags the selected objects.
#pragma once

#include "canvas/canvas_view.h"
#include "editor/gesture.h"
#include "editor/object_move.h"

class MVMoveObjects : public MVGesture {
public:
    MVMoveObjects(const MVCanvasView& view, platform::Point pressedAt);

    void Move(const MVPointer& pointer) override;

private:
    const MVCanvasView& view_;
    const platform::Point pressedAt_;
    const MVObjectMove move_;
    MVEdit edit_;
};

// By points of the canvas, for the arrow keys; while one is held, that is one edit. False: nothing is selected.
bool NudgeSelection(const MVCanvasView& view, int x, int y);
