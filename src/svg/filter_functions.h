#pragma once

#include <string>
#include <string_view>

// Style sheets name simple filters, such as "blur(5px) grayscale(50%)". Returns the element "filter" that does the
// same, or "" for other texts.
std::string WriteSvgFilter(std::string_view functions);
