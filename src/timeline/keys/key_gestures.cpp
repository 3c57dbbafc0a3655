#include "timeline/keys/key_gestures.h"

#include <algorithm>
#include <cmath>

#include "paint/paint_context.h"

void MVDragKeys::Move(const MVPointer& pointer) {
    if (!start_.HasBegun({pointer.at.x, 0})) return;
    const int64_t offset = scale_.ToTime(pointer.at.x) - pressedTime_;
    if (std::exchange(offset_, offset) == offset) return;
    keys_.To(edit_, static_cast<double>(offset));
    edit_.Step();
}

void MVCatchKeys::Move(const MVPointer& pointer) {
    area_ = {std::min(pointer.at.x, pressedAt_.x), std::min(pointer.at.y, pressedAt_.y),
             std::abs(pointer.at.x - pressedAt_.x), std::abs(pointer.at.y - pressedAt_.y)};
    select_(area_);
}

void MVCatchKeys::Paint(LPaintContext& context) const {
    constexpr LGuiColor kBand{43, 107, 227};
    context.FillRect(LGuiColorAlpha(kBand, 40), area_.x, area_.y, area_.w, area_.h);
    context.FrameRect(SolidBrush(kBand), nullptr, area_.x, area_.y, area_.w, area_.h, 1);
}
