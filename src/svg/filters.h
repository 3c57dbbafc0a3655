// Filters that do more than blur shapes or give them shadows: they change colours, cut pictures out of each other, or
// add light at the edges. What they show becomes an image.
#pragma once

#include <optional>
#include <span>

#include "svg/definitions.h"
#include "svg/document.h"

struct LSvgFilter {
    const LXmlNode* element;
    platform::Size viewport;  // 100 % of its sides, for lengths in percent
};

LGuiColorAlpha ReadSvgFlood(const LSvgDefinitions& definitions, const LXmlNode& step);  // the colour that a step adds

// False for filters with other steps, such as noise. Shapes stay as they are then.
bool CanPaintSvgFilter(const LXmlNode& filter);

double CountSvgFilterWork(const LXmlNode& filter, const LSvgImage& result);  // in whole pictures

// `place` leads from the element's units to the document's, and `box` from a square with the side 1 to the box of the
// element, in its units. `view` is the visible part of the drawing. Nothing if nothing is seen.
std::optional<LSvgShape> PaintSvgFiltered(const LSvgDefinitions& definitions, const LSvgFilter& filter,
                                          std::span<const LSvgShape> content, const platform::Affine& place,
                                          const platform::Affine& box, const platform::Rect& view);
