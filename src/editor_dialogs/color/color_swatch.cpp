/*
 * Draws a rounded colour sample and reports clicks on it. The setters only change the state and
 * call Invalidate; Paint then draws from that state. SetColor and SetColors switch between the
 * single form and the split form, which differ in their inset and contents. A click or the space
 * bar ends in onClick, which goes through Tell.
 */
#include "editor_dialogs/color/color_swatch.h"

#include <cmath>

#include "controls/painted/tell.h"
#include "editor_dialogs/color/color_model.h"
#include "platform/look.h"

using platform::Point;
using platform::Rect;
namespace look = platform::look;

namespace {

constexpr double kCorner = 4;
constexpr double kFontSize = 12;
constexpr double kRing = 2;

}  // namespace

void LColorSwatchControl::SetColor(LGuiColorAlpha color) {
    // Even the same colour must go through in the split form, because the form itself changes.
    if (color == color_ && !isSplit_) return;
    color_ = color;
    isSplit_ = false;
    Invalidate();
}

void LColorSwatchControl::SetColors(LGuiColorAlpha changed, LGuiColorAlpha former) {
    color_ = changed;
    former_ = former;
    isSplit_ = true;
    isTabStop_ = false;
    Invalidate();
}

void LColorSwatchControl::Select(bool select) {
    isSelected_ = select;
    Invalidate();
}

void LColorSwatchControl::OnLButtonUp(Point) {
    if (IsEnabled()) Tell(*this, onClick);
}

bool LColorSwatchControl::OnKeyDown(LKey key) {
    // Without a handler the key is left unhandled instead of being swallowed.
    if (!onClick || key != LKey(' ')) return false;
    Tell(*this, onClick);
    return true;
}

void LColorSwatchControl::Paint(LPaintContext& context) {
    platform::Painter& painter = context.Native();
    const Rect all{0, 0, GetWidth(), GetHeight()};
    // The single form leaves 4 on each side for the ring: a 30 by 30 control has a 22 by 22
    // sample.
    const double room = isSplit_ ? 0 : kRoomForRing;
    const Rect area{room, room, all.w - 2 * room, all.h - 2 * room};
    if (area.empty()) return;
    painter.save();
    painter.clip(look::rounded(area, kCorner), true);
    // The pattern goes under the colour, so that a translucent colour lets it show through.
    if (color_.alpha != 255 || (isSplit_ && former_.alpha != 255)) {
        painter.fill(area, TransparencyBrush());
    }
    if (isSplit_) {
        PaintSplit(context);
    } else {
        painter.fill(area, SolidBrush(color_));
    }
    // The clip must end before the outlines are drawn, since the ring lies outside the sample.
    painter.restore();
    look::drawOutline(painter, area, look::rgb(0x000000, 0.15F), 1, kCorner);
    if (isSelected_ || ShowsFocus()) {
        look::drawOutline(painter, all, isSelected_ ? look::kAccent : look::kAccentLight, kRing, kCorner + room);
    }
}

// The new colour is on the left, the old one on the right.
void LColorSwatchControl::PaintSplit(LPaintContext& context) {
    // A width of 101 is divided into 50 and 51, so the halves meet without a gap.
    const double half = std::floor(GetWidth() / 2);
    const platform::Font font = platform::Font::system(kFontSize);
    const auto paint = [&](double x, double width, LGuiColorAlpha color, const char* name) {
        const Rect area{x, 0, width, GetHeight()};
        context.Native().fill(area, SolidBrush(color));
        look::drawText(context.Native(), name, area, font, ToNativeColor(GetContrastColor(color)),
                       platform::TextBox::Centre);
    };
    paint(0, half, color_, "Новый");
    paint(half, GetWidth() - half, former_, "Текущий");
}
