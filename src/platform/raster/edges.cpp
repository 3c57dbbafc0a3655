#include "platform/raster/edges.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace platform {

namespace {

constexpr int kUnitBits = 8, kUnit = 1 << kUnitBits;  // corners are rounded to 1/kUnit of a pixel
constexpr double kStraight = 0.001;  // a curve is a line if its controls lie within so many pixels of it
constexpr double kFarthest = double(int64_t{1} << 41);  // in 1/kUnit of a pixel; coordinates are limited to this

// The ends of pieces are rounded to 1/kFine of a pixel, so that they stay on the line between two corners.
constexpr int kFineBits = ShortLines::kPixelBits, kFine = 1 << kFineBits;
constexpr int kNearest = 1 << 17;  // in pixels; in 1/kFine of a pixel, nearer points fit into 32 bits
constexpr int kWidest = (1 << (31 - kFineBits)) - 1;  // in pixels; near points are never so far inside a strip

// Rounds to the nearest whole number. std::floor would be a function call on older processors.
int64_t rounded(double value) {
    return static_cast<int64_t>(value + (kFarthest + 0.5)) - static_cast<int64_t>(kFarthest);
}

int64_t toLine(double pixels) {  // works for NaN, too
    return rounded(std::min(kFarthest, std::max(-kFarthest, pixels * kUnit)));
}

bool isNear(Point p) { return std::abs(p.x) + std::abs(p.y) < kNearest; }  // false for NaN

// True if the controls b and c lie on the line from a to d. Many shapes have curves as straight sides.
bool isStraight(Point a, Point b, Point c, Point d) {
    const Point way = wayTo(a, d);
    const double beside = std::max(std::abs((b.x - a.x) * way.y - (b.y - a.y) * way.x),
                                   std::abs((c.x - a.x) * way.y - (c.y - a.y) * way.x));
    return beside < kStraight * largestPart(way);
}

// Computes the position of a line on one axis from the position on the other axis, rounded to a whole number.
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
    int64_t pace_ = 0;  // the lower 32 bits are a fraction
};

void addSteps(const Strip& strip, uint64_t at, uint32_t own, uint32_t next) {
    strip.steps[at] += own;
    strip.steps[at + 1] += next;
    strip.touched[at / Strip::kBlock] = strip.touched[(at + 1) / Strip::kBlock] = 1;
}

// Adds an edge that crosses a pixel. The part of the pixel on the left of the edge isn't covered; the step of the next
// pixel makes up for this. `beside` is the area of that part.
void addPixel(const Strip& strip, int64_t at, int height, int beside) {
    addSteps(strip, static_cast<uint64_t>(at), static_cast<uint32_t>(height * 2 * kUnit - beside),
             static_cast<uint32_t>(beside));
}

}  // namespace

