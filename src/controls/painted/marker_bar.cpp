/*
 * Edits a vertical gradient through markers at its right side, which the user adds, drags,
 * recolours and removes. The markers stay sorted by position, from 0 at the top to 1 at the
 * bottom, and `selected_` and `hovered_` are indexes into them, so whatever inserts, removes or
 * reorders markers has to keep the selection in step. Mouse and keys share Select, MoveSelected
 * and RemoveByUser, which change the state first and call the owner's callbacks last.
 */
#include "controls/painted/marker_bar.h"

#include <algorithm>
#include <cmath>

#include "controls/painted/tell.h"
#include "platform/look.h"

using platform::Point;
using platform::Rect;
namespace look = platform::look;

namespace {

constexpr double kMarkerWidth = 13, kMarkerHeight = 12;
// Above the place of the first marker, and below that of the last one.
constexpr double kMargin = kMarkerHeight / 2 + 2;
// A share of the bar's height, so 50 presses cross it.
constexpr double kKeyStep = 0.02;

}  // namespace

void LMarkerBarControl::SetMarkers(std::vector<LMarkerBarMarker> markers) {
    markers_ = std::move(markers);
    std::ranges::stable_sort(markers_, {}, &LMarkerBarMarker::position);
    selected_ = markers_.empty() ? -1 : 0;
    hovered_ = -1;
    dragging_ = false;
    Invalidate();
}

void LMarkerBarControl::SetMarkerColor(LGuiColorAlpha color) {
    if (selected_ >= 0) markers_[static_cast<size_t>(selected_)].color = color;
    Invalidate();
}

// Unlike RemoveByUser, this can remove the last marker, and it calls no callback.
void LMarkerBarControl::RemoveMarker() {
    if (selected_ >= 0) Remove(selected_);
}

// Keeps the selection. If the selected marker is removed, the next one is selected.
void LMarkerBarControl::Remove(int marker) {
    markers_.erase(markers_.begin() + marker);
    if (marker < selected_) --selected_;
    // If the last of 3 markers was selected and is removed, 2 becomes 1. Without markers this
    // gives -1, which means no selection.
    selected_ = std::min(selected_, static_cast<int>(markers_.size()) - 1);
    hovered_ = -1;
    Invalidate();
}

Rect LMarkerBarControl::GetBar() const {
    // A control 100 wide and 116 high has a bar from 1 to 86 across and from 8 to 108 down. In a
    // tiny control the size stops at 0, which callers check before they divide by it.
    return {1, kMargin, std::max(0.0, GetWidth() - kMarkerWidth - 2), std::max(0.0, GetHeight() - 2 * kMargin)};
}

double LMarkerBarControl::PlaceOf(const LMarkerBarMarker& marker) const {
    return GetBar().y + marker.position * GetBar().h;
}

// Returns the one that is painted on top.
int LMarkerBarControl::HitTest(Point at) const {
    const auto isHit = [&](int marker) {
        return std::abs(at.y - PlaceOf(markers_[static_cast<size_t>(marker)])) <= kMarkerHeight / 2;
    };
    // Markers are hit only beside the bar, so a press on the bar itself adds a marker even at the
    // height of another.
    if (at.x < GetBar().right()) return -1;
    if (selected_ >= 0 && isHit(selected_)) return selected_;
    // Goes backwards because Paint draws later markers over earlier ones, and the selected one
    // over all.
    int marker = static_cast<int>(markers_.size()) - 1;
    while (marker >= 0 && !isHit(marker)) --marker;
    return marker;
}

void LMarkerBarControl::SetHovered(int marker) {
    if (std::exchange(hovered_, marker) != marker) Invalidate();
}

// Callers go on using the control only if this returns true, and the same holds for MoveSelected.
// Also calls onSelect if the marker was already selected.
bool LMarkerBarControl::Select(int marker) {
    selected_ = marker;
    Invalidate();
    return Tell(*this, onSelect);
}

// Keeps the markers sorted: the selected one changes places with those that it passes.
bool LMarkerBarControl::MoveSelected(double position) {
    auto at = static_cast<size_t>(selected_);
    markers_[at].position = std::clamp(position, 0.0, 1.0);
    // With positions 0.2, 0.5 and 0.8, moving the first to 0.6 swaps it once and selects index 1.
    // Equal positions don't swap.
    for (; at > 0 && markers_[at].position < markers_[at - 1].position; --at) std::swap(markers_[at], markers_[at - 1]);
    for (; at + 1 < markers_.size() && markers_[at].position > markers_[at + 1].position; ++at) {
        std::swap(markers_[at], markers_[at + 1]);
    }
    selected_ = static_cast<int>(at);
    Invalidate();
    return Tell(*this, onChange);
}

