// The shapes that style sheets can cut elements to, such as "circle(50%)".
#pragma once

#include <optional>
#include <string_view>

#include "paint/path_builder.h"

// `box`: around the element. Percentages are parts of it, and coordinates begin at its left top corner. Nothing for
// other texts.
std::optional<LPathBuilder> ParseSvgClipShape(std::string_view text, const platform::Bounds& box, double fontSize);