// Cuts pieces at the borders of pixels, and computes the steps of each part. Parts above or below the strip get the
// height 0; parts beside the strip are moved to its first or last column.
L_VECTORIZED void Edges::cutPieces(Pieces& pieces, const Strip& strip) {
    const auto within = [](int value, int low, int high) { return value < low ? low : value > high ? high : value; };
    const int left = within(strip.area.left, -2 * kNearest, 2 * kNearest) * kFine,
              top = within(strip.area.top, -2 * kNearest, 2 * kNearest) * kFine,
              right = within(strip.area.Width(), 0, kWidest) * kFine, bottom = strip.area.Height() * kFine,
              lastRow = strip.area.Height() - 1, width = strip.width;
    const auto part = [](float way, float whole) {
        const float result = way / whole;  // 0 / 0 is possible, and becomes 0
        return result > 0 ? result < 1 ? result : 1 : 0;
    };
    const auto nearest = [](float way) { return static_cast<int>(way + (kFine + 0.5f)) - kFine; };
    const auto toUnits = [](int fine) { return (fine + kFine / kUnit / 2) >> (kFineBits - kUnitBits); };
    const int count = (pieces.count - 1 + Strip::kBlock - 1) & -Strip::kBlock;
    for (int i = 0; i < count; ++i) {
        const int x = pieces.x[i] - left, y = pieces.y[i] - top, endX = pieces.x[i + 1] - left,
                  endY = pieces.y[i + 1] - top;
        const auto dx = static_cast<float>(endX - x), dy = static_cast<float>(endY - y);
        const float atSide = part(static_cast<float>(((x > endX ? x : endX) & -kFine) - x), dx),
                    atRow = part(static_cast<float>(((y > endY ? y : endY) & -kFine) - y), dy);
        const float first = atSide < atRow ? atSide : atRow, second = atSide < atRow ? atRow : atSide;
        const int xs[] = {within(x, 0, right), within(x + nearest(dx * first), 0, right),
                          within(x + nearest(dx * second), 0, right), within(endX, 0, right)};
        const int ys[] = {toUnits(within(y, 0, bottom)), toUnits(within(y + nearest(dy * first), 0, bottom)),
                          toUnits(within(y + nearest(dy * second), 0, bottom)), toUnits(within(endY, 0, bottom))};
#pragma GCC unroll 3
        for (int k = 0; k < 3; ++k) {
            const int nearX = xs[k] < xs[k + 1] ? xs[k] : xs[k + 1], nearY = ys[k] < ys[k + 1] ? ys[k] : ys[k + 1];
            const int pixel = nearX >> kFineBits, row = within(nearY >> kUnitBits, 0, lastRow),
                      height = ys[k + 1] - ys[k];
            const int beside = toUnits(height * (xs[k] + xs[k + 1] - pixel * 2 * kFine));
            pieces.parts[k].at[i] = static_cast<uint32_t>(row * width + pixel);
            pieces.parts[k].own[i] = static_cast<uint32_t>(height * 2 * kUnit - beside);
            pieces.parts[k].next[i] = static_cast<uint32_t>(beside);
        }
    }
}

// Computes corner `first` of a curve and the following ones. `pace` is the difference of t between two corners.
L_VECTORIZED void Edges::placeCorners(Corners& corners, const Curve& curve, double pace, int first) {
    const Curve c = curve;
    constexpr int kShift = 2 * kNearest * kUnit;  // makes numbers positive, because conversions to int round towards 0
    const int count = (corners.count + Strip::kBlock - 1) & -Strip::kBlock;
    for (int i = 0; i < count; ++i) {
        const Point p = c.at((first + i) * pace);
        corners.x[i] = (static_cast<int32_t>(p.x * kUnit + (kShift + 0.5)) - kShift) * (kFine / kUnit);
        corners.y[i] = (static_cast<int32_t>(p.y * kUnit + (kShift + 0.5)) - kShift) * (kFine / kUnit);
    }
}

Edges::Edges(const Strip& strip, bool smooth)
    : strip_(strip),
      smooth_(smooth),
      origin_{int64_t{strip.area.left} * kUnit, int64_t{strip.area.top} * kUnit},
      end_{int64_t{strip.area.Width()} * kUnit, int64_t{strip.area.Height()} * kUnit} {}

void Edges::add(Point from, Point to) {
    const LRectangle& area = strip_.area;
    if (from.y == to.y || std::max(from.y, to.y) <= area.top || std::min(from.y, to.y) >= area.bottom) return;
    if (std::min(from.x, to.x) >= area.right) return;
    if (smooth_ && largestPart(wayTo(from, to)) < kLongestCut && isNear(from) && isNear(to)) {
        addShort(Curve(from, to), 1, from, to);
    } else {
        addLine(cornerAt(from), cornerAt(to));
    }
}

