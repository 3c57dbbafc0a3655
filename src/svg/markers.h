// Arrowheads and other signs at the corners of lines.
#pragma once

#include <vector>

#include "corelib/parsers/xml.h"
#include "svg/document.h"
#include "svg/style.h"

struct LSvgCorner {
    platform::Point at;
    platform::Point before, after;  // the directions in which the line arrives and leaves; {}: it doesn't
};
// `element`: that of the shape. There are none for circles and rectangles, and within arcs.
std::vector<LSvgCorner> FindSvgCorners(const LXmlNode& element, const LSvgGeometry& geometry);

// Moves the content of a "marker" to a corner, and turns it along the line. `isFirst`: the line begins there.
struct LSvgMarkerPlace {
    platform::Affine transformation;
    platform::Rect frame;  // of what is shown, in the coordinates of the content; it may be empty
};
LSvgMarkerPlace PlaceSvgMarker(const LXmlNode& marker, const LSvgCorner& corner, const LSvgStyle& line, bool isFirst);
