// Reads the values of attributes in drawings: lengths, transformations, references. Anything unknown is ignored.
// Colours are in colors.h.
#pragma once

#include <optional>
#include <string_view>

#include "platform/geometry.h"

struct LSvgLength {
    double value = 0;      // user units, 96 to the inch
    bool percent = false;  // `value` is a fraction, 1 being 100 %; of what depends on the attribute
};

// `fontSize` is the size of 1 "em". Nothing if the text has a mistake: "5mmx" isn't 5 mm.
std::optional<LSvgLength> ParseSvgLength(std::string_view text, double fontSize);
// For lists: reads a length from the start of the text, and removes it there.
std::optional<LSvgLength> ReadSvgLength(std::string_view& text, double fontSize);
double ReadSvgFraction(std::string_view text);  // "0.5" or "50%", limited to 0 and 1; other texts give 1
double ReadSvgAngle(std::string_view text);     // in degrees: "90" or "0.25turn"; other texts give 0

// How content fills an area with other proportions: the value of "preserveAspectRatio".
struct LSvgFit {
    enum Kind { Stretch, Meet, Slice } kind = Meet;
    double x = 0.5, y = 0.5;  // 0: at the left or at the top, 1: at the right or at the bottom

    platform::Affine Place(const platform::Rect& content, const platform::Rect& area) const;
};
LSvgFit ReadSvgFit(std::string_view text);
platform::Rect ReadSvgViewBox(std::string_view text);  // the value of "viewBox"; empty if it isn't complete

platform::Affine ParseTransform(std::string_view text);  // a list, whose last operation is applied to points first.
                                                         // Without effect if one of them has a mistake

std::string_view ParseUrlReference(std::string_view text);  // returns the id in "url(#id)", or ""
