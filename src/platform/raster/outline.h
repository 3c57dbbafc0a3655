// A path to be filled: its elements and, if the path was prepared, the short lines that replace them.
#pragma once

#include <array>
#include <span>

#include "platform/path.h"

namespace platform {

struct Outline {
    Outline(const Path& path) : elements(path.elements()), lines(path.lines()) {}
    template <size_t count>
    Outline(const std::array<Path::Element, count>& elements) : elements(elements) {}
    Outline(std::span<const Path::Element> elements) : elements(elements) {}

    std::span<const Path::Element> elements;
    const ShortLines* lines = nullptr;
};

inline std::array<Path::Element, 5> rectangleOutline(Rect r) {
    return {{{'M', {r.x, r.y}},
             {'L', {r.right(), r.y}},
             {'L', {r.right(), r.bottom()}},
             {'L', {r.x, r.bottom()}},
             {'Z', {}}}};
}

}  // namespace platform
