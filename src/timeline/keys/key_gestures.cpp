/*
 * Both gestures remember the pressed point as a time, so that scrolling during the drag counts as
 * movement. MVDragKeys turns the distance into an offset for its keys, and MVCatchKeys into a
 * rectangle.
 */
#include "timeline/keys/key_gestures.h"

#include <algorithm>
#include <cmath>

#include "paint/paint_context.h"
#include "timeline/rows/row_layout.h"

void MVDragKeys::Move(const MVPointer& pointer) {
    // With y fixed at 0, as at the start, vertical movement alone never begins a drag.
    if (!start_.HasBegun({pointer.at.x, 0})) return;
    const int64_t offset = scale_.ToTime(pointer.at.x) - pressedTime_;
    // Stores the new offset and stops if it equals the last one, which saves an edit step.
    if (std::exchange(offset_, offset) == offset) return;
    keys_.To(edit_, static_cast<double>(offset));
    edit_.Step();
}

void MVDragKeys::Finish(const MVPointer& pointer) {
    if (!start_.HasBegun({pointer.at.x, 0}) && onClick) onClick();
}

void MVCatchKeys::Move(const MVPointer& pointer) {
    const double pressedX = scale_.ToX(pressedTime_);  // the track may have been scrolled since then
    area_ = {std::min(pointer.at.x, pressedX), std::min(pointer.at.y, pressedY_), std::abs(pointer.at.x - pressedX),
             std::abs(pointer.at.y - pressedY_)};
    select_(area_);
}

void MVCatchKeys::Paint(LPaintContext& context) const {
    constexpr LGuiColor kBand{43, 107, 227};
    // An area from -50 with a width of 200 is cut to start at -1 with 151, so its right edge stays
    // at 150.
    const double left = std::max(area_.x, -1.0), width = area_.x + area_.w - left;  // ends beside the captions
    if (width <= 0) return;
    context.FillRect(LGuiColorAlpha(kBand, 40), kTimelineCaptionWidth + left, area_.y, width, area_.h);
    context.FrameRect(SolidBrush(kBand), nullptr, kTimelineCaptionWidth + left, area_.y, width, area_.h, 1);
}
