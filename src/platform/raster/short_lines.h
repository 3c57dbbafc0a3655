// A path as lines that are no longer than a pixel. They are computed once for many frames. When the path is moved or
// rotated, only the ends of the lines are computed again.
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
    // toPixels: the size at which the path will be painted. Returns null for large paths, since these are painted
    // faster without short lines.
    static std::shared_ptr<const ShortLines> make(const Path& path, const Affine& toPixels);

    Rect box() const { return box_; }  // the box of the path

    // False if the lines would be longer than a pixel with this transform, or much shorter.
    bool fit(const Affine& toPixels) const;

    static constexpr int kPixelBits = 12;

    // The ends of the lines, in 1/2^kPixelBits of a pixel. Reuse the object for the next path to save memory
    // allocations.
    struct Placed {
        std::vector<int32_t> x, y;
        std::span<const int> figures;  // the index of the last end of each figure; the last end equals the first one
        LRectangle box;                // in pixels
    };
    void place(const Affine& toPixels, Placed& placed) const;

private:
    ShortLines(const Rect& box, double pixelsPerUnit)
        : box_(box), middle_{box.x + box.w / 2, box.y + box.h / 2}, pixelsPerUnit_(pixelsPerUnit) {}
    void addFigures(std::span<const Path::Element> outline, const Affine& toPixels);
    void addEnd(Point p);
    void addLine(Point from, Point to);
    void addCurve(Point a, Point b, Point c, Point d, const Affine& toPixels);

    Rect box_;
    Point middle_;
    double pixelsPerUnit_;
    std::vector<float> x_, y_;  // the ends of lines, in pixels from the middle of the path
    std::vector<int> figures_;
};

}  // namespace platform
