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
#include "platform/raster/short_lines.h"

namespace platform {

class Coverage {
public:
    struct Rule {
        bool winding = true;
        bool smooth = true;   // if false, a pixel is covered if its centre is
        bool padded = false;  // runs may be up to seven pixels longer on both sides, to fill vectors of eight
    };

    // Neighbouring pixels. covers: a value for each of them, 0 to 255, or null if all have the same `cover`.
    struct Run {
        int x, length;
        uint8_t cover;
        const uint8_t* covers;
    };

    // Reuses its memory for each path.
    static Coverage& ofThisThread();

    // Calls row(y, runs) for every row of `area` that the path touches, from the top; runs are sorted and never
    // overlap. Closes open figures.
    template <class Row>
    void eachRow(const Outline& outline, const Affine& toPixels, const LRectangle& area, Rule rule, Row&& row) {
        rule_ = rule;
        placeOutline(outline, toPixels, area);
        while (nextStrip()) {
            addEdges(outline.elements);
            for (int y = strip_.top; y < strip_.bottom; ++y) {
                collectRuns(y);
                if (runCount_ > 0) row(y, std::span<const Run>(runs_.data(), runCount_));
            }
        }
    }

    // How colours are blended: with the opacity part / 255.
    struct Paint {
        uint8_t part;
        bool isOpaque;  // true if all colours are
    };

    // Blends colours into premultiplied pixels, without storing coverage in memory. For each row that the path touches
    // it calls pixelsAt(x, y) for the address of a pixel, and colours(x, y, count) for the colours it needs.
    template <class PixelsAt, class Colours>
    void blend(const Outline& outline, const Affine& toPixels, const LRectangle& area, Rule rule, const Paint& paint,
               PixelsAt&& pixelsAt, Colours&& colours) {
        rule_ = rule;
        placeOutline(outline, toPixels, area);
        while (nextStrip()) {
            addEdges(outline.elements);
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
        int first, end;  // steps
    };
    struct Figures {
        size_t first, end;   // elements
        double top, bottom;  // pixels
    };

    void placeOutline(const Outline& outline, const Affine& toPixels, const LRectangle& area);
    void placeElements(std::span<const Path::Element> outline, const Affine& toPixels, const LRectangle& area);
    void divideOutline(std::span<const Path::Element> outline);
    int stripRows() const;
    bool nextStrip();
    void addEdges(std::span<const Path::Element> outline);
    void findSpans(int y);
    void blendRow(int y, uint32_t* to, const uint32_t* colours, const Paint& paint);
    void blendEven(uint32_t* to, const uint32_t* colours, int count, int32_t area, const Paint& paint) const;
    void collectRuns(int y);
    void appendEven(int first, int end, int32_t area);
    void appendCovers(int first, int end);

    Rule rule_;
    bool isPrepared_ = false;  // the outline has short lines, which are placed here:
    ShortLines::Placed lines_;
    std::vector<Point> points_;   // otherwise its points, in pixels
    std::vector<Figures> parts_;  // figures of these points: a strip skips those outside of it
    LRectangle box_;              // the part of the area that the outline may touch
    LRectangle strip_;            // the rows of the box that are being worked on
    int farthest_ = 0;            // runs end here at the latest
    bool isCut_ = false;          // the path may reach beyond the area, so pixels may be covered up to its side

    // Filled by the strip's edges; all 0 between two strips.
    std::vector<uint32_t> steps_;
    int width_ = 0;                 // steps in a row
    std::vector<uint8_t> touched_;  // 1 for each block of steps that may differ from 0

    // For one row. Between two spans coverage is constant, and long enough for a run of its own.
    std::vector<Span> spans_;
    size_t spanCount_ = 0;
    std::vector<uint8_t> covers_;
    std::vector<Run> runs_;
    size_t runCount_ = 0;
};

}  // namespace platform
