/*
 * Shows an arrow between two points in a square and lets the user move either end by mouse or
 * keyboard. The points are stored as shares of the square; PlaceOf converts them to places in the
 * control, and OnMouseMove converts the pointer back. A press picks an end through HitTest, moves
 * change it, and the release or a lost capture ends the drag. The owner hears of this through
 * onDragStart, onChange and onDragEnd, in that order, and may remove the control in any of them,
 * so Tell comes last or its result is checked.
 */
#include "controls/painted/two_point_picker.h"

#include <algorithm>
#include <cmath>

#include "controls/painted/tell.h"
#include "platform/look.h"

using platform::Point;
using platform::Rect;
namespace look = platform::look;

namespace {

constexpr double kMargin = 6;  // room for the ends, which can be partly outside of the square
constexpr double kReach = 10;  // the distance at which an end can be pressed, and at which it snaps
constexpr double kHead = 13, kHandle = 10;
constexpr double kKeyStep = 0.05;

}  // namespace

// The values are taken as they are, without clamping or snapping, and no handler is called.
void LTwoPointPicker::SetPoints(Point start, Point end) {
    ends_[0] = start;
    ends_[1] = end;
    Invalidate();
}

Rect LTwoPointPicker::GetSquare() const {
    // A control 112 wide has a square 100 wide; one narrower than both margins has a width of 0.
    return {kMargin, kMargin, std::max(0.0, GetWidth() - 2 * kMargin), std::max(0.0, GetHeight() - 2 * kMargin)};
}

Point LTwoPointPicker::PlaceOf(int end) const {
    const Rect square = GetSquare();
    return {square.x + ends_[end].x * square.w, square.y + ends_[end].y * square.h};
}

// Returns the nearest end, or else the one that is painted on top.
int LTwoPointPicker::HitTest(Point at) const {
    const auto distance = [&](int end) {
        const Point place = PlaceOf(end);
        // The larger of the two distances counts, so the area that reacts is a square reaching 10
        // to each side of the end.
        return std::max(std::abs(at.x - place.x), std::abs(at.y - place.y));
    };
    const int nearest = distance(0) < distance(1) ? 0 : 1;
    return distance(nearest) <= kReach ? nearest : kNone;
}

void LTwoPointPicker::SetHovered(int end) {
    if (std::exchange(hovered_, end) != end) Invalidate();
}

// Moves the point to the nearest of nine places if it is near on both axes.
Point LTwoPointPicker::SnapPoint(Point point) const {
    const Rect square = GetSquare();
    // Doubling, rounding and halving gives 0, 0.5 or 1. In a square of 100, 0.46 is 4 away from
    // 0.5 and snaps, while 0.38 is 12 away and stays.
    const auto nearest = [](double value) { return std::round(value * 2) / 2; };
    const Point place{nearest(point.x), nearest(point.y)};
    const bool isNear =
        std::abs(place.x - point.x) * square.w <= kReach && std::abs(place.y - point.y) * square.h <= kReach;
    return isNear ? place : point;
}

void LTwoPointPicker::OnLButtonDown(Point at) {
    SetHovered(HitTest(at));
    dragged_ = hovered_;
    if (dragged_ == kNone) return;
    // The arrow keys go on with the end that was pressed last.
    current_ = dragged_;
    SetCapture();
    Tell(*this, onDragStart);
}

void LTwoPointPicker::OnMouseMove(Point at) {
    // During a drag the hovered end stays as it was, even if the pointer comes near the other one.
    if (dragged_ == kNone) return SetHovered(HitTest(at));
    const Rect square = GetSquare();
    // Clamping holds the end at the edge when the pointer leaves the square, and the test avoids a
    // division by zero in a tiny control.
    const auto share = [](double from, double length) { return length > 0 ? std::clamp(from / length, 0.0, 1.0) : 0; };
    ends_[dragged_] = SnapPoint({share(at.x - square.x, square.w), share(at.y - square.y, square.h)});
    Invalidate();
    Tell(*this, onChange);
}

