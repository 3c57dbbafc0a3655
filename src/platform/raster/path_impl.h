#pragma once

#include <QPainterPath>
#include <array>
#include <span>

#include "platform/raster/outline.h"

namespace platform {

QPainterPath toQt(const Path& path, bool winding = true);  // drops closes and dots
Path fromQt(const QPainterPath& path);

// Around the rectangle when it is placed so.
Rect boxOf(const Affine& place, Rect r);

// Of single lines and upright rectangles, which windows are full of: found at once, and without memory of its own.
// Empty for all others.
struct SimpleStroke {
    SimpleStroke(std::span<const Path::Element> line, const Stroke& stroke);

    std::array<Path::Element, 10> elements;
    size_t count = 0;

    Outline outline() const { return std::span(elements.data(), count); }
};

// scale: pixels to a unit of the path; curves are as smooth as that needs.
Path strokedPath(const Path& path, const Stroke& stroke, double scale);

}  // namespace platform