void Edges::add(Point a, Point b, Point c, Point d) {
    const LRectangle& area = strip_.area;
    const auto [left, right] = std::minmax({a.x, b.x, c.x, d.x});
    const auto [top, bottom] = std::minmax({a.y, b.y, c.y, d.y});
    if (bottom <= area.top || top >= area.bottom || left >= area.right) return;
    if (right <= area.left || isStraight(a, b, c, d)) return add(a, d);
    const Curve curve(a, b, c, d);
    const int lines = curve.lines();
    const double length = 3 * std::max({largestPart(wayTo(a, b)), largestPart(wayTo(b, c)), largestPart(wayTo(c, d))});
    const bool isShort = length < kLongestCut * lines && isNear(a) && isNear(b) && isNear(c) && isNear(d);
    if (smooth_ && isShort) return addShort(curve, lines, a, d);
    Corner from = cornerAt(a);
    for (int i = 1; i < lines; ++i) {
        const Corner to = cornerAt(curve.at(static_cast<double>(i) / lines));
        addLine(from, to);
        from = to;
    }
    addLine(from, cornerAt(d));
}

void Edges::add(const ShortLines::Placed& lines) {
    int first = 0;
    for (const int last : lines.figures) {
        for (; first < last; first += pieces_.count - 1) {
            pieces_.count = std::min(last - first + 1, Pieces::kMost);
            std::copy_n(lines.x.data() + first, pieces_.count, pieces_.x);
            std::copy_n(lines.y.data() + first, pieces_.count, pieces_.y);
            addPieces();
        }
        first = last + 1;
    }
    pieces_.count = 0;
}

void Edges::finish() {
    if (pieces_.count < 2) return;
    addPieces();
    pieces_.x[0] = pieces_.x[pieces_.count - 1];
    pieces_.y[0] = pieces_.y[pieces_.count - 1];
    pieces_.count = 1;
}

void Edges::addPieces() {
    const int count = pieces_.count - 1;
    for (int i = 0; i < Strip::kBlock; ++i) {  // vectors read a little more than `count`
        pieces_.x[count + i] = pieces_.x[count];
        pieces_.y[count + i] = pieces_.y[count];
    }
    const Strip strip = strip_;  // a copy, so that the compiler knows that it doesn't change
    cutPieces(pieces_, strip);
    for (int i = 0; i < count; ++i) {
        for (const Pieces::Parts& parts : pieces_.parts) addSteps(strip, parts.at[i], parts.own[i], parts.next[i]);
    }
}

Edges::Corner Edges::cornerAt(Point p) const { return {toLine(p.x) - origin_.x, toLine(p.y) - origin_.y}; }

// Replaces a curve by `lines` lines, which become pieces.
void Edges::addShort(const Curve& curve, int lines, Point from, Point to) {
    const auto place = [](double pixels) { return static_cast<int32_t>(toLine(pixels)) * (kFine / kUnit); };
    const int32_t x = place(from.x), y = place(from.y);
    if (pieces_.count == 0 || pieces_.x[pieces_.count - 1] != x || pieces_.y[pieces_.count - 1] != y) {
        finish();
        pieces_.x[0] = x;
        pieces_.y[0] = y;
        pieces_.count = 1;
    }
    for (int done = 0; done < lines; done += corners_.count) {
        corners_.count = std::min(lines - done, Corners::kMost);
        placeCorners(corners_, curve, 1.0 / lines, done + 1);
        if (done + corners_.count == lines) {  // the end has to be exactly where the next curve starts
            corners_.x[corners_.count - 1] = place(to.x);
            corners_.y[corners_.count - 1] = place(to.y);
        }
        appendCorners();
    }
}

void Edges::appendCorners() {
    if (pieces_.count + kMostPieces * corners_.count > Pieces::kMost) finish();
    int end = pieces_.count;
    for (int i = 0; i < corners_.count; ++i) {
        const int32_t x = corners_.x[i], y = corners_.y[i], lastX = pieces_.x[end - 1], lastY = pieces_.y[end - 1];
        const int32_t dx = x - lastX, dy = y - lastY;
        const int count = (std::max(std::abs(dx), std::abs(dy)) - 1) / kFine + 1;
        for (int k = 1; k < count; ++k) {
            pieces_.x[end] = lastX + dx * k / count;
            pieces_.y[end++] = lastY + dy * k / count;
        }
        pieces_.x[end] = x;
        pieces_.y[end++] = y;
    }
    pieces_.count = end;
}

