#include "platform/raster/edges.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace platform {

namespace {

constexpr int kUnit = Strip::kUnit;
constexpr double kFarthest = double(int64_t{1} << 41);  // in 1/kUnit of a pixel; coordinates are limited to this
constexpr int kNearest = 1 << 17;  // in pixels; in 1/kUnit of a pixel, nearer points fit into 32 bits

// Rounds to the nearest whole number, exactly for multiples of 1/2^11. std::floor would be a function call on older
// processors.
int64_t rounded(double value) {
    return static_cast<int64_t>(value + (kFarthest + 0.5)) - static_cast<int64_t>(kFarthest);
}

int64_t toLine(double pixels) {  // works for NaN, too
    return rounded(std::min(kFarthest, std::max(-kFarthest, pixels * kUnit)));
}

bool isNear(Point p) { return std::abs(p.x) + std::abs(p.y) < kNearest; }  // false for NaN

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

// Adds an edge that crosses a pixel. The part of the pixel on the left of the edge isn't covered; the step of the next
// pixel makes up for this. `beside` is the area of that part.
void addPixel(const Strip& strip, int64_t at, int height, int beside) {
    strip.add(static_cast<uint32_t>(at), static_cast<uint32_t>(height * 2 * kUnit - beside),
              static_cast<uint32_t>(beside));
}

}  // namespace

// Computes the ends of line `first` and the following ones, if the curve becomes `lines` lines.
L_VECTORIZED void Edges::placeEnds(int32_t* x, int32_t* y, const Curve& curve, int first, int count, int lines) {
    const Curve c = curve;
    const double pace = 1.0 / lines;
    constexpr int kShift = 2 * kNearest * kUnit;  // makes numbers positive, because conversions to int round towards 0
    for (int i = 0; i < count; ++i) {
        const Point p = c.at((first + i) * pace);
        x[i] = static_cast<int32_t>(p.x * kUnit + (kShift + 0.5)) - kShift;
        y[i] = static_cast<int32_t>(p.y * kUnit + (kShift + 0.5)) - kShift;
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
    if (!smooth_ || !ShortLines::isShort(wayTo(from, to)) || !isNear(from))
        return addLine(cornerAt(from), cornerAt(to));
    if (short_.count == ShortLines::kMost) finish();
    const int at = short_.count++;
    short_.fromX[at] = static_cast<int32_t>(toLine(from.x));
    short_.fromY[at] = static_cast<int32_t>(toLine(from.y));
    short_.toX[at] = static_cast<int32_t>(toLine(to.x));
    short_.toY[at] = static_cast<int32_t>(toLine(to.y));
}

void Edges::add(Point a, Point b, Point c, Point d) {
    const LRectangle& area = strip_.area;
    const auto [left, right] = std::minmax({a.x, b.x, c.x, d.x});
    const auto [top, bottom] = std::minmax({a.y, b.y, c.y, d.y});
    if (bottom <= area.top || top >= area.bottom || left >= area.right) return;
    if (right <= area.left) return add(a, d);
    const Curve curve(a, b, c, d);
    const int lines = curve.lines();
    // No line is longer than the fastest part of the curve.
    const double length = 3 * std::max({largestPart(wayTo(a, b)), largestPart(wayTo(b, c)), largestPart(wayTo(c, d))});
    const bool isShort = ShortLines::isShort({length / lines, 0}),
               areNear = isNear(a) && isNear(b) && isNear(c) && isNear(d);
    if (smooth_ && isShort && areNear) return addCurve(curve, lines, a, d);
    Point from = a;
    for (int i = 1; i < lines; ++i) {
        const Point to = curve.at(static_cast<double>(i) / lines);
        addLine(cornerAt(from), cornerAt(to));
        from = to;
    }
    addLine(cornerAt(from), cornerAt(d));
}

void Edges::add(const PreparedPath& path, const Affine& toPixels) {
    for (size_t done = 0; done < path.shortLineCount();) {
        done += path.place(toPixels, done, short_);
        short_.addTo(strip_);
    }
    path.eachLongLine(toPixels, [&](Point from, Point to) { add(from, to); });
}

void Edges::finish() {
    if (short_.count > 0) short_.addTo(strip_);
}

Edges::Corner Edges::cornerAt(Point p) const { return {toLine(p.x) - origin_.x, toLine(p.y) - origin_.y}; }

// Replaces a curve by `lines` lines.
void Edges::addCurve(const Curve& curve, int lines, Point from, Point to) {
    const auto place = [](double pixels) { return static_cast<int32_t>(toLine(pixels)); };
    int32_t x = place(from.x), y = place(from.y);
    for (int done = 0; done < lines;) {
        if (short_.count == ShortLines::kMost) finish();
        const int first = short_.count, count = std::min(lines - done, ShortLines::kMost - first),
                  last = first + count - 1;
        placeEnds(short_.toX + first, short_.toY + first, curve, done + 1, count, lines);
        short_.count += count;
        done += count;
        if (done == lines) {  // the end has to be exactly where the next edge starts
            short_.toX[last] = place(to.x);
            short_.toY[last] = place(to.y);
        }
        short_.fromX[first] = std::exchange(x, short_.toX[last]);
        short_.fromY[first] = std::exchange(y, short_.toY[last]);
        std::copy(short_.toX + first, short_.toX + last, short_.fromX + first + 1);
        std::copy(short_.toY + first, short_.toY + last, short_.fromY + first + 1);
    }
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
    // An upright part between two pixels belongs to the right one.
    const int64_t first = from >> 8, last = std::max(first, (std::min(to, end_.x) - 1) >> 8);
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
