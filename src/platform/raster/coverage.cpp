#include "platform/raster/coverage.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <utility>

#include "corelib/base/vectorized.h"
#include "platform/raster/blend.h"
#include "platform/raster/pixels.h"

namespace platform {

namespace {

constexpr int64_t kUnit = 256;       // corners lie on a grid of this many lines a pixel
constexpr int kWholeBits = 17;       // of the area of a pixel: twice 256 x 256, so that triangles are whole numbers
constexpr double kFlatness = 0.01;   // how far a curve's pieces may stray from it, in pixels
constexpr double kStraight = 0.001;  // how far a curve's controls may stray from a line that replaces it
constexpr double kMaxPieces = 4000;  // of a curve, however large it is
constexpr double kFarthest = double(int64_t{1} << 41);  // on the grid; what lies beyond is nonsense

constexpr int kBlock = 8;             // steps
constexpr int kStripSteps = 1 << 16;  // stay in the processor's cache

// The nearest line of the grid; std::floor is a call on older processors.
int64_t rounded(double value) {
    return static_cast<int64_t>(value + (kFarthest + 0.5)) - static_cast<int64_t>(kFarthest);
}

int64_t toLine(double pixels) {  // also of what is no number
    return rounded(std::min(kFarthest, std::max(-kFarthest, pixels * double(kUnit))));
}

bool isFinite(const Affine& m) { return std::isfinite(m.a + m.b + m.c + m.d + m.tx + m.ty); }

double largestPart(Point p) { return std::max(std::abs(p.x), std::abs(p.y)); }

Point bend(Point a, Point b, Point c) { return {a.x - 2 * b.x + c.x, a.y - 2 * b.y + c.y}; }

// Sides of shapes are often curves whose controls lie on the line from a to d.
bool isStraight(Point a, Point b, Point c, Point d) {
    const Point way = {d.x - a.x, d.y - a.y};
    const double beside = std::max(std::abs((b.x - a.x) * way.y - (b.y - a.y) * way.x),
                                   std::abs((c.x - a.x) * way.y - (c.y - a.y) * way.x));
    return beside < kStraight * largestPart(way);
}

// How far a line has come on one axis after a part of its way on the other, to the nearest whole number.
class Slope {
public:
    Slope(int64_t rise, int64_t way) : slope_(static_cast<double>(rise) / static_cast<double>(way)) {
        isShort_ = std::abs(rise) < kShort;
        if (isShort_) pace_ = static_cast<int64_t>(slope_ * double(int64_t{1} << 32));
    }
    int64_t at(int64_t part) const {
        return isShort_ ? (part * pace_ + (int64_t{1} << 31)) >> 32 : rounded(static_cast<double>(part) * slope_);
    }

private:
    static constexpr int64_t kShort = 1 << 30;