void LTwoPointPicker::OnLButtonUp(Point) {
    ReleaseMouseCapture();
    Invalidate();
    // Releasing the capture may already have led to OnCaptureLost. Whichever comes first resets
    // dragged_, so onDragEnd is called once for a drag.
    if (std::exchange(dragged_, kNone) != kNone) Tell(*this, onDragEnd);
}

void LTwoPointPicker::OnCaptureLost() {
    if (std::exchange(dragged_, kNone) != kNone) Tell(*this, onDragEnd);
}

// Space chooses the other end, and the arrow keys move it.
bool LTwoPointPicker::OnKeyDown(LKey key) {
    Point step;
    switch (key.code) {
        case ' ':
            current_ = 1 - current_;
            Invalidate();
            return true;
        case LKey::Left: step.x = -kKeyStep; break;
        case LKey::Right: step.x = kKeyStep; break;
        case LKey::Up: step.y = -kKeyStep; break;
        case LKey::Down: step.y = kKeyStep; break;
        default: return false;
    }
    // If the owner has removed the control, its members are off limits, but the key still counts
    // as handled.
    if (!Tell(*this, onDragStart)) return true;
    Point& end = ends_[current_];
    // Keys don't snap: a step of 0.05 can be within reach of a snapping place, which would then
    // hold the end back.
    end = {std::clamp(end.x + step.x, 0.0, 1.0), std::clamp(end.y + step.y, 0.0, 1.0)};
    Invalidate();
    if (Tell(*this, onChange)) Tell(*this, onDragEnd);
    return true;
}

void LTwoPointPicker::Paint(LPaintContext& context) {
    platform::Painter& painter = context.Native();
    const Rect square = GetSquare();
    painter.fill(square, platform::Brush::solid(look::kControl));
    look::drawOutline(painter, square, look::kOutline, 1, 0);
    const platform::Brush line = platform::Brush::solid(look::kLine);
    // The centre lines stop 1 short of the edges, so they don't cover the outline.
    painter.fill({std::floor(square.x + square.w / 2), square.y + 1, 1, square.h - 2}, line);
    painter.fill({square.x + 1, std::floor(square.y + square.h / 2), square.w - 2, 1}, line);

    const Point start = PlaceOf(0), end = PlaceOf(1);
    const double length = std::hypot(end.x - start.x, end.y - start.y);
    // The direction with length 1. If both ends are in the same place, the arrow points to the
    // right.
    const Point way = length > 0 ? Point{(end.x - start.x) / length, (end.y - start.y) / length} : Point{1, 0};
    // The shaft ends at the base of the head, so its stroke doesn't show at the tip.
    const Point neck{end.x - way.x * kHead, end.y - way.y * kHead};
    const auto colourOf = [&](int which) {
        const bool isLit = hovered_ == which || dragged_ == which || (ShowsFocus() && current_ == which);
        return isLit ? look::kAccent : look::kText;
    };

    platform::Path shaft;
    shaft.moveTo(start);
    shaft.lineTo(neck);
    painter.stroke(shaft, {.width = 1.5}, platform::Brush::solid(look::kText));

    const Rect handle{start.x - kHandle / 2, start.y - kHandle / 2, kHandle, kHandle};
    // Filled after the shaft to cover the part of it inside the handle.
    painter.fill(look::rounded(handle, kHandle / 2), true, platform::Brush::solid(look::kControl));
    look::drawOutline(painter, handle, colourOf(0), 2, kHandle / 2);

    platform::Path head;
    head.moveTo(end);
    // The corners lie across the direction. For an arrow to the right that ends at 100, 50, they
    // are 87, 56.5 and 87, 43.5.
    head.lineTo({neck.x - way.y * kHead / 2, neck.y + way.x * kHead / 2});
    head.lineTo({neck.x + way.y * kHead / 2, neck.y - way.x * kHead / 2});
    head.close();
    painter.fill(head, true, platform::Brush::solid(colourOf(1)));
}
