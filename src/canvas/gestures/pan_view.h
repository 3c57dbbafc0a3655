// Moves the view: with the middle mouse button, or with the space bar held.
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
    const MVPoint start_;  // the view's offset minus the pressed point
};
