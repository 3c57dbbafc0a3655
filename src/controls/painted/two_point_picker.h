// Edits the direction of a gradient: an arrow in a square, whose ends the user drags. They snap to the corners, the
// middles of the edges and the centre.
#pragma once

#include <functional>

#include "gui/paint/paint_control.h"

class LTwoPointPicker : public LPaintControl {
public:
    LTwoPointPicker() { isTabStop_ = true; }

    // From 0 to 1, from left to right and from top to bottom.
    void SetPoints(platform::Point start, platform::Point end);
    platform::Point GetStart() const { return ends_[0]; }
    platform::Point GetEnd() const { return ends_[1]; }

    std::function<void()> onDragStart, onChange, onDragEnd;  // an arrow key calls all three

protected:
    void Paint(LPaintContext& context) override;
    void OnSize(platform::Size) override { Invalidate(); }
    void OnMouseMove(platform::Point at) override;
    void OnMouseLeave() override { SetHovered(kNone); }
    void OnLButtonDown(platform::Point at) override;
    void OnLButtonDblClk(platform::Point at) override { OnLButtonDown(at); }
    void OnLButtonUp(platform::Point at) override;
    void OnCaptureLost() override;
    bool OnKeyDown(LKey key) override;
    bool OnKeyRepeat(LKey key) override { return OnKeyDown(key); }

private:
    static constexpr int kNone = -1;
    platform::Rect GetSquare() const;
    platform::Point PlaceOf(int end) const;
    int HitTest(platform::Point at) const;
    void SetHovered(int end);
    platform::Point SnapPoint(platform::Point point) const;

    platform::Point ends_[2];  // start, end
    int hovered_ = kNone, dragged_ = kNone;
    int current_ = 1;  // the end that the arrow keys move
};
