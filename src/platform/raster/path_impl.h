#pragma once

#include <QPainterPath>
#include <array>
#include <span>

#include "platform/raster/outline.h"

namespace platform {

QPainterPath toQt(const Path& path, bool winding = true);  // closed figures end with a line, single points are dropped
Path fromQt(const QPainterPath& path);

// Returns the bounding box of the mapped rectangle.
Rect boxOf(const Affine& place, Rect r);

// The stroke of a single line or an upright rectangle, of which windows have many. It is computed without allocating
// memory. Empty for all other paths.
struct SimpleStroke {
    SimpleStroke(std::span<const Path::Element> line, const Stroke& stroke);

    std::array<Path::Element, 10> elements;
    size_t count = 0;

    Outline outline() const { return std::span(elements.data(), count); }
};

// scale: the size of a unit of the path in pixels. The larger it is, the more exact are the curves.
Path strokedPath(const Path& path, const Stroke& stroke, double scale);

}  // namespace platform
