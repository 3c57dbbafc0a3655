// Moves the view: with the middle mouse button, or with the space bar held.
#pragma once

#include <functional>

#include "canvas/canvas_view.h"
#include "editor/drag_start.h"
#include "editor/gesture.h"

class MVPanView : public MVGesture {
public:
    MVPanView(const MVCanvasView& view, platform::Point pressedAt);

    void Move(const MVPointer& pointer) override;
    void Finish(const MVPointer& pointer) override;
    bool IsSelecting() const override { return onClick && !hasMoved_; }
    platform::Cursor GetCursor() const override;

    std::function<void(const MVPointer& pointer)> onClick;  // called if the mouse is released without a drag

private:
    const MVCanvasView& view_;
    const MVPoint start_;  // the view's offset minus the pressed point
    MVDragStart drag_;
    bool hasMoved_ = false;
};