void LMarkerBarControl::OnLButtonDown(Point at) {
    const int marker = HitTest(at);
    const Rect bar = GetBar();
    const bool isNew = marker < 0;
    if (isNew) {
        // Only the height counts here, so the new position is within 0 and 1 without clamping:
        // with a bar from 8 to 108, a press at 33 gives 0.25.
        if (markers_.size() >= kMaximumMarkers || at.y < bar.y || at.y > bar.bottom() || bar.h <= 0) return;
        const LMarkerBarMarker made{(at.y - bar.y) / bar.h, newColor};
        const auto place = std::ranges::upper_bound(markers_, made.position, {}, &LMarkerBarMarker::position);
        // Has to come before the insertion, which invalidates `place`. The new marker goes behind
        // others at the same position.
        selected_ = static_cast<int>(place - markers_.begin());
        markers_.insert(place, made);
    }
    // The drag is set up before Select, as nothing may follow its callback unless it returns true.
    dragging_ = true;
    SetCapture();
    if (Select(isNew ? selected_ : marker) && isNew) Tell(*this, onChange);
}

// A double click beside the markers adds only one marker, by its first press.
void LMarkerBarControl::OnLButtonDblClk(Point at) {
    const int marker = HitTest(at);
    if (marker >= 0 && Select(marker)) Tell(*this, onOpen);
}

void LMarkerBarControl::OnMouseMove(Point at) {
    if (!dragging_) return SetHovered(HitTest(at));
    // Only the height matters during a drag; beyond the ends of the bar, MoveSelected clamps the
    // position.
    if (GetBar().h > 0) MoveSelected((at.y - GetBar().y) / GetBar().h);
}

void LMarkerBarControl::OnLButtonUp(Point) {
    ReleaseMouseCapture();
    // Whichever of release and loss of capture comes first clears `dragging_`, so onDragEnd is
    // called once for each drag.
    if (std::exchange(dragging_, false)) Tell(*this, onDragEnd);
}

void LMarkerBarControl::OnCaptureLost() {
    if (std::exchange(dragging_, false)) Tell(*this, onDragEnd);
}

void LMarkerBarControl::OnRButtonUp(Point at) {
    const int marker = HitTest(at);
    if (!dragging_ && marker >= 0) RemoveByUser(marker);
}

void LMarkerBarControl::RemoveByUser(int marker) {
    if (markers_.size() < 2) return;  // a gradient needs at least one colour
    Remove(marker);
    Tell(*this, onRemove);
}

// Left and right select another marker; up and down move the selected one.
bool LMarkerBarControl::OnKeyDown(LKey key) {
    if (selected_ < 0) return false;
    const int last = static_cast<int>(markers_.size()) - 1;
    const auto move = [this](double by) {
        // Each key press counts as a whole drag: onChange is followed by onDragEnd.
        if (MoveSelected(markers_[static_cast<size_t>(selected_)].position + by)) Tell(*this, onDragEnd);
        return true;
    };
    switch (key.code) {
        case LKey::Left: Select(std::max(0, selected_ - 1)); return true;
        case LKey::Right: Select(std::min(last, selected_ + 1)); return true;
        case LKey::Up: return move(-kKeyStep);
        case LKey::Down: return move(kKeyStep);
        case LKey::Delete:
        case LKey::Backspace: RemoveByUser(selected_); return true;
        default: return false;
    }
}

void LMarkerBarControl::Paint(LPaintContext& context) {
    const Rect bar = GetBar();
    if (bar.empty()) return;
    std::vector<LGradientStop> stops;
    bool isOpaque = true;
    for (const LMarkerBarMarker& marker : markers_) {
        stops.push_back({marker.color, marker.position});
        // A single translucent marker is enough to need the pattern below the gradient.
        isOpaque &= marker.color.alpha == 255;
    }
    if (!isOpaque) {
        context.FillRect(TransparencyBrush(), bar.x, bar.y, bar.w, bar.h);
    }
    if (!stops.empty()) {
        context.FillRect(LinearGradientBrush({0, bar.y}, {0, bar.bottom()}, stops), bar.x, bar.y, bar.w, bar.h);
    }
    look::drawOutline(context.Native(), bar, look::kOutlineHover, 1, 0);
    for (int i = 0; i < std::ssize(markers_); ++i) {
        if (i != selected_) PaintMarker(context, i);
    }
    if (selected_ >= 0) PaintMarker(context, selected_);
}

void LMarkerBarControl::PaintMarker(LPaintContext& context, int index) const {
    // The tip touches the bar's side at the exact position. In a control 100 wide the triangle
    // reaches from 87 to 98, which leaves room for the outline.
    const double y = PlaceOf(markers_[static_cast<size_t>(index)]), left = GetBar().right() + 1;
    const double right = left + kMarkerWidth - 2, half = kMarkerHeight / 2 - 1;
    platform::Path shape;
    shape.moveTo({left, y});
    shape.lineTo({right, y - half});
    shape.lineTo({right, y + half});
    shape.close();
    const bool isSelected = index == selected_;
    platform::Painter& painter = context.Native();
    painter.fill(shape, true, platform::Brush::solid(isSelected ? look::kAccent : look::kGlyph));
    if (index == hovered_ || (isSelected && ShowsFocus())) {
        painter.stroke(shape, {.width = 2}, platform::Brush::solid(look::kAccentLight));
    }
}
