// How much of each pixel a path covers: exact areas, from corners rounded to 1/256 of a pixel.
//
//   coverage.eachRow(outline, toPixels, area, {.winding = true}, [&](int y, std::span<const Coverage::Run> runs) {
//       ...
//   });
//
// The answer for a pixel doesn't depend on `area`, so that pictures painted in bands have no seams.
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
        bool smooth = true;   // else a pixel counts whole when its centre lies inside
        bool padded = false;  // runs may reach seven pixels farther than the path on both sides, for vectors of eight
    };

    // Pixels side by side. covers: one for each of them, 0 to 255; null when `cover` is that of all.
    struct Run {
        int x, length;
        uint8_t cover;
        const uint8_t* covers;
    };

    // Keeps its memory for the next path.
    static Coverage& ofThisThread();

    // Calls row(y, runs) for every row of `area` that the path touches, from the top; runs lie in order and never
    // overlap. Closes what is open.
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

    // How colours are put over what is there: `part` of 255 of them.
    struct Paint {
        uint8_t part;
        bool isOpaque;  // all colours are
    };

    // Blends the path with premultiplied pixels; covers never leave the processor's registers. For each row that the
    // path touches it asks where pixels lie, pixelsAt(x, y), and for as many colours as it needs, colours(x, y, count).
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
        size_t first, end;   // of their elements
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
    bool isPrepared_ = false;  // then the outline is these lines:
    ShortLines::Placed lines_;
    std::vector<Point> points_;   // else of its elements, on the pixels
    std::vector<Figures> parts_;  // of them: a strip needs only those that reach into it
    LRectangle box_;              // around them, as far as it lies in the area
    LRectangle strip_;            // those rows of it that are being worked on
    int farthest_ = 0;            // where runs end
    bool isCut_ = false;          // no step shows where the path ends: something may be covered up to there

    // Of the strip's edges. Between two strips all of them are 0.
    std::vector<uint32_t> steps_;
    int width_ = 0;                 // steps a row
    std::vector<uint8_t> touched_;  // 1 for each block of steps that needn't be 0

    // Of a row. Even parts between two spans are long enough to be worth a run of their own.
    std::vector<Span> spans_;
    size_t spanCount_ = 0;
    std::vector<uint8_t> covers_;
    std::vector<Run> runs_;
    size_t runCount_ = 0;
};

}  // namespace platform
