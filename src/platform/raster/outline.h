// A path to be filled: its elements and, if the path was prepared, its lines.
#pragma once

#include <array>
#include <span>
#include <utility>

#include "platform/path.h"

namespace platform {

struct Outline {
    Outline(const Path& path) : elements(path.elements()), prepared(path.prepared()) {}
    template <size_t count>
    Outline(const std::array<Path::Element, count>& elements) : elements(elements) {}
    Outline(std::span<const Path::Element> elements) : elements(elements) {}

    std::span<const Path::Element> elements;
    const PreparedPath* prepared = nullptr;
};

// Calls line(from, to) and curve(a, b, c, d) for each edge. `points` has the place of each element. Open figures are
// closed.
template <class AddLine, class AddCurve>
void eachEdge(std::span<const Path::Element> outline, const Point* points, AddLine line, AddCurve curve) {
    Point start, from;
    const auto lineTo = [&](Point to) {
        if (from != to) line(std::exchange(from, to), to);
    };
    for (size_t i = 0; i < outline.size(); ++i) {
        switch (outline[i].kind) {
            case 'M':
                lineTo(start);
                start = from = points[i];
                break;
            case 'L': lineTo(points[i]); break;
            case 'C':
                curve(from, points[i], points[i + 1], points[i + 2]);
                from = points[i += 2];
                break;
            case 'Z': lineTo(start); break;
        }
    }
    lineTo(start);
}

inline std::array<Path::Element, 5> rectangleOutline(Rect r) {
    return {{{'M', {r.x, r.y}},
             {'L', {r.right(), r.y}},
             {'L', {r.right(), r.bottom()}},
             {'L', {r.x, r.bottom()}},
             {'Z', {}}}};
}

}  // namespace platform
