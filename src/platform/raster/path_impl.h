#pragma once

#include <QPainterPath>
#include <array>
#include <span>

#include "platform/raster/outline.h"

namespace platform {

QPainterPath toQt(const Path& path, bool winding = true);  // closes become lines, single points are dropped
Path fromQt(const QPainterPath& path);

// The bounding box of the mapped rectangle.
Rect boxOf(const Affine& place, Rect r);

// The stroke of a single line or an upright rectangle, as windows have many. It is computed without allocating memory.
// Empty for all other paths.
struct SimpleStroke {
    SimpleStroke(std::span<const Path::Element> line, const Stroke& stroke);

    std::array<Path::Element, 10> elements;
    size_t count = 0;

    Outline outline() const { return std::span(elements.data(), count); }
};

// scale: pixels in a unit of the path, which decides how exact curves are.
Path strokedPath(const Path& path, const Stroke& stroke, double scale);

}  // namespace platform
