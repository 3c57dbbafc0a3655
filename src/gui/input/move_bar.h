// The bar between two panes, which the user drags to change their sizes. The window's layout places the bar, and then
// the panes beside it:
//
//   void OnSize(platform::Size size) override {
//       bar_.Place({0, 0, size.w, size.h});
//       objects_.MoveWindow({0, 0, bar_.GetPosition(), size.h});
//       ...
//
// While the bar is dragged, the window is laid out again and again.
#pragma once

#include "gui/paint/paint_control.h"
#include "gui/units.h"

class LMoveBar : public LPaintControl {
public:
    enum Direction { BetweenLeftAndRight, BetweenTopAndBottom };
    static constexpr double kThickness = kCellWidth;

    explicit LMoveBar(Direction direction) : isVertical_(direction == BetweenLeftAndRight) {}

    // Parts of the area's length. The limits are at least 0.15 and at most 0.85.
    void SetLimits(double minimum, double maximum);
    void SetRatio(double ratio);
    double GetRatio() const { return ratio_; }

    // The smallest sizes of the panes, in points. Without room for both, only the second one gets it.
    void SetLeastRoom(double before, double behind) {
        leastBefore_ = before;
        leastBehind_ = behind;
    }

    void Place(platform::Rect area);
    double GetPosition() const;  // of the bar's left or upper edge, in whole points from the start of the area

protected:
    void Paint(LPaintContext& context) override;
    void OnLButtonDown(platform::Point at) override;
    void OnMouseMove(platform::Point at) override;
    void OnLButtonUp(platform::Point at) override;
    void OnCaptureLost() override { Invalidate(); }

private:
    double Along(platform::Point p) const { return isVertical_ ? p.x : p.y; }
    void ShowCursor();

    const bool isVertical_;
    double minimum_ = 0.15, maximum_ = 0.85, ratio_ = 0.85;
    double leastBefore_ = 0, leastBehind_ = 0;
    platform::Rect area_;
    double grip_ = 0;  // the pressed point on the bar
};
