// A path whose curves have already become lines, for one size and direction. Moving the path only moves the lines.
#pragma once

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "corelib/base/geometry.h"
#include "platform/path.h"
#include "platform/raster/short_lines.h"

namespace platform {

class PreparedPath {
public:
    // toPixels: the size and direction in which the path will be painted. Returns null for large paths, since these
    // would hardly be painted faster.
    static std::shared_ptr<const PreparedPath> make(const Path& path, const Affine& toPixels);

    Rect box() const { return box_; }                // the box of the path
    bool fits(const Affine& toPixels) const;         // false for another size or direction
    Rect boxInPixels(const Affine& toPixels) const;  // the box of the lines

    size_t shortLineCount() const { return fromX_.size(); }
    // Fills `to` with short lines, after the first `done` ones. Returns how many fit.
    size_t place(const Affine& toPixels, size_t done, ShortLines& to) const;
    template <class AddLine>
    void eachLongLine(const Affine& toPixels, AddLine add) const {  // calls add(from, to), in pixels
        const Point middle = rounded(toPixels.map(middle_));
        for (const auto& [from, to] : longLines_)
            add({middle.x + from.x, middle.y + from.y}, {middle.x + to.x, middle.y + to.y});
    }

private:
    PreparedPath(const Path& path, const Affine& toPixels);
    void addLine(Point from, Point to);
    static Point rounded(Point p);  // like the ends of short lines, so that long ones meet them exactly

    Rect box_;
    Affine toPixels_;
    Point middle_;  // the middle of the path's box
    // Everything else is in pixels from there.
    Point topLeft_, bottomRight_;
    std::vector<std::pair<Point, Point>> longLines_;
    std::vector<int32_t> fromX_, fromY_, toX_, toY_;  // of short lines, in 1/2^kBits of a pixel
};

}  // namespace platform
