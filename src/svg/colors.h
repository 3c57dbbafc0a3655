// The colours that attributes of drawings hold.
#pragma once

#include <string_view>

#include "corelib/base/color.h"

// "#rgb", "#rrggbb" or "rgb(1, 2, 3)", each also with an opacity at the end, or a keyword. Other texts leave the colour
// as it is.
void ParseColor(std::string_view text, LGuiColorAlpha& color);