void Edges::addLine(const Corner& from, const Corner& to) {
    if (from.y == to.y) return;
    const bool rises = from.y > to.y;
    const Corner &top = rises ? to : from, &bottom = rises ? from : to;
    smooth_ ? addSmoothLine(top, bottom, rises ? -1 : 1) : addHardLine(top, bottom, rises ? -1 : 1);
}

void Edges::addHardLine(const Corner& from, const Corner& to, int sign) {
    const Slope slope(to.x - from.x, to.y - from.y);
    for (int64_t y = std::max<int64_t>(0, (from.y + kUnit / 2 - 1) >> 8);; ++y) {
        const int64_t middle = y * kUnit + kUnit / 2;
        if (middle >= std::min(to.y, end_.y)) break;
        const int64_t x = from.x + slope.at(middle - from.y);
        const int64_t pixel = std::max<int64_t>(0, (x + kUnit / 2 - 1) >> 8);
        if (pixel * kUnit >= end_.x) continue;
        addPixel(strip_, y * strip_.width + pixel, sign * kUnit, 0);
    }
}

// Adds the part of a line inside one row. `height` is negative if the line goes up.
[[gnu::always_inline]] inline void Edges::addPart(int64_t y, int64_t from, int64_t to, int height, bool isInside) {
    const int64_t left = std::min(from, to), right = std::max(from, to), pixel = left >> 8,
                  sides = (right >> 8) - pixel;
    const int64_t at = y * strip_.width + pixel;
    if (!isInside || sides > 1) {
        addWidePart(y, left, right, height);
    } else if (sides == 0) {
        addPixel(strip_, at, height, height * static_cast<int>((left & 255) + (right & 255)));
    } else {
        const int64_t side = (pixel + 1) * kUnit;
        const int first = static_cast<int>(Slope(height, right - left).at(side - left)), second = height - first;
        addPixel(strip_, at, first, first * static_cast<int>((left & 255) + kUnit));
        addPixel(strip_, at + 1, second, second * static_cast<int>(right & 255));
    }
}

void Edges::addSmoothLine(const Corner& from, const Corner& to, int sign) {
    if (to.y <= 0 || from.y >= end_.y) return;
    const bool isInside = (from.x | to.x) >= 0 && from.x < end_.x && to.x < end_.x;
    int64_t y = from.y >> 8;
    if ((to.y - 1) >> 8 == y) {
        addPart(y, from.x, to.x, sign * static_cast<int>(to.y - from.y), isInside);
        return;
    }
    // Positions are computed from the start of the line in each row, so they don't depend on the first painted row.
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

void Edges::addWidePart(int64_t y, int64_t from, int64_t to, int height) {
    if (from >= end_.x) return;
    const int64_t row = y * strip_.width;
    if (to <= 0) {
        addPixel(strip_, row, height, 0);
        return;
    }
    // The slope of the whole part, even if the strip cuts it.
    const Slope slope(height, std::max<int64_t>(to - from, 1));
    const int64_t start = from;
    int reached = 0;
    if (from < 0) {
        from = 0;
        reached = static_cast<int>(slope.at(-start));
        addPixel(strip_, row, reached, 0);
    }
    const int64_t first = from >> 8, last = (std::min(to, end_.x) - 1) >> 8;
    int inside = static_cast<int>(from & 255);
    for (int64_t pixel = first; pixel < last; ++pixel) {
        const int next = static_cast<int>(slope.at((pixel + 1) * kUnit - start)), part = next - reached;
        addPixel(strip_, row + pixel, part, part * (inside + 256));
        reached = next;
        inside = 0;
    }
    const bool ends = to <= end_.x;
    const int part = (ends ? height : static_cast<int>(slope.at((last + 1) * kUnit - start))) - reached;
    addPixel(strip_, row + last, part, part * (inside + (ends ? static_cast<int>(to - last * kUnit) : 256)));
}

}  // namespace platform
