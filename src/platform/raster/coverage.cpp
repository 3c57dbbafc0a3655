#include "platform/raster/coverage.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "corelib/base/vectorized.h"
#include "platform/raster/blend.h"
#include "platform/raster/edges.h"
#include "platform/raster/pixels.h"

namespace platform {

namespace {

constexpr int kBlock = Strip::kBlock, kWholeBits = Strip::kWholeBits;
constexpr int kMarks = 8;              // so many blocks are checked at once
constexpr int kLongGap = 8;            // constant coverage over so many steps gets a run of its own
constexpr int kStripSteps = 1 << 16;   // the steps of a strip, which should fit into the processor's cache
constexpr double kFarthest = 1 << 30;  // in pixels; boxes are limited to this

bool isFinite(const Affine& m) { return std::isfinite(m.a + m.b + m.c + m.d + m.tx + m.ty); }

// Turns areas into coverage from 0 to 255. `Area` is a vector for some pixels, or a number for one.
template <class Area>
[[gnu::always_inline]] inline void toCovers(Area& area, bool winding) {
    const Area sign = area >> 31;
    area = ((area ^ sign) - sign) >> (kWholeBits - 8);
    if (!winding) {
        area &= 511;
        area = area > 256 ? 512 - area : area;
    }
    area = area > 255 ? 255 : area;
}

// Adds the areas to those `way` elements further up.
template <class Vectors, int way>
[[gnu::always_inline]] inline void addMoved(typename Vectors::Ints& areas) {
    typename Vectors::Ints order = {};
    for (int i = way; i < Vectors::kCount; ++i) order[i] = Vectors::kCount + i - way;
    areas += ShuffleVector(typename Vectors::Ints{}, areas, order);
}

// Adds up steps to areas, and sets the steps to 0. `before` is the area of the previous pixel, in all elements; it
// becomes the area of the last one.
template <class Vectors>
[[gnu::always_inline]] inline void addUp(typename Vectors::Ints& areas, uint32_t* steps,
                                         typename Vectors::Ints& before) {
    const typename Vectors::Ints none = {};
    std::memcpy(&areas, steps, sizeof areas);
    std::memcpy(steps, &none, sizeof none);
    addMoved<Vectors, 1>(areas);
    addMoved<Vectors, 2>(areas);
    addMoved<Vectors, 4>(areas);
    if constexpr (Vectors::kCount > 8) addMoved<Vectors, 8>(areas);
    areas += before;
    before = ShuffleVector(areas, none + (Vectors::kCount - 1));
}

// Turns steps into coverage. `area` is the area of the pixel before them. Returns the area of the last pixel.
L_VECTORIZED int32_t sumSteps(uint8_t* covers, uint32_t* steps, int count, int32_t area, bool winding) {
    typedef uint8_t Covers __attribute__((vector_size(32)));
    EightPixels::Ints areas, before = EightPixels::Ints{} + area;
    for (int i = 0; i < count; i += kBlock) {
        addUp<EightPixels>(areas, steps + i, before);
        toCovers(areas, winding);
        const Covers bytes = ShuffleVector(reinterpret_cast<Covers>(areas), (Covers{0, 4, 8, 12, 16, 20, 24, 28}));
        std::memcpy(covers + i, &bytes, kBlock);
    }
    return before[0];
}

// A row of pixels whose coverage is known from steps.
struct Row {
    uint32_t* to;
    const uint32_t* from;
    uint32_t* steps;
    int count;
    int32_t area;  // of the pixel before
};

// Turns steps into coverage like sumSteps, and uses it to blend colours, with the opacity part / 255. Moves on to the
// pixels that are left, which are less than a vector.
template <class Vectors>
[[gnu::always_inline]] inline void blendStepsWith(Row& row, bool winding, uint32_t part) {
    typename Vectors::Ints areas, before = typename Vectors::Ints{} + row.area;
    typename Vectors::Pixels below, colours;
    const typename Vectors::Pixels all = typename Vectors::Pixels{} + (part | part << 16);
    int i = 0;
    for (; i + Vectors::kCount <= row.count; i += Vectors::kCount) {
        std::memcpy(&below, row.to + i, sizeof below);
        std::memcpy(&colours, row.from + i, sizeof colours);
        addUp<Vectors>(areas, row.steps + i, before);
        toCovers(areas, winding);
        typename Vectors::Pixels parts = reinterpret_cast<typename Vectors::Pixels>(areas | areas << 16);
        if (part != 255) multiply<Vectors>(parts, all);
        multiply<Vectors>(colours, parts);
        over<Vectors>(below, colours);
        std::memcpy(row.to + i, &below, sizeof below);
    }
    row = {row.to + i, row.from + i, row.steps + i, row.count - i, before[0]};
}

template <class Vectors>
[[gnu::always_inline]] inline void blendSteps(Row& row, bool winding, uint32_t part) {
    // With constants for `winding` and `part`, the loop has no branches.
    if (part != 255) return blendStepsWith<Vectors>(row, winding, part);
    winding ? blendStepsWith<Vectors>(row, true, 255) : blendStepsWith<Vectors>(row, false, 255);
}

L_WIDE_VECTORS void blendSixteen(Row& row, bool winding, uint32_t part) {
    blendSteps<SixteenPixels>(row, winding, part);
    if (row.count >= kPixels) blendStepsWith<EightPixels>(row, winding, part);
}
L_VECTORIZED void blendEight(Row& row, bool winding, uint32_t part) { blendSteps<EightPixels>(row, winding, part); }

// Returns the area of the last pixel.
int32_t blendSteps(Row row, bool winding, uint32_t part) {
    HasWideVectors() ? blendSixteen(row, winding, part) : blendEight(row, winding, part);
    if (row.count == 0) return row.area;
    uint32_t to[kPixels] = {}, from[kPixels] = {};  // the last pixels don't fill a vector
    std::copy_n(row.to, row.count, to);
    std::copy_n(row.from, row.count, from);
    Row last = {to, from, row.steps, kPixels, row.area};
    blendEight(last, winding, part);
    std::copy_n(to, row.count, row.to);
    return last.area;
}

}  // namespace

Coverage& Coverage::ofThisThread() {
    static thread_local Coverage instance;
    return instance;
}

void Coverage::placeOutline(const Outline& outline, const Affine& toPixels, const LRectangle& area) {
    box_ = strip_ = {};
    if (area.IsEmpty() || !isFinite(toPixels)) return;
    isPrepared_ = outline.prepared && rule_.smooth && outline.prepared->fits(toPixels);
    const Rect box = isPrepared_ ? outline.prepared->boxInPixels(toPixels) : place(outline.elements, toPixels);
    if (!std::isfinite(box.w + box.h)) return;
    const auto side = [](double value) { return static_cast<int>(std::clamp(value, -kFarthest, kFarthest)); };
    const LRectangle whole = {side(std::floor(box.x)), side(std::floor(box.y)), side(std::ceil(box.right())),
                              side(std::ceil(box.bottom()))};
    box_ = whole.Intersected(area);
    isWhole_ = box_ == whole;
    if (box_.IsEmpty()) return;
    // Blocks begin at the left side of `area`, so that the last one is full, too.
    if (rule_.padded) box_.left -= (box_.left - area.left) % kBlock;
    farthest_ = rule_.padded ? area.right : box_.right;
    isCut_ = box_.right == farthest_;
    if (box_.right < farthest_) ++box_.right;  // an edge on the right side of the box ends the coverage there

    strip_ = {box_.left, box_.top, box_.right, box_.top};
    // Has room for two steps after the last pixel.
    width_ = ((box_.Width() + 1) / (kBlock * kMarks) + 1) * kBlock * kMarks;
    if (covers_.size() < static_cast<size_t>(width_)) {
        covers_.resize(static_cast<size_t>(width_));
        runs_.resize(static_cast<size_t>(width_ / kBlock + 1));
        spans_.resize(runs_.size());
    }
    if (!isPrepared_) divideOutline(outline.elements);
}

// Computes the points in pixels. Returns their box.
Rect Coverage::place(std::span<const Path::Element> outline, const Affine& toPixels) {
    if (points_.size() < outline.size()) points_.resize(outline.size());
    double left = HUGE_VAL, top = HUGE_VAL, right = -HUGE_VAL, bottom = -HUGE_VAL;
    for (size_t i = 0; i < outline.size(); ++i) {
        if (outline[i].kind == 'Z') continue;
        const Point p = points_[i] = toPixels.map(outline[i].p);
        left = std::min(left, p.x);
        top = std::min(top, p.y);
        right = std::max(right, p.x);
        bottom = std::max(bottom, p.y);
    }
    return left <= right ? Rect{left, top, right - left, bottom - top} : Rect();
}

void Coverage::divideOutline(std::span<const Path::Element> outline) {
    parts_.clear();
    if (box_.Height() <= stripRows()) {
        parts_.push_back({0, outline.size(), double(box_.top), double(box_.bottom)});
        return;
    }
    for (size_t i = 0; i < outline.size(); ++i) {
        const double y = points_[i].y;
        if (outline[i].kind == 'M') parts_.push_back({i, i, y, y});
        Figures& part = parts_.back();
        part.end = i + 1;
        if (outline[i].kind == 'Z') continue;
        part.top = std::min(part.top, y);
        part.bottom = std::max(part.bottom, y);
    }
}

int Coverage::stripRows() const { return std::max(1, kStripSteps / std::max(1, width_)); }

bool Coverage::nextStrip() {
    strip_.top = strip_.bottom;
    strip_.bottom = std::min(box_.bottom, strip_.top + stripRows());
    if (strip_.IsEmpty()) return false;
    const auto rows = static_cast<size_t>(strip_.Height());
    if (steps_.size() < rows * static_cast<size_t>(width_)) {
        steps_.resize(rows * static_cast<size_t>(width_));
        touched_.resize(steps_.size() / kBlock);
    }
    return true;
}

void Coverage::addEdges(const Outline& outline, const Affine& toPixels) {
    const bool isWhole = isWhole_ && strip_.Height() == box_.Height();
    Edges edges({strip_, isWhole, width_, steps_.data(), touched_.data()}, rule_.smooth);
    if (isPrepared_) {
        edges.add(*outline.prepared, toPixels);
        return edges.finish();
    }
    for (const Figures& part : parts_) {
        if (part.bottom < strip_.top || part.top > strip_.bottom) continue;
        eachEdge(
            outline.elements.subspan(part.first, part.end - part.first), points_.data() + part.first,
            [&](Point from, Point to) { edges.add(from, to); },
            [&](Point a, Point b, Point c, Point d) { edges.add(a, b, c, d); });
    }
    edges.finish();
}

// Lists the blocks of a row whose steps may differ from 0, and clears their marks.
void Coverage::findSpans(int y) {
    uint8_t* const touched = touched_.data() + (y - strip_.top) * width_ / kBlock;
    const uint32_t* const steps = steps_.data() + (y - strip_.top) * width_;
    spanCount_ = 0;
    for (int i = 0; i < width_ / kBlock; i += kMarks) {
        uint64_t marks;
        std::memcpy(&marks, touched + i, kMarks);
        if (!marks) continue;
        std::memset(touched + i, 0, kMarks);
        const int first = (i + std::countr_zero(marks) / 8) * kBlock;
        int end = (i + kMarks - std::countl_zero(marks) / 8) * kBlock;
        if (end < width_ && steps[end] != 0) end += kBlock;
        if (spanCount_ > 0 && first - spans_[spanCount_ - 1].end < kLongGap) {
            spans_[spanCount_ - 1].end = end;
        } else {
            spans_[spanCount_++] = {first, end};
        }
    }
}

void Coverage::collectRuns(int y) {
    uint32_t* const steps = steps_.data() + (y - strip_.top) * width_;
    runCount_ = 0;
    int32_t area = 0;
    int done = 0;  // the number of finished steps
    findSpans(y);
    for (const auto& [first, end] : std::span(spans_.data(), spanCount_)) {
        appendEven(done, first, area);
        area = sumSteps(covers_.data() + first, steps + first, end - first, area, rule_.winding);
        appendCovers(first, end);
        done = end;
    }
    appendEven(done, width_, area);
    while (runCount_ > 0 && runs_[runCount_ - 1].x >= farthest_) --runCount_;
    if (runCount_ == 0) return;
    Run& last = runs_[runCount_ - 1];
    last.length = std::min(last.length, farthest_ - last.x);
}

// `to` and `colours` point to the first pixel of the strip in this row.
void Coverage::blendRow(int y, uint32_t* to, const uint32_t* colours, const Paint& paint) {
    uint32_t* const steps = steps_.data() + (y - strip_.top) * width_;
    const int limit = farthest_ - strip_.left;
    int32_t area = 0;
    int done = 0;  // the number of finished steps
    for (const auto& [first, end] : std::span(spans_.data(), spanCount_)) {
        if (area != 0) blendEven(to + done, colours + done, first - done, area, paint);
        const int seen = std::min(end, limit);
        if (first < seen) {
            area =
                blendSteps({to + first, colours + first, steps + first, seen - first, area}, rule_.winding, paint.part);
        }
        if (end > limit) {  // steps outside the area have to become 0, too
            std::fill(steps + std::max(first, (limit + kBlock - 1) & -kBlock), steps + end, 0);
        }
        done = end;
    }
    // Unless the outline is cut, it ends here, and there are no colours for the rest of the row.
    if (isCut_ && area != 0) blendEven(to + done, colours + done, limit - done, area, paint);
}

void Coverage::blendEven(uint32_t* to, const uint32_t* colours, int count, int32_t area, const Paint& paint) const {
    toCovers(area, rule_.winding);
    const uint32_t part = divide255(static_cast<uint32_t>(area) * paint.part);
    if (count <= 0 || part == 0) return;
    if (paint.isOpaque && part == 255) {
        std::memcpy(to, colours, static_cast<size_t>(count) * sizeof(uint32_t));
    } else {
        platform::blendRow(to, colours, count, static_cast<uint8_t>(part), nullptr, Painter::Over);
    }
}

void Coverage::appendEven(int first, int end, int32_t area) {
    toCovers(area, rule_.winding);
    if (first < end && area > 0) {
        runs_[runCount_++] = {strip_.left + first, end - first, static_cast<uint8_t>(area), nullptr};
    }
}

void Coverage::appendCovers(int first, int end) {
    const int x = strip_.left + first;
    if (runCount_ > 0 && runs_[runCount_ - 1].covers && runs_[runCount_ - 1].x + runs_[runCount_ - 1].length == x) {
        runs_[runCount_ - 1].length += end - first;
    } else {
        runs_[runCount_++] = {x, end - first, 0, covers_.data() + first};
    }
}

}  // namespace platform
