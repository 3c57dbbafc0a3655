// Moves the composition under the pointer: with the middle button, or while the space bar is held.
#pragma once

#include "canvas/canvas_view.h"
#include "editor/gesture.h"

class MVPanView : public MVGesture {
public:
    MVPanView(const MVCanvasView& view, platform::Point pressedAt);

    void Move(const MVPointer& pointer) override;
    platform::Cursor GetCursor() const override;

private:
    const MVCanvasView& view_;
    const MVPoint start_;  // of the offset, less the place of the press
};
