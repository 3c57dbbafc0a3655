// The values that attributes of drawings hold: lengths, transformations, references. Each reader takes what it
// understands and passes over the rest. Colours: colors.h.
#pragma once

#include <optional>
#include <string_view>

#include "platform/geometry.h"

struct LSvgLength {
    double value = 0;      // user units, 96 to the inch
    bool percent = false;  // `value` is a fraction of something that the attribute's reader knows
};

// Takes the length off the front of the text. "em" and "ex" are counted in this font size.
std::optional<LSvgLength> ReadSvgLength(std::string_view& text, double fontSize);
double ReadSvgFraction(std::string_view text);  // "0.5" or "50%", within 0 and 1; 1 when it is neither

platform::Affine ParseTransform(std::string_view text);  // a list; its last operation comes first to a point

std::string_view ParseUrlReference(std::string_view text);  // the id in "url(#id)", or ""
