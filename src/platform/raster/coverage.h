// How much of each pixel a path covers: exact areas, from corners rounded to 1/256 of a pixel.
//
//   coverage.eachRow(outline, toPixels, area, {.winding = true}, [&](int y, std::span<const Coverage::Run> runs) {
//       ...
//   });
//
// The answer for a pixel doesn't depend on `area`, so that images painted in bands have no seams.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "corelib/base/geometry.h"
#include "platform/raster/outline.h"

namespace platform {

class Coverage {
public:
    struct Rule {
        bool winding = true;
        bool smooth = true;  // if false, a pixel is covered completely or not at all, which depends on its centre
        // Runs may be up to seven pixels longer on both sides, so that they consist of whole vectors.
        bool padded = false;
    };

    // Neighbouring pixels in a row. `covers` has a value from 0 to 255 for each pixel; if it is null, `cover` is the
    // value of all.
    struct Run {
        int x, length;
        uint8_t cover;
        const uint8_t* covers;
    };

    // Returns the object of the calling thread. It reuses its memory for each path.
    static Coverage& ofThisThread();

    // Calls row(y, runs) for every row of `area` that the path touches, from top to bottom. Runs are sorted and never
    // overlap. Open figures are closed.
    template <class Row>
    void eachRow(const Outline& outline, const Affine& toPixels, const LRectangle& area, Rule rule, Row&& row) {
        rule_ = rule;
        placeOutline(outline, toPixels, area);
        while (nextStrip()) {
            addEdges(outline, toPixels);
            for (int y = strip_.top; y < strip_.bottom; ++y) {
                collectRuns(y);
                if (runCount_ > 0) row(y, std::span<const Run>(runs_.data(), runCount_));
            }
        }
    }

    // How colours are blended. `part` is the opacity, up to 255.
    struct Paint {
        uint8_t part;
        bool isOpaque;  // true if all colours are opaque
    };

    // Blends colours into premultiplied pixels, without storing coverage in memory. For each row that the path touches
    // it calls pixelsAt(x, y) for the address of a pixel, and colours(x, y, count) for the colours it needs.
    template <class PixelsAt, class Colours>
    void blend(const Outline& outline, const Affine& toPixels, const LRectangle& area, Rule rule, const Paint& paint,
               PixelsAt&& pixelsAt, Colours&& colours) {
        rule_ = rule;
        placeOutline(outline, toPixels, area);
        while (nextStrip()) {
            addEdges(outline, toPixels);
            for (int y = strip_.top; y < strip_.bottom; ++y) {
                findSpans(y);
                if (spanCount_ == 0) continue;
                const int first = spans_[0].first, end = isCut_ ? width_ : spans_[spanCount_ - 1].end,
                          left = strip_.left + first,
                          count = std::max(0, std::min(strip_.left + end, farthest_) - left);
                blendRow(y, pixelsAt(strip_.left, y), colours(left, y, count) - first, paint);
            }
        }
    }

private:
    struct Span {
        int first, end;  // indexes of steps in a row
    };
    struct Figures {
        size_t first, end;   // indexes of elements
        double top, bottom;  // in pixels
    };

    void placeOutline(const Outline& outline, const Affine& toPixels, const LRectangle& area);
    Rect place(std::span<const Path::Element> outline, const Affine& toPixels);
    void divideOutline(std::span<const Path::Element> outline);
    int stripRows() const;
    bool nextStrip();
    void addEdges(const Outline& outline, const Affine& toPixels);
    void findSpans(int y);
    void blendRow(int y, uint32_t* to, const uint32_t* colours, const Paint& paint);
    void blendEven(uint32_t* to, const uint32_t* colours, int count, int32_t area, const Paint& paint) const;
    void collectRuns(int y);
    void appendEven(int first, int end, int32_t area);
    void appendCovers(int first, int end);

    Rule rule_;
    bool isPrepared_ = false;     // true if the lines of a prepared path are used instead of points_
    std::vector<Point> points_;   // the points of the outline, in pixels
    std::vector<Figures> parts_;  // the figures of the outline, so that a strip can skip those above or below it
    LRectangle box_;              // the part of the area that the outline may touch
    bool isWhole_ = false;        // true if the outline doesn't leave the area
    LRectangle strip_;            // the rows of the box that are computed at the moment
    int farthest_ = 0;            // all runs end here or before
    bool isCut_ = false;          // true if pixels may be covered up to farthest_

    // The steps of the strip; all are 0 between two strips.
    std::vector<uint32_t> steps_;
    int width_ = 0;                 // the number of steps in a row
    std::vector<uint8_t> touched_;  // for each block of steps: 1 if a step may differ from 0

    // The spans and runs of one row. Coverage is constant between two spans, and gets a run of its own there.
    std::vector<Span> spans_;
    size_t spanCount_ = 0;
    std::vector<uint8_t> covers_;
    std::vector<Run> runs_;
    size_t runCount_ = 0;
};

}  // namespace platform
