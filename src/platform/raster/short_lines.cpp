#include "platform/raster/short_lines.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "corelib/base/vectorized.h"
#include "platform/raster/curve.h"

namespace platform {

namespace {

constexpr double kLongest = 1 - 1.0 / 64;  // in pixels; leaves room for rounding the ends
constexpr double kRounding = 1e-6;         // the relative error of a path's size when it is rotated
constexpr double kLargestPath = 400;       // in pixels
constexpr double kFarthest = 1 << 17;      // in pixels from the top left of the target
constexpr int kBlock = 8;                  // so many ends are computed at once

double lengthOf(Point p) { return std::hypot(p.x, p.y); }

int linesFor(double length) { return static_cast<int>(length / kLongest) + 1; }

// Returns the largest number of pixels that a unit takes in any direction.
double scaleOf(const Affine& m) {
    const double squares = m.a * m.a + m.b * m.b + m.c * m.c + m.d * m.d, area = m.determinant();
    return std::sqrt((squares + std::sqrt(std::max(0.0, squares * squares - 4 * area * area))) / 2);
}

// Computes to = start + a x + b y for whole blocks. Returns the lowest and the highest result.
L_VECTORIZED std::pair<int32_t, int32_t> placeEnds(int32_t* to, const float* x, const float* y, int count, float a,
                                                   float b, int32_t start) {
    int32_t lowest = INT32_MAX, highest = INT32_MIN;
    for (int i = 0; i < (count & -kBlock); ++i) {
        const int32_t end = start + static_cast<int32_t>(a * x[i] + b * y[i]);
        lowest = end < lowest ? end : lowest;
        highest = end > highest ? end : highest;
        to[i] = end;
    }
    return {lowest, highest};
}

}  // namespace

std::shared_ptr<const ShortLines> ShortLines::make(const Path& path, const Affine& toPixels) {
    const double pixelsPerUnit = scaleOf(toPixels);
    const Rect box = path.box();
    if (path.empty() || !(std::max(box.w, box.h) * pixelsPerUnit < kLargestPath)) return nullptr;
    auto lines = std::make_shared<ShortLines>(ShortLines(box, pixelsPerUnit));
    lines->addFigures(path.elements(), toPixels);
    const size_t whole = (lines->x_.size() + kBlock - 1) / kBlock * kBlock;
    for (std::vector<float>* ends : {&lines->x_, &lines->y_}) {
        ends->reserve(whole);
        ends->resize(whole, ends->back());
        ends->shrink_to_fit();
    }
    return lines;
}

void ShortLines::addFigures(std::span<const Path::Element> outline, const Affine& toPixels) {
    Point start, from;
    const auto endFigure = [&] {
        if (x_.empty()) return;
        if (from != start) addLine(from, start);
        figures_.push_back(static_cast<int>(x_.size()) - 1);
    };
    for (size_t i = 0; i < outline.size(); ++i) {
        const Point p = outline[i].p;
        switch (outline[i].kind) {
            case 'M':
                endFigure();
                addEnd(start = from = p);
                break;
            case 'L': addLine(std::exchange(from, p), p); break;
            case 'C':
                addCurve(from, p, outline[i + 1].p, outline[i + 2].p, toPixels);
                from = outline[i += 2].p;
                break;
            case 'Z': addLine(std::exchange(from, start), start); break;
        }
    }
    endFigure();
}

void ShortLines::addEnd(Point p) {
    x_.push_back(static_cast<float>((p.x - middle_.x) * pixelsPerUnit_));
    y_.push_back(static_cast<float>((p.y - middle_.y) * pixelsPerUnit_));
}

void ShortLines::addLine(Point from, Point to) {
    const Point way = wayTo(from, to);
    const int count = linesFor(lengthOf(way) * pixelsPerUnit_);
    for (int i = 1; i < count; ++i) addEnd({from.x + way.x * i / count, from.y + way.y * i / count});
    addEnd(to);
}

void ShortLines::addCurve(Point a, Point b, Point c, Point d, const Affine& toPixels) {
    const Curve curve(a, b, c, d);
    const int lines = Curve(toPixels * a, toPixels * b, toPixels * c, toPixels * d).lines();
    Point from = a;
    for (int i = 1; i <= lines; ++i) {
        const Point to = i < lines ? curve.at(static_cast<double>(i) / lines) : d;
        addLine(std::exchange(from, to), to);
    }
}

bool ShortLines::fit(const Affine& m) const {
    const Point middle = m * middle_;
    const double part = scaleOf(m) / pixelsPerUnit_;
    return part < 1 + kRounding && part > 0.5 && std::abs(middle.x) + std::abs(middle.y) < kFarthest;
}

void ShortLines::place(const Affine& m, Placed& placed) const {
    const auto count = static_cast<int>(x_.size());
    if (placed.x.size() < x_.size()) {
        placed.x.resize(x_.size());
        placed.y.resize(x_.size());
    }
    constexpr int kParts = 1 << kPixelBits;
    const double unit = kParts / pixelsPerUnit_;
    const Point middle = m * middle_;
    const auto startOf = [](double place) { return static_cast<int32_t>(std::floor(place * kParts)); };
    const auto [left, right] = placeEnds(placed.x.data(), x_.data(), y_.data(), count, static_cast<float>(m.a * unit),
                                         static_cast<float>(m.c * unit), startOf(middle.x));
    const auto [top, bottom] = placeEnds(placed.y.data(), x_.data(), y_.data(), count, static_cast<float>(m.b * unit),
                                         static_cast<float>(m.d * unit), startOf(middle.y));
    const auto before = [](int32_t end) { return end >> kPixelBits; };
    const auto after = [](int32_t end) { return -(-end >> kPixelBits); };
    placed.figures = figures_;
    placed.box = {before(left), before(top), after(right), after(bottom)};
}

}  // namespace platform
