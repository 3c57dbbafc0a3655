// One line of text in a painted control. Its layout is kept until the text changes, so painting is fast.
#pragma once

#include <optional>
#include <string>

#include "paint/font.h"
#include "platform/text.h"

class LPaintContext;

class LTextLine {
public:
    LTextLine() = default;  // empty, in the system font
    explicit LTextLine(std::string text, const LGuiFont& font = {}) : text_(std::move(text)), font_(font) {}

    const std::string& GetText() const { return text_; }
    double GetWidth() const;  // in whole points

    // Centred vertically in the area. Long texts are cut with dots.
    void Draw(LPaintContext& context, platform::Rect area, const platform::Colour& colour,
              int align = platform::TextBox::Left) const;

private:
    std::string text_;
    LGuiFont font_;
    mutable std::optional<double> width_;
    mutable std::optional<platform::TextLayout> layout_;  // from the last Draw
    mutable platform::Colour colour_;
    mutable platform::TextBox box_;
};
