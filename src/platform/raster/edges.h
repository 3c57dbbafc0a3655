// The edges of an outline, as steps between pixels: by how much the area of each pixel that lies inside differs from
// that of its left neighbour. Added up along a row they give the area of each. Corners are rounded to 1/256 of a pixel.
#pragma once

#include <cstdint>

#include "corelib/base/geometry.h"
#include "corelib/base/vectorized.h"
#include "platform/geometry.h"
#include "platform/raster/curve.h"
#include "platform/raster/short_lines.h"

namespace platform {

// The steps of some rows. An edge makes a step at its pixel and one at the next, so rows have a column more than
// pixels.
struct Strip {
    static constexpr int kBlock = 8;       // steps
    static constexpr int kWholeBits = 17;  // area of a pixel: twice 256 x 256, so that triangles are whole numbers

    LRectangle area;  // pixels
    int width = 0;    // steps in a row: whole blocks
    uint32_t* steps;
    uint8_t* touched;  // 1 for each block that may differ from 0
};

class Edges {
public:
    // smooth: if false, a pixel is covered if its centre is.
    Edges(const Strip& strip, bool smooth);

    void add(Point from, Point to);
    void add(Point a, Point b, Point c, Point d);  // a Bezier curve
    void add(const ShortLines::Placed& lines);
    void finish();  // call it after the last one

private:
    struct Corner {
        int64_t x, y;  // on the grid, from the strip's top left corner
    };

    // The points of a polyline, at most a pixel apart. Each of its lines crosses at most one vertical and one
    // horizontal border between pixels. Cut there, it has up to three parts that lie in a single pixel.
    struct Pieces {
        static constexpr int kMost = 128;

        struct Parts {
            uint32_t at[kMost], own[kMost],
                next[kMost];  // the index of a step, and the values to add to it and to the next one
        };

        int count = 0;
        int32_t x[kMost + Strip::kBlock], y[kMost + Strip::kBlock];
        Parts parts[3];
    };

    // The ends of a curve's lines.
    struct Corners {
        static constexpr int kMost = Pieces::kMost / 2 - Strip::kBlock;

        int count = 0;
        int32_t x[kMost], y[kMost];
    };

    L_VECTORIZED static void placeCorners(Corners& corners, const Curve& curve, double pace, int first);
    L_VECTORIZED static void cutPieces(Pieces& pieces, const Strip& strip);

    Corner cornerAt(Point p) const;
    void addShort(const Curve& curve, int count, Point from, Point to);
    void addPieces();
    void addLine(const Corner& from, const Corner& to);
    void addSmoothLine(const Corner& from, const Corner& to, int sign);
    void addHardLine(const Corner& from, const Corner& to, int sign);
    void addPart(int64_t y, int64_t from, int64_t to, int height, bool isInside);
    void addWidePart(int64_t y, int64_t from, int64_t to, int height);

    const Strip strip_;
    const bool smooth_;
    const Corner origin_, end_;
    Pieces pieces_;
    Corners corners_;
};

}  // namespace platform
