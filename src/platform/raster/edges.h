// Turns the edges of an outline into steps. The step of a pixel tells by how much its covered area differs from that of
// its left neighbour, so the sum of all steps from the start of a row to a pixel is the pixel's covered area. Corners
// are rounded to 1/256 of a pixel.
#pragma once

#include <cstdint>

#include "corelib/base/geometry.h"
#include "corelib/base/vectorized.h"
#include "platform/geometry.h"
#include "platform/raster/curve.h"
#include "platform/raster/short_lines.h"

namespace platform {

// The steps of some rows of pixels. An edge changes the step of its pixel and that of the next one, so a row has one
// more step than pixels.
struct Strip {
    static constexpr int kBlock = 8;  // the number of steps in a block
    // A whole pixel has the area 2^17, twice 256 x 256, so that triangles have whole numbers.
    static constexpr int kWholeBits = 17;

    LRectangle area;  // in pixels
    int width = 0;    // the number of steps in a row, a multiple of kBlock
    uint32_t* steps;
    uint8_t* touched;  // for each block: 1 if a step may differ from 0
};

class Edges {
public:
    // If `smooth` is false, a pixel is covered completely or not at all, which depends on its centre.
    Edges(const Strip& strip, bool smooth);

    void add(Point from, Point to);
    void add(Point a, Point b, Point c, Point d);  // a Bezier curve
    void add(const ShortLines::Placed& lines);
    void finish();  // call it after the last edge

private:
    struct Corner {
        int64_t x, y;  // in 1/256 of a pixel, from the strip's top left corner
    };

    // The points of a polyline, at most a pixel apart. Each of its lines crosses at most one vertical and one
    // horizontal border between pixels. cutPieces cuts the line there, into up to three parts that each lie in a single
    // pixel.
    struct Pieces {
        static constexpr int kMost = 256;

        // For each part: the index of a step, the value to add to this step, and the value to add to the next step.
        struct Parts {
            uint32_t at[kMost], own[kMost], next[kMost];
        };

        int count = 0;
        int32_t x[kMost + Strip::kBlock], y[kMost + Strip::kBlock];
        Parts parts[3];
    };

    static constexpr int kMostPieces = 4;                          // of a line
    static constexpr double kLongestCut = kMostPieces - 1.0 / 64;  // in pixels; longer lines aren't cut into pieces

    // The ends of the lines that replace a curve.
    struct Corners {
        static constexpr int kMost = Pieces::kMost / kMostPieces - Strip::kBlock;

        int count = 0;
        int32_t x[kMost], y[kMost];
    };

    L_VECTORIZED static void placeCorners(Corners& corners, const Curve& curve, double pace, int first);
    L_VECTORIZED static void cutPieces(Pieces& pieces, const Strip& strip);

    Corner cornerAt(Point p) const;
    void addShort(const Curve& curve, int lines, Point from, Point to);
    void appendCorners();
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
