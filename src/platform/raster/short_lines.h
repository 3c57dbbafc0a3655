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
    // toPixels: the size at which the path will be painted. Null for large paths, which are painted faster without.
    static std::shared_ptr<const ShortLines> make(const Path& path, const Affine& toPixels);

    Rect box() const { return box_; }  // of the path

    // False if the lines would be longer than a pixel there, or much shorter.
    bool fit(const Affine& toPixels) const;

    static constexpr int kPixelBits = 12;

    // The ends of lines in 1/2^kPixelBits of a pixel. Reuse it for the next path to save memory allocations.
    struct Placed {
        std::vector<int32_t> x, y;
        std::span<const int> figures;  // the index of the last end of each, which equals the first one
        LRectangle box;                // pixels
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
    std::vector<float> x_, y_;  // the ends of lines, in pixels from the middle
    std::vector<int> figures_;
};

}  // namespace platform