    double slope_;
    bool isShort_;
    int64_t pace_ = 0;  // with 32 binary places
};

typedef int32_t Areas __attribute__((vector_size(32)));
typedef uint8_t Covers __attribute__((vector_size(32)));

// Areas become covers. For eight pixels or one.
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

// Adds up eight steps, which are 0 afterwards. `before`: the area of the pixel before them; afterwards of the last one.
[[gnu::always_inline]] inline void addUp(Areas& areas, uint32_t* steps, Areas& before) {
    const Areas none = {};
    std::memcpy(&areas, steps, sizeof areas);
    std::memcpy(steps, &none, sizeof none);
    areas += ShuffleVector(none, areas, (Areas{0, 8, 9, 10, 11, 12, 13, 14}));
    areas += ShuffleVector(none, areas, (Areas{0, 0, 8, 9, 10, 11, 12, 13}));
    areas += ShuffleVector(none, areas, (Areas{0, 0, 0, 0, 8, 9, 10, 11}));
    areas += before;
    before = ShuffleVector(areas, (Areas{7, 7, 7, 7, 7, 7, 7, 7}));
}

// `area`: of the pixel before the first; returned is that of the last one.
L_VECTORIZED int32_t sumSteps(uint8_t* covers, uint32_t* steps, int count, int32_t area, bool winding) {
    Areas areas, before = Areas{} + area;
    for (int i = 0; i < count; i += kBlock) {
        addUp(areas, steps + i, before);
        toCovers(areas, winding);
        const Covers bytes = ShuffleVector(reinterpret_cast<Covers>(areas), (Covers{0, 4, 8, 12, 16, 20, 24, 28}));
        std::memcpy(covers + i, &bytes, kBlock);
    }
    return before[0];
}

// The same for colours that are put over what is there at once, times `part` of 255.
L_VECTORIZED int32_t blendSteps(uint32_t* to, const uint32_t* from, uint32_t* steps, int count, int32_t area,
                                bool winding, uint32_t part) {
    Areas areas, before = Areas{} + area;
    const Pixels all = Pixels{} + (part | part << 16);
    Pixels below, colours;
    const auto blend = [&](int i) __attribute__((always_inline)) {
        addUp(areas, steps + i, before);
        toCovers(areas, winding);
        Pixels parts = reinterpret_cast<Pixels>(areas | areas << 16);
        if (part != 255) multiply(parts, all);
        multiply(colours, parts);
        over(below, colours);
    };
    int i = 0;
    for (; i + kBlock <= count; i += kBlock) {
        std::memcpy(&below, to + i, sizeof below);
        std::memcpy(&colours, from + i, sizeof colours);
        blend(i);
        std::memcpy(to + i, &below, sizeof below);
    }
    if (i < count) {
        load(below, to + i, count - i);
        load(colours, from + i, count - i);
        blend(i);
        store(to + i, below, count - i);
    }
    return before[0];
}

}  // namespace

Coverage& Coverage::ofThisThread() {
    static thread_local Coverage instance;
    return instance;
}

// Adds the lines of a figure to the steps of a strip. All places count from the strip's top left.
class Coverage::Lines {
public:
    explicit Lines(Coverage& of)
        : steps_(of.steps_.data()),
          touched_(of.touched_.data()),
          width_(of.width_),
          words_(of.words_),
          origin_{of.strip_.left * kUnit, of.strip_.top * kUnit},
          end_{of.strip_.Width() * kUnit, of.strip_.Height() * kUnit} {}

    void add(std::span<const Corner> corners) const {
        Corner from = relative(corners.front());
        for (const Corner& corner : corners.subspan(1)) {
            const Corner to = relative(corner);
            const bool rises = from.y > to.y;
            if (from.y != to.y) addLine(rises ? to : from, rises ? from : to, rises ? -1 : 1);
            from = to;
        }
    }

    // Pixels whose centre lies inside count whole.
    void addHard(std::span<const Corner> corners) const {
        for (size_t i = 1; i < corners.size(); ++i) {
            Corner from = relative(corners[i - 1]), to = relative(corners[i]);
            const int sign = from.y < to.y ? 1 : -1;
            if (sign < 0) std::swap(from, to);
            if (from.y == to.y) continue;
            const Slope slope(to.x - from.x, to.y - from.y);
            for (int64_t y = std::max<int64_t>(0, (from.y + kUnit / 2 - 1) >> 8);; ++y) {
                const int64_t middle = y * kUnit + kUnit / 2;
                if (middle >= std::min(to.y, end_.y)) break;
                const int64_t x = from.x + slope.at(middle - from.y);
                const int64_t pixel = std::max<int64_t>(0, (x + kUnit / 2 - 1) >> 8);
                if (pixel * kUnit >= end_.x) continue;
                addStep(steps_ + y * width_ + pixel, sign * static_cast<int>(kUnit), 0);
                touch(y, pixel, pixel);
            }
        }
    }

private:
    Corner relative(const Corner& corner) const { return {corner.x - origin_.x, corner.y - origin_.y}; }

