#include "platform/raster/coverage.h"

#include <algorithm>
#include <cmath>

namespace platform {

namespace {

constexpr int64_t kUnit = 256;       // corners lie on a grid of this many lines a pixel
constexpr double kFlatness = 0.01;   // how far a curve's pieces may stray from it, in pixels
constexpr double kMaxPieces = 4000;  // of a curve, however large it is
constexpr double kFarthest = 1e12;   // on the grid; what lies beyond is nonsense

int64_t floored(double value) {  // std::floor is a call on older processors
    const auto whole = static_cast<int64_t>(value);
    return whole - (static_cast<double>(whole) > value);
}

int64_t toGrid(double pixels) {
    const double value = pixels * double(kUnit) + 0.5;
    return value > -kFarthest ? floored(std::min(value, kFarthest)) : -static_cast<int64_t>(kFarthest);
}

int pixelOf(int64_t grid) { return static_cast<int>(grid >> 8); }

bool isFinite(const Affine& m) { return std::isfinite(m.a + m.b + m.c + m.d + m.tx + m.ty); }

double largestPart(Point p) { return std::max(std::abs(p.x), std::abs(p.y)); }

Point bend(Point a, Point b, Point c) { return {a.x - 2 * b.x + c.x, a.y - 2 * b.y + c.y}; }

}  // namespace

void Coverage::measure(std::span<const Path::Element> outline, const Affine& toPixels, const LRectangle& area,
                       Edges edges) {
    area_ = area;
    edges_ = edges;
    cells_.clear();
    top_ = area.bottom;
    bottom_ = area.top;
    if (area.IsEmpty() || !isFinite(toPixels)) return;

    Point start, at;
    for (size_t i = 0; i < outline.size(); ++i) {
        const Point p = toPixels * outline[i].p;
        switch (outline[i].kind) {
            case 'M':
                line(at, start);
                start = at = p;
                break;
            case 'L':
                line(at, p);
                at = p;
                break;
            case 'C': {
                const Point end = toPixels * outline[i + 2].p;
                curve(at, p, toPixels * outline[i + 1].p, end);
                at = end;
                i += 2;
                break;
            }
            case 'Z':
                line(at, start);
                at = start;
                break;
        }
    }
    line(at, start);
}

void Coverage::curve(Point a, Point b, Point c, Point d) {
    const auto [left, right] = std::minmax({a.x, b.x, c.x, d.x});
    const auto [top, bottom] = std::minmax({a.y, b.y, c.y, d.y});
    if (bottom < area_.top || top > area_.bottom || left > area_.right) return;
    if (right < area_.left) {  // out there only the height counts
        line(a, d);
        return;
    }
    const double bent = std::max(largestPart(bend(a, b, c)), largestPart(bend(b, c, d)));
    const int pieces = static_cast<int>(std::min(kMaxPieces, 1 + std::sqrt(0.75 * bent / kFlatness)));
    Point from = a;
    for (int i = 1; i < pieces; ++i) {
        const double t = static_cast<double>(i) / pieces, s = 1 - t;
        const double wa = s * s * s, wb = 3 * s * s * t, wc = 3 * s * t * t, wd = t * t * t;
        const Point to = {wa * a.x + wb * b.x + wc * c.x + wd * d.x, wa * a.y + wb * b.y + wc * c.y + wd * d.y};
        line(from, to);
        from = to;
    }
    line(from, d);
}

void Coverage::line(Point from, Point to) {
    if (std::max(from.y, to.y) < area_.top || std::min(from.y, to.y) > area_.bottom) return;
    int64_t x0 = toGrid(from.x), y0 = toGrid(from.y), x1 = toGrid(to.x), y1 = toGrid(to.y);
    if (y0 == y1) return;
    const int sign = y0 < y1 ? 1 : -1;
    if (sign < 0) {
        std::swap(x0, x1);
        std::swap(y0, y1);
    }
    const int64_t top = area_.top * kUnit, bottom = area_.bottom * kUnit;
    if (y1 <= top || y0 >= bottom || std::min(x0, x1) >= area_.right * kUnit) return;

    // Every row asks the line itself, so that it's the same line wherever painting starts.
    const double slope = static_cast<double>(x1 - x0) / static_cast<double>(y1 - y0);
    const auto xAt = [&](int64_t y) { return y == y1 ? x1 : x0 + floored(static_cast<double>(y - y0) * slope + 0.5); };
    const int last = pixelOf(std::min(y1, bottom) - 1);
    int64_t x = xAt(std::max(y0, top));
    for (int y = pixelOf(std::max(y0, top)); y <= last; ++y) {
        const int64_t rowTop = y * kUnit;
        if (edges_ == Hard) {
            const int64_t middle = rowTop + kUnit / 2;
            if (middle < y0 || middle >= y1) continue;
            const int64_t pixel = (xAt(middle) + kUnit / 2 - 1) >> 8;
            if (pixel < area_.right) add(static_cast<int>(std::max<int64_t>(pixel, area_.left)), y, sign * 256, 0);
            continue;
        }
        const int64_t enters = std::max(y0, rowTop), leaves = std::min(y1, rowTop + kUnit), next = xAt(leaves);
        rowPart(y, x, static_cast<int>(enters - rowTop), next, static_cast<int>(leaves - rowTop), sign);
        x = next;
    }
}

// The part of a line inside one row; y0 < y1 count from the row's top.
void Coverage::rowPart(int y, int64_t x0, int y0, int64_t x1, int y1, int sign) {
    const int64_t left = area_.left * kUnit, right = area_.right * kUnit;
    if (x0 > x1) {  // walk from left to right
        std::swap(x0, x1);
        std::swap(y0, y1);
    }
    if (x0 >= right) return;
    if (x1 <= left) {
        add(area_.left, y, sign * std::abs(y1 - y0), 0);
        return;
    }
    int pixel = pixelOf(x0);
    if (pixelOf(x1) == pixel && x0 >= left) {
        const int height = sign * std::abs(y1 - y0);
        add(pixel, y, height, height * (x0 + x1 - 2 * pixel * kUnit));
        return;
    }

    const double slope = static_cast<double>(y1 - y0) / static_cast<double>(x1 - x0);
    const auto yAt = [&](int64_t x) {
        return x >= x1 ? y1 : y0 + static_cast<int>(floored(static_cast<double>(x - x0) * slope + 0.5));
    };
    int64_t x = x0;
    int lineY = y0;
    if (x0 < left) {
        x = left;
        lineY = yAt(x);
        add(area_.left, y, sign * std::abs(lineY - y0), 0);
        pixel = area_.left;
    }
    for (; pixel < area_.right; ++pixel) {
        const int64_t side = pixel * kUnit, next = std::min(side + kUnit, x1);
        const int nextY = yAt(next), height = sign * std::abs(nextY - lineY);
        if (height) add(pixel, y, height, height * (x + next - 2 * side));
        if (next >= x1) break;
        x = next;
        lineY = nextY;
    }
}

void Coverage::add(int x, int y, int height, int64_t left) {
    if (!cells_.empty() && cells_.back().x == x && cells_.back().y == y) {
        cells_.back().height += height;
        cells_.back().left += left;
    } else {
        cells_.push_back({x, y, height, left});
        top_ = std::min(top_, y);
        bottom_ = std::max(bottom_, y + 1);
    }
}

void Coverage::sortByRow() {
    const size_t rows = static_cast<size_t>(std::max(0, bottom_ - top_));
    rowEnds_.assign(rows + 1, 0);
    for (const Cell& cell : cells_) ++rowEnds_[static_cast<size_t>(cell.y - top_) + 1];
    for (size_t row = 0; row < rows; ++row) rowEnds_[row + 1] += rowEnds_[row];
    sorted_.resize(cells_.size());
    for (const Cell& cell : cells_) sorted_[rowEnds_[static_cast<size_t>(cell.y - top_)]++] = cell;
    // Each entry has moved on from its row's first cell to the one behind its last.
}

bool Coverage::collectSpans(int y, bool winding) {
    spans_.clear();
    const size_t row = static_cast<size_t>(y - top_);
    const auto begin = sorted_.begin() + static_cast<ptrdiff_t>(row ? rowEnds_[row - 1] : 0);
    const auto end = sorted_.begin() + static_cast<ptrdiff_t>(rowEnds_[row]);
    if (begin == end) return false;
    std::sort(begin, end, [](const Cell& a, const Cell& b) { return a.x < b.x; });

    const auto append = [&](int x, int length, int64_t area) {
        int64_t cover = std::abs(area) >> 9;
        if (!winding) {
            cover &= 511;
            if (cover > 256) cover = 512 - cover;
        }
        if (cover && length > 0) spans_.push_back({x, length, static_cast<uint8_t>(std::min<int64_t>(cover, 255))});
    };
    int64_t height = 0;
    int x = area_.left;
    for (auto cell = begin; cell != end;) {
        append(x, cell->x - x, height * 512);
        x = cell->x;
        int64_t left = 0;
        for (; cell != end && cell->x == x; ++cell) {
            height += cell->height;
            left += cell->left;
        }
        append(x, 1, height * 512 - left);
        ++x;
    }
    append(x, area_.right - x, height * 512);
    return !spans_.empty();
}

}  // namespace platform
