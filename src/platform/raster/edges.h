// Turns the edges of an outline into steps of a strip. Their ends are rounded to 1/256 of a pixel.
#pragma once

#include <cstdint>

#include "corelib/base/vectorized.h"
#include "platform/geometry.h"
#include "platform/raster/curve.h"
#include "platform/raster/prepared_path.h"
#include "platform/raster/strip.h"

namespace platform {

class Edges {
public:
    // If `smooth` is false, a pixel is covered completely or not at all, which depends on its centre.
    Edges(const Strip& strip, bool smooth);

    void add(Point from, Point to);
    void add(Point a, Point b, Point c, Point d);  // a Bezier curve
    void add(const PreparedPath& path, const Affine& toPixels);
    void finish();  // call it after the last edge

private:
    struct Corner {
        int64_t x, y;  // in 1/256 of a pixel, from the strip's top left corner
    };

    L_VECTORIZED static void placeEnds(int32_t* x, int32_t* y, const Curve& curve, int first, int count, int lines);

    Corner cornerAt(Point p) const;
    void addCurve(const Curve& curve, int lines, Point from, Point to);
    void addLine(const Corner& from, const Corner& to);
    void addSmoothLine(const Corner& from, const Corner& to, int sign);
    void addHardLine(const Corner& from, const Corner& to, int sign);
    void addPart(int64_t y, int64_t from, int64_t to, int height, bool isInside);
    void addWidePart(int64_t y, int64_t from, int64_t to, int height);

    const Strip strip_;
    const bool smooth_;
    const Corner origin_, end_;
    ShortLines short_;  // collected, so that many are added at once
};

}  // namespace platform
