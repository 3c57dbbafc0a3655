// The colours that attributes of drawings hold.
#pragma once

#include <string_view>

#include "corelib/base/color.h"

// "#rgb", "rgb(1, 2, 3)" and those of other colour spaces, each also with an opacity at the end, a keyword, or a
// mixture such as "color-mix(in srgb, red 30%, blue)". Returns false for other texts, and leaves the colour as it is.
bool ParseColor(std::string_view text, LGuiColorAlpha& color);
