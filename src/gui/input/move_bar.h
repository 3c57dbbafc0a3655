// The bar between two panes, by which the user gives one of them more room. The window's layout places it and then asks
// where it stands:
//
//   void OnSize(platform::Size size) override {
//       bar_.Place({0, 0, size.w, size.h});
//       objects_.MoveWindow({0, 0, bar_.GetPosition(), size.h});
//       ...
//
// A drag lays the window out again at every step.
#pragma once

#include "gui/paint/paint_control.h"
#include "gui/units.h"

class LMoveBar : public LPaintControl {
public:
    enum Direction { BetweenLeftAndRight, BetweenTopAndBottom };
    static constexpr double kThickness = kCellWidth;

    explicit LMoveBar(Direction direction) : isVertical_(direction == BetweenLeftAndRight) {}

    // Shares of the area's length; the limits lie within 0.15 and 0.85.
    void SetLimits(double minimum, double maximum);
    void SetRatio(double ratio);
    double GetRatio() const { return ratio_; }

    // For the panes, in points, whatever their share. Where a window has no room for both, the one behind gets its own.
    void SetLeastRoom(double before, double behind) {
        leastBefore_ = before;
        leastBehind_ = behind;
    }

    void Place(platform::Rect area);
    double GetPosition() const;  // of the bar's edge, from the start of the area, in whole points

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
    double grip_ = 0;  // where the bar was taken
};
