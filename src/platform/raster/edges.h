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

// Steps of some rows. An edge makes a step at its own pixel and one behind it; those on the right of the area lie in
// one more column.
struct Strip {
    static constexpr int kBlock = 8;       // steps
    static constexpr int kWholeBits = 17;  // area of a pixel: twice 256 x 256, so that triangles are whole numbers

    LRectangle area;  // pixels
    int width = 0;    // steps a row: whole blocks
    uint32_t* steps;
    uint8_t* touched;  // 1 for each block that needn't be 0
};

class Edges {
public:
    // smooth: else a pixel counts whole when its centre lies inside.
    Edges(const Strip& strip, bool smooth);

    void add(Point from, Point to);
    void add(Point a, Point b, Point c, Point d);  // a Bezier curve
    void add(const ShortLines::Placed& lines);
    void finish();  // when all were added

private:
    struct Corner {
        int64_t x, y;  // on the grid, from the strip's top left
    };

    // Points that follow each other, a pixel apart at most. The line between two of them crosses one side between two
    // pixels of a row, and one between two rows, or none: cut there, each part lies in one pixel.
    struct Pieces {
        static constexpr int kMost = 128;

        struct Parts {
            uint32_t at[kMost], own[kMost],
                next[kMost];  // a place among the steps, and what is added there and behind it
        };

        int count = 0;
        int32_t x[kMost + Strip::kBlock], y[kMost + Strip::kBlock];
        Parts parts[3];
    };

    L_VECTORIZED static void placePoints(Pieces& pieces, const Curve& curve, double pace, int first, int end);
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
};

}  // namespace platform
