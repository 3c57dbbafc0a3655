// Mouse gestures for the keys in the track: dragging them in time, and selecting them with a rectangle. Their x counts
// from the start of the track.
#pragma once

#include <functional>

#include "editor/drag_start.h"
#include "editor/gesture.h"
#include "timeline/keys/key_drag.h"
#include "timeline/time_scale.h"

class MVDragKeys : public MVGesture {
public:
    MVDragKeys(MVEditorSession& session, const MVTimeScale& scale, double x)
        : scale_(scale),
          pressedTime_(scale.ToTime(x)),
          start_({x, 0}),
          keys_(session),
          edit_(session, "Переместить ключи анимации") {}

    std::function<void()> onClick;  // called if the mouse is released without a drag

    void Move(const MVPointer& pointer) override;
    void Finish(const MVPointer& pointer) override;
    bool IsSelecting() const override { return true; }
    platform::Cursor GetCursor() const override { return platform::Cursor::ClosedHand; }

private:
    const MVTimeScale& scale_;
    const int64_t pressedTime_;
    MVDragStart start_;
    const MVKeyDrag keys_;
    MVEdit edit_;
    int64_t offset_ = 0;
};

// Draws the selection rectangle. `select` is called with it, and selects the keys inside.
class MVCatchKeys : public MVGesture {
public:
    MVCatchKeys(const MVTimeScale& scale, platform::Point at, std::function<void(platform::Rect area)> select)
        : scale_(scale),
          pressedTime_(static_cast<double>(scale.ToTime(at.x))),
          pressedY_(at.y),
          select_(std::move(select)),
          area_{at.x, at.y, 0, 0} {}

    void Move(const MVPointer& pointer) override;
    void Paint(LPaintContext& context) const override;

private:
    const MVTimeScale& scale_;
    const double pressedTime_, pressedY_;
    const std::function<void(platform::Rect)> select_;
    platform::Rect area_;
};
