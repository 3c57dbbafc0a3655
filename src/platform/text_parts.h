// Functions for texts whose letters move or appear one by one, and for letters that have no outline.
#pragma once

#include <limits>
#include <string_view>
#include <vector>

#include "platform/image.h"
#include "platform/text.h"

namespace platform {

constexpr int kTextEnd = std::numeric_limits<int>::max();

// The outline of the letters from one byte to another. They have the places and joined forms that they have in the
// whole text, see TextLayout::outline. If several letters share a glyph, as in "fi", it belongs to the first one.
Path outlineOf(const TextLayout& text, int from, int to = kTextEnd);

// Emoji and other letters of several colours have no outline.
struct TextPicture {
    Image image;
    Rect place;  // in the coordinates of the outline
};
std::vector<TextPicture> picturesOf(const TextLayout& text, int from = 0, int to = kTextEnd);

// In which direction the words of a line follow each other. Add one of these to TextBox::align; otherwise, the first
// letter decides.
enum TextDirection { LeftToRight = 8, RightToLeft = 16 };
bool isRightToLeft(std::string_view text);  // true if the first letter is Hebrew, Arabic or the like

}  // namespace platform
