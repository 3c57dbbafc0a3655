// Arrowheads and other signs at the corners of lines.
#pragma once

#include <vector>

#include "corelib/parsers/xml.h"
#include "svg/document.h"

struct LSvgCorner {
    platform::Point at;
    platform::Point before, after;  // the directions in which the line arrives and leaves; {}: it doesn't
};
std::vector<LSvgCorner> FindSvgCorners(const LSvgGeometry& geometry);  // none for circles and rectangles

// Moves the content of a "marker" to a corner, and turns it along the line. `isFirst`: the line begins there.
platform::Affine PlaceSvgMarker(const LXmlNode& marker, const LSvgCorner& corner, double strokeWidth, bool isFirst);
