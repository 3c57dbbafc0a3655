// The colours that attributes of drawings hold.
#pragma once

#include <string_view>

#include "corelib/base/color.h"

// "#rgb", "#rrggbb" or "rgb(1, 2, 3)", each also with an opacity at the end, a keyword, or a mixture such as
// "color-mix(in srgb, red 30%, blue)". Other texts leave the colour as it is.
void ParseColor(std::string_view text, LGuiColorAlpha& color);
