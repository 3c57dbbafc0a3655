#pragma once

#include <QPainterPath>
#include <vector>

#include "platform/path.h"

namespace platform {

// Elements as they were given; Qt's own path drops closes and dots.
struct Path::Impl {
    std::vector<Element> elements;
};

QPainterPath toQt(const Path& path, bool winding = true);
Path fromQt(const QPainterPath& path);

}  // namespace platform
