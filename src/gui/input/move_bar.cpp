/*
 * Keeps the bar's place as a part of the area's length and turns it into points only in
 * GetPosition, so the panes keep their proportions when the area is resized. A drag goes round
 * through the window: OnMouseMove changes the ratio and asks for a new layout, which calls Place
 * to move the view. The mouse capture is the only sign that a drag is going on, for moving as well
 * as for painting.
 */
#include "gui/input/move_bar.h"

#include <algorithm>
#include <cmath>

#include "gui/windows/window.h"

using platform::Cursor;
using platform::Point;
using platform::Rect;

namespace {

constexpr double kLowest = 0.15, kHighest = 0.85;
constexpr LGuiColor kGrey{128, 128, 128};

}  // namespace

void LMoveBar::SetLimits(double minimum, double maximum) {
    minimum_ = std::clamp(minimum, kLowest, kHighest);
    // The lower limit must be set first, as it bounds the upper one: limits of 0.5 and 0.3 both
    // become 0.5.
    maximum_ = std::clamp(maximum, minimum_, kHighest);
    SetRatio(ratio_);
}

void LMoveBar::SetRatio(double ratio) { ratio_ = std::clamp(ratio, minimum_, maximum_); }

double LMoveBar::GetPosition() const {
    const double length = isVertical_ ? area_.w : area_.h;
    // With a length of 1000 and 300 points needed behind, the bar stops at 700 less its thickness.
    // If that is below the lower limit, the limit counts instead. The inner std::min keeps the
    // lower bound from passing the upper one, which std::clamp doesn't permit. ratio_ stays as it
    // is, so the bar returns to its old place when there is room again.
    const double farthest = std::max(length - kThickness - leastBehind_, minimum_ * length);
    return std::floor(std::clamp(ratio_ * length, std::min(leastBefore_, farthest), farthest));
}

void LMoveBar::Place(Rect area) {
    area_ = area;
    platform::View* const view = GetView();
    if (!view) return;
    const platform::Ref<platform::View> bar(view);
    if (view->parent()->children().back() != view) view->parent()->insert(bar);  // keeps the bar above both panes
    const double at = GetPosition();
    view->setFrame(isVertical_ ? Rect{area.x + at, area.y, kThickness, area.h}
                               : Rect{area.x, area.y + at, area.w, kThickness});
    ShowCursor();
}

// The cursor shows in which directions the bar can move.
void LMoveBar::ShowCursor() {
    const bool back = ratio_ > minimum_, on = ratio_ < maximum_;
    const Cursor::Shape shape = !back && !on ? Cursor::Arrow
                                : back && on ? (isVertical_ ? Cursor::LeftRight : Cursor::UpDown)
                                : back       ? (isVertical_ ? Cursor::Left : Cursor::Up)
                                             : (isVertical_ ? Cursor::Right : Cursor::Down);
    SetCursor(shape);
}

void LMoveBar::Paint(LPaintContext& context) {
    constexpr double kGrip = kThickness / 2, kMargin = kGrip / 2;
    if (HasCapture()) {
        context.FillRect(kGrey, 0, 0, GetWidth(), GetHeight());
    } else if (IsEnabled()) {
        const double middle = std::floor(((isVertical_ ? GetHeight() : GetWidth()) - kGrip) / 2);
        context.FillRect(kGrey, isVertical_ ? kMargin : middle, isVertical_ ? middle : kMargin, kGrip, kGrip);
    }
}

void LMoveBar::OnLButtonDown(Point at) {
    grip_ = Along(at);
    SetCapture();
    Invalidate();
}

void LMoveBar::OnMouseMove(Point at) {
    const double length = isVertical_ ? area_.w : area_.h;
    if (!HasCapture() || length <= 0) return;
    // Both points are relative to the bar, so their difference is the distance still to go: with
    // the edge at 200, pressed at 3 and now at 13, the new edge is 210.
    SetRatio((GetPosition() + Along(at) - grip_) / length);
    if (LWindow* window = GetWindow()) window->Relayout();
}

void LMoveBar::OnLButtonUp(Point) {
    if (!HasCapture()) return;
    ReleaseMouseCapture();
    Invalidate();
}
