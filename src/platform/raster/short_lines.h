// A path as lines that are no longer than a pixel, worked out once for many frames. When the path is moved or turned,
// only their ends are placed anew.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "corelib/base/geometry.h"
#include "platform/path.h"

namespace platform {

class ShortLines {
public:
    // For a path of that size. Null for a large one, which is painted faster as it is.
    static std::shared_ptr<const ShortLines> make(const Path& path, const Affine& toPixels);

    Rect box() const { return box_; }  // of the path

    // Not so when they would be longer than a pixel there, or much shorter.
    bool fit(const Affine& toPixels) const;

    // Ends of lines in 1/256 of a pixel. Keeps its memory for the next path.
    struct Placed {
        std::vector<int32_t> x, y;
        std::span<const int> figures;  // the last end of each; it lies where the first one does
        LRectangle box;                // pixels
    };
    void place(const Affine& toPixels, Placed& placed) const;

private:
    ShortLines(const Rect& box, double pixelsPerUnit)
        : box_(box), middle_{box.x + box.w / 2, box.y + box.h / 2}, pixelsPerUnit_(pixelsPerUnit) {}
    void addFigures(std::span<const Path::Element> outline);
    void addEnd(Point p);
    void addLine(Point from, Point to);
    void addCurve(Point a, Point b, Point c, Point d);

    Rect box_;
    Point middle_;
    double pixelsPerUnit_;
    std::vector<float> x_, y_;  // of ends, in pixels from the middle
    std::vector<int> figures_;
};

}  // namespace platform
