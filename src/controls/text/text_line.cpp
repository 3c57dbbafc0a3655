/*
 * Measures and paints a line of text, keeping the results in mutable members so that later calls
 * can reuse them.
 */
#include "controls/text/text_line.h"

#include <cmath>

#include "paint/paint_context.h"

using platform::TextBox;

double LTextLine::GetWidth() const {
    if (!width_) width_ = text_.empty() ? 0 : std::ceil(platform::TextLayout(text_, font_.Native()).used().w);
    return *width_;
}

void LTextLine::Draw(LPaintContext& context, platform::Rect area, const platform::Colour& colour, int align) const {
    if (text_.empty() || area.empty()) return;
    // The position isn't compared: a line that only moves keeps its layout, while a new size,
    // colour or alignment builds another.
    const bool isSame =
        layout_ && colour_ == colour && box_.width == area.w && box_.height == area.h && box_.align == align;
    if (!isSame) {
        colour_ = colour;
        box_ = {.width = area.w, .height = area.h, .align = align, .valign = TextBox::Middle, .trim = TextBox::Tail};
        layout_.emplace(text_, font_.Native(), box_, colour);
    }
    context.Native().draw(*layout_, {area.x, area.y});
}