    [[gnu::always_inline]] void addLine(const Corner& from, const Corner& to, int sign) const {
        if (to.y <= 0 || from.y >= end_.y) return;
        const bool isInside = (from.x | to.x) >= 0 && from.x < end_.x && to.x < end_.x;
        int64_t y = from.y >> 8;
        if ((to.y - 1) >> 8 == y) {
            addPart(y, from.x, to.x, sign * static_cast<int>(to.y - from.y), isInside);
            return;
        }
        // Every row asks the line itself, so that it's the same line wherever painting starts.
        const Slope slope(to.x - from.x, to.y - from.y);
        int64_t x = from.x, top = from.y;
        if (top < 0) {
            x += slope.at(-top);
            y = top = 0;
        }
        for (; top < end_.y; ++y) {
            const int64_t bottom = std::min(to.y, (y + 1) * kUnit);
            const int64_t next = bottom == to.y ? to.x : from.x + slope.at(bottom - from.y);
            addPart(y, x, next, sign * static_cast<int>(bottom - top), isInside);
            if (bottom == to.y) break;
            x = next;
            top = bottom;
        }
    }

    // The part of a line inside one row, of a height that counts negative when the line goes up.
    [[gnu::always_inline]] void addPart(int64_t y, int64_t from, int64_t to, int height, bool isInside) const {
        const int64_t left = std::min(from, to), right = std::max(from, to), pixel = left >> 8,
                      sides = (right >> 8) - pixel;
        uint32_t* const step = steps_ + y * width_ + pixel;
        if (!isInside || sides > 1) {
            addWidePart(y, left, right, height);
        } else if (sides == 0) {
            addStep(step, height, height * static_cast<int>((left & 255) + (right & 255)));
            touch(y, pixel, pixel);
        } else {
            const int64_t side = (pixel + 1) * kUnit;
            const int first = static_cast<int>(Slope(height, right - left).at(side - left)), second = height - first;
            addStep(step, first, first * static_cast<int>((left & 255) + kUnit));
            addStep(step + 1, second, second * static_cast<int>(right & 255));
            touch(y, pixel, pixel + 1);
        }
    }

    // An edge lowers the area of its pixel by what lies between it and the left side. The next pixel gets it back.
    static void addStep(uint32_t* step, int height, int beside) {
        step[0] += static_cast<uint32_t>(height * 512 - beside);
        step[1] += static_cast<uint32_t>(beside);
    }

    void addWidePart(int64_t y, int64_t from, int64_t to, int height) const {
        if (from >= end_.x) return;
        uint32_t* const row = steps_ + y * width_;
        if (to <= 0) {
            addStep(row, height, 0);
            touch(y, 0, 0);
            return;
        }
        const Slope slope(height, std::max<int64_t>(to - from, 1));  // the same wherever the walk starts
        const int64_t start = from;
        int reached = 0;
        if (from < 0) {
            from = 0;
            reached = static_cast<int>(slope.at(-start));
            addStep(row, reached, 0);
        }
        const int64_t first = from >> 8, last = (std::min(to, end_.x) - 1) >> 8;
        int inside = static_cast<int>(from & 255);
        for (int64_t pixel = first; pixel < last; ++pixel) {
            const int next = static_cast<int>(slope.at((pixel + 1) * kUnit - start)), part = next - reached;
            addStep(row + pixel, part, part * (inside + 256));
            reached = next;
            inside = 0;
        }
        const bool ends = to <= end_.x;
        const int part = (ends ? height : static_cast<int>(slope.at((last + 1) * kUnit - start))) - reached;
        addStep(row + last, part, part * (inside + (ends ? static_cast<int>(to - last * kUnit) : 256)));
        touch(y, first, last);
    }

    void touch(int64_t y, uint64_t first, uint64_t last) const {
        uint64_t* const row = touched_ + y * words_;
        for (uint64_t block = first / kBlock; block <= (last + 1) / kBlock; ++block) {
            row[block / 64] |= uint64_t{1} << block % 64;
        }
    }

