#pragma once

#include <QPainterPath>
#include <vector>

#include "platform/path.h"

namespace platform {

// Elements as they were given; Qt's own path drops closes and dots.
struct Path::Impl {
    std::vector<Element> elements;
};

Path rectanglePath(Rect r);

QPainterPath toQt(const Path& path, bool winding = true);
Path fromQt(const QPainterPath& path);

// scale: pixels to a unit of the path; curves are as smooth as that needs.
Path strokedPath(const Path& path, const Stroke& stroke, double scale);

}  // namespace platform
