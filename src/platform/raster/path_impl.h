#pragma once

#include <QPainterPath>
#include <array>
#include <span>
#include <vector>

#include "platform/path.h"

namespace platform {

using Outline = std::span<const Path::Element>;

inline std::array<Path::Element, 5> rectangleOutline(Rect r) {
    return {{{'M', {r.x, r.y}},
             {'L', {r.right(), r.y}},
             {'L', {r.right(), r.bottom()}},
             {'L', {r.x, r.bottom()}},
             {'Z', {}}}};
}

QPainterPath toQt(const Path& path, bool winding = true);  // drops closes and dots
Path fromQt(const QPainterPath& path);

// Around the rectangle when it is placed so.
Rect boxOf(const Affine& place, Rect r);

// Of single lines and upright rectangles, which windows are full of: found at once, and without memory of its own.
// Empty for all others.
struct SimpleStroke {
    SimpleStroke(Outline line, const Stroke& stroke);

    std::array<Path::Element, 10> elements;
    size_t count = 0;

    Outline outline() const { return {elements.data(), count}; }
};

// scale: pixels to a unit of the path; curves are as smooth as that needs.
Path strokedPath(const Path& path, const Stroke& stroke, double scale);

}  // namespace platform