    uint32_t* const steps_;
    uint64_t* const touched_;
    const int64_t width_, words_;
    const Corner origin_, end_;
};

void Coverage::placeOutline(std::span<const Path::Element> outline, const Affine& toPixels, const LRectangle& area) {
    box_ = strip_ = {};
    if (area.IsEmpty() || !isFinite(toPixels)) return;
    if (points_.size() < outline.size()) points_.resize(outline.size());
    double left = area.right, top = area.bottom, right = area.left, bottom = area.top;
    for (size_t i = 0; i < outline.size(); ++i) {
        if (outline[i].kind == 'Z') continue;
        const Point p = points_[i] = toPixels * outline[i].p;
        left = std::min(left, p.x);
        top = std::min(top, p.y);
        right = std::max(right, p.x);
        bottom = std::max(bottom, p.y);
    }
    const auto side = [](double value, int low, int high) { return std::clamp<double>(value, low, high); };
    box_ = {static_cast<int>(std::floor(side(left, area.left, area.right))),
            static_cast<int>(std::floor(side(top, area.top, area.bottom))),
            static_cast<int>(std::ceil(side(right, area.left, area.right))),
            static_cast<int>(std::ceil(side(bottom, area.top, area.bottom)))};
    if (box_.IsEmpty()) return;
    if (rule_.padded) box_.left -= (box_.left - area.left) % kBlock;  // then vectors are full at the right end, too
    farthest_ = rule_.padded ? area.right : box_.right;
    isCut_ = box_.right == farthest_;
    if (box_.right < farthest_) ++box_.right;  // behind an edge on its right side nothing is covered

    strip_ = {box_.left, box_.top, box_.right, box_.top};
    width_ = (box_.Width() / kBlock + 1) * kBlock;  // the last pixel makes a step behind it
    words_ = (width_ / kBlock + 63) / 64;
    if (covers_.size() < static_cast<size_t>(width_)) {
        covers_.resize(static_cast<size_t>(width_));
        runs_.resize(static_cast<size_t>(width_ / kBlock + 1));
    }
    divideOutline(outline);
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
    if (steps_.size() < rows * static_cast<size_t>(width_)) steps_.resize(rows * static_cast<size_t>(width_));
    if (touched_.size() < rows * static_cast<size_t>(words_)) touched_.resize(rows * static_cast<size_t>(words_));
    return true;
}

void Coverage::addEdges(std::span<const Path::Element> outline) {
    for (const Figures& part : parts_) {
        if (part.bottom >= strip_.top && part.top <= strip_.bottom) addEdges(outline, part);
    }
}

void Coverage::addEdges(std::span<const Path::Element> outline, const Figures& part) {
    const Lines lines(*this);
    const auto cornerAt = [](Point p) { return Corner{toLine(p.x), toLine(p.y)}; };
    const auto finish = [&] {
        if (corners_.empty()) return;
        corners_.push_back(corners_.front());
        rule_.smooth ? lines.add(corners_) : lines.addHard(corners_);
        corners_.clear();
    };
    Point start, from;
    for (size_t i = part.first; i < part.end; ++i) {
        const Point p = points_[i];
        switch (outline[i].kind) {
            case 'M':
                finish();
                start = from = p;
                corners_.push_back(cornerAt(p));
                break;
            case 'L':
                corners_.push_back(cornerAt(p));
                from = p;
                break;
            case 'C':
                appendCurve(from, p, points_[i + 1], points_[i + 2]);
                from = points_[i += 2];
                corners_.push_back(cornerAt(from));
                break;
            case 'Z':
                corners_.push_back(corners_.front());
                from = start;
                break;
        }
    }
    finish();
}

// All corners but the first and the last.
void Coverage::appendCurve(Point a, Point b, Point c, Point d) {
    const auto [left, right] = std::minmax({a.x, b.x, c.x, d.x});
    const auto [top, bottom] = std::minmax({a.y, b.y, c.y, d.y});
    if (bottom < strip_.top || top > strip_.bottom || left > strip_.right || right < strip_.left) return;
    if (isStraight(a, b, c, d)) return;
    const Point first = bend(a, b, c), last = bend(b, c, d);
    const double bent = std::max(largestPart(first), largestPart(last));
    const int pieces = static_cast<int>(std::min(kMaxPieces, 1 + std::sqrt(0.75 * bent / kFlatness)));
    const Point cube = {last.x - first.x, last.y - first.y}, square = {3 * first.x, 3 * first.y},
                way = {3 * (b.x - a.x), 3 * (b.y - a.y)};
    const double pace = 1.0 / pieces;
    const size_t before = corners_.size();
    corners_.resize(before + static_cast<size_t>(pieces - 1));
    Corner* const to = corners_.data() + before - 1;
    for (int i = 1; i < pieces; ++i) {
        const double t = i * pace;
        to[i] = {toLine(((cube.x * t + square.x) * t + way.x) * t + a.x),
                 toLine(((cube.y * t + square.y) * t + way.y) * t + a.y)};
    }
}

// Calls part(first, end) for steps that follow each other up to the next gap that is worth a run of its own: of more
// than seven blocks. Their marks are gone then.
template <class Part>
void Coverage::eachPart(int y, Part part) {
    uint64_t* const touched = touched_.data() + (y - strip_.top) * words_;
    for (int word = 0; word < words_; ++word) {
        uint64_t bits = std::exchange(touched[word], 0);
        while (bits) {
            uint64_t closed = bits | bits << 1;
            closed |= closed << 2;
            closed |= closed << 4;
            const int first = std::countr_zero(bits), length = std::countr_one(closed >> first);
            const uint64_t near = bits & ~uint64_t{0} >> (64 - length) << first;
            bits ^= near;
            part((word * 64 + first) * kBlock, (word * 64 + std::bit_width(near)) * kBlock);
        }
    }
}

void Coverage::collectRuns(int y) {
    uint32_t* const steps = steps_.data() + (y - strip_.top) * width_;
    runCount_ = 0;
    int32_t area = 0;
    int done = 0;  // steps
    eachPart(y, [&](int first, int end) {
        appendEven(done, first, area);
        area = sumSteps(covers_.data() + first, steps + first, end - first, area, rule_.winding);
        appendCovers(first, end);
        done = end;
    });
    appendEven(done, width_, area);
    if (runCount_ == 0) return;
    Run& last = runs_[runCount_ - 1];
    last.length = std::min(last.length, farthest_ - last.x);
    if (last.length <= 0) --runCount_;
}

std::pair<int, int> Coverage::touchedPixels(int y) const {
    const uint64_t* const touched = touched_.data() + (y - strip_.top) * words_;
    int first = 0, last = words_ - 1;
    while (first < last && !touched[first]) ++first;
    if (!touched[first]) return {};
    while (!touched[last]) --last;
    const int left = (first * 64 + std::countr_zero(touched[first])) * kBlock,
              right = (last * 64 + std::bit_width(touched[last])) * kBlock;
    return {strip_.left + left, isCut_ ? farthest_ : std::min(strip_.left + right, farthest_)};
}

void Coverage::blendRow(int y, uint32_t* to, const uint32_t* colours, int left, const Paint& paint) {
    uint32_t* const steps = steps_.data() + (y - strip_.top) * width_;
    const int start = left - strip_.left, limit = farthest_ - strip_.left;
    to -= start;
    colours -= start;
    int32_t area = 0;
    int done = start;  // steps
    eachPart(y, [&](int first, int end) {
        if (area != 0) blendEven(to + done, colours + done, first - done, area, paint);
        const int seen = std::min(end, limit);
        if (first < seen) {
            area =
                blendSteps(to + first, colours + first, steps + first, seen - first, area, rule_.winding, paint.part);
        }
        for (int i = std::max(first, (seen + kBlock - 1) & -kBlock); i < end; ++i) steps[i] = 0;
        done = end;
    });
    if (area != 0) blendEven(to + done, colours + done, limit - done, area, paint);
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
