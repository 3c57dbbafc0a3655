// How much of each pixel a path covers: exact areas, from corners rounded to 1/256 of a pixel.
//
// The answer for a pixel doesn't depend on `area`, so that pictures painted in bands have no seams.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "corelib/base/geometry.h"
#include "platform/path.h"

namespace platform {

class Coverage {
public:
    enum Edges { Smooth, Hard };  // Hard: a pixel counts whole when its centre lies inside

    struct Span {
        int x, length;
        uint8_t cover;  // 1 to 255
    };

    // Starts afresh; only pixels of `area` are told. Closes what is open.
    void measure(std::span<const Path::Element> outline, const Affine& toPixels, const LRectangle& area,
                 Edges edges = Smooth);

    // Calls row(y, spans) for every row that has some, from the top; spans lie in order and never overlap.
    template <class Row>
    void eachRow(bool winding, Row&& row) {
        sortByRow();
        for (int y = top_; y < bottom_; ++y) {
            if (collectSpans(y, winding)) row(y, spans_);
        }
    }

private:
    // What the edges in a pixel add to it and to all pixels on its right.
    struct Cell {
        int x, y;
        int height;    // of the edges, in 1/256; going up counts negative
        int64_t left;  // twice the area between the pixel's left side and the edges
    };

    void curve(Point a, Point b, Point c, Point d);
    void line(Point from, Point to);
    void rowPart(int y, int64_t x0, int y0, int64_t x1, int y1, int sign);
    void add(int x, int y, int height, int64_t left);
    void sortByRow();
    bool collectSpans(int y, bool winding);

    LRectangle area_;
    Edges edges_ = Smooth;
    int top_ = 0, bottom_ = 0;  // of the rows that have cells
    std::vector<Cell> cells_, sorted_;
    std::vector<size_t> rowEnds_;
    std::vector<Span> spans_;
};

}  // namespace platform
