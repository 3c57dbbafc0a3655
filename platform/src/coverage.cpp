/*
 * Turns a path into runs of pixels with their coverage, row by row. measure() walks the outline
 * and leaves cells, which hold the height an edge spans in a pixel and the area to the left of
 * that edge. sortByRow() groups the cells by row, and collectSpans() sums one row from left to
 * right into spans_. They have to run in this order, for rows inside the area given to measure().
 * Edges left of the area are kept as height at its left border, while those to the right are
 * dropped, as a sum from the left does not need them.
 */
#include "platform/src/coverage.h"

#include <algorithm>
#include <cmath>

#include "platform/src/path_impl.h"

namespace platform {

namespace {

constexpr double kUnit = 256;        // corners lie on a grid of this many lines a pixel
constexpr double kFlatness = 0.03;   // how far a curve's pieces may stray from it, in pixels
constexpr double kMaxPieces = 4000;  // of a curve, however large it is

double toGrid(double pixels) { return std::floor(pixels * kUnit + 0.5); }

int pixelOf(double grid) { return static_cast<int>(std::floor(grid / kUnit)); }

// One NaN or infinity among the six makes the sum NaN or infinite too, so a single test is enough.
bool isFinite(const Affine& m) { return std::isfinite(m.a + m.b + m.c + m.d + m.tx + m.ty); }

double largestPart(Point p) { return std::max(std::abs(p.x), std::abs(p.y)); }

Point bend(Point a, Point b, Point c) { return {a.x - 2 * b.x + c.x, a.y - 2 * b.y + c.y}; }

}  // namespace

void Coverage::measure(const Path& path, const Affine& toPixels, const LRectangle& area, Edges edges) {
    area_ = area;
    edges_ = edges;
    cells_.clear();
    if (area.IsEmpty() || !isFinite(toPixels)) return;

    const auto& elements = path.impl().elements;
    Point start, at;
    for (size_t i = 0; i < elements.size(); ++i) {
        const Point p = toPixels * elements[i].p;
        switch (elements[i].kind) {
            case 'M':
                // An open outline is closed before the next begins. Otherwise its heights would
                // not cancel out, and the rest of the row to its right would be filled.
                line(at, start);
                start = at = p;
                break;
            case 'L':
                line(at, p);
                at = p;
                break;
            case 'C': {
                // A curve takes up three elements, two control points and the end, so elements i +
                // 1 and i + 2 must exist.
                const Point end = toPixels * elements[i + 2].p;
                curve(at, p, toPixels * elements[i + 1].p, end);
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
        // Ups and downs between the ends cancel out, so the chord leaves the same height in each
        // row as the curve would.
        line(a, d);
        return;
    }
    // A cubic cut into n pieces strays from its chords by at most 0.75 * bent / n². A bend of 12
    // pixels gives 1 + sqrt(300) = 18.3, so 18 pieces.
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
    double x0 = toGrid(from.x), y0 = toGrid(from.y), x1 = toGrid(to.x), y1 = toGrid(to.y);
    // A level line spans no height and changes no sum. Points that are not finite end here, before
    // they are turned into integers.
    if (y0 == y1 || !std::isfinite(x0 + y0 + x1 + y1)) return;
    const int sign = y0 < y1 ? 1 : -1;
    if (sign < 0) {
        std::swap(x0, x1);
        std::swap(y0, y1);
    }
    if (y1 <= area_.top * kUnit || y0 >= area_.bottom * kUnit || std::min(x0, x1) >= area_.right * kUnit) return;

    const double slope = (x1 - x0) / (y1 - y0);
    // Neighbouring rows ask for x at the same border and get the same rounded value, so the parts
    // of a line join without gaps. The end is returned exactly.
    const auto xAt = [&](double y) { return y == y1 ? x1 : std::floor(x0 + (y - y0) * slope + 0.5); };
    const int first = std::max(area_.top, pixelOf(std::max(y0, area_.top * kUnit)));
    // The lower end is exclusive: a line that ends at 512 has its last part in row 1, not in row
    // 2.
    const int last = pixelOf(std::min(y1, area_.bottom * kUnit) - 1);
    for (int y = first; y <= last; ++y) {
        const double top = y * kUnit;
        if (edges_ == Hard) {
            const double middle = top + kUnit / 2;
            // Counts the upper end but not the lower, so two lines that meet at a row's middle are
            // counted once.
            if (middle < y0 || middle >= y1) continue;
            // The first pixel whose centre is on the line or right of it: x = 128 gives pixel 0, x
            // = 129 gives pixel 1.
            const double x = std::ceil((xAt(middle) - kUnit / 2) / kUnit);
            if (x < area_.right) add(static_cast<int>(std::max<double>(x, area_.left)), y, sign * 256, 0);
            continue;
        }
        const double a = std::max(y0, top), b = std::min(y1, top + kUnit);
        rowPart(y, xAt(a), a - top, xAt(b), b - top, sign);
    }
}

// The part of a line inside one row; y0 < y1 count from the row's top.
void Coverage::rowPart(int y, double x0, double y0, double x1, double y1, int sign) {
    const double leftEnd = area_.left * kUnit, rightEnd = area_.right * kUnit;
    if (x0 <= leftEnd && x1 <= leftEnd) {
        add(area_.left, y, sign * static_cast<int>(y1 - y0), 0);
        return;
    }
    if (x0 >= rightEnd && x1 >= rightEnd) return;

    const bool rightwards = x0 <= x1;
    if (!rightwards) {  // walk from left to right; heights stay positive
        std::swap(x0, x1);
        std::swap(y0, y1);
    }
    const int firstPixel = std::max(area_.left, pixelOf(std::max(x0, leftEnd)));
    const double slope = x0 == x1 ? 0 : (y1 - y0) / (x1 - x0);
    const auto yAt = [&](double x) { return x >= x1 ? y1 : std::floor(y0 + (x - x0) * slope + 0.5); };

    double x = x0, lineY = y0;
    if (x0 < leftEnd) {
        x = leftEnd;
        lineY = yAt(x);
        // The stretch outside the area turns into height at the border with nothing to its left,
        // so it covers the first pixel fully.
        add(area_.left, y, sign * static_cast<int>(std::abs(lineY - y0)), 0);
    }
    for (int pixel = firstPixel; pixel < area_.right; ++pixel) {
        const double side = pixel * kUnit, next = std::min(side + kUnit, x1), nextY = yAt(next);
        const int height = sign * static_cast<int>(std::abs(nextY - lineY));
        // The two distances from the pixel's side add up to twice their mean, so left is twice the
        // area. An upright line through the middle of a whole row gives 256 * (128 + 128) = 65536.
        if (height) add(pixel, y, height, height * static_cast<int>(x - side + next - side));
        if (next >= x1) break;
        x = next;
        lineY = nextY;
    }
}

void Coverage::add(int x, int y, int height, int64_t left) {
    // Merges only with the latest cell, which keeps short pieces of a curve from piling up. Cells
    // of one pixel that come later stay apart until collectSpans() adds them.
    if (!cells_.empty() && cells_.back().x == x && cells_.back().y == y) {
        cells_.back().height += height;
        cells_.back().left += left;
    } else {
        cells_.push_back({x, y, height, left});
    }
}

void Coverage::sortByRow() {
    const size_t rows = static_cast<size_t>(std::max(0, area_.Height()));
    rowEnds_.assign(rows + 1, 0);
    // A counting sort, with counts stored one place further on. Rows of 2, 0 and 3 cells give 0,
    // 2, 2, 5 as starts, and after the copying 2, 2, 5, 5, where entry row is that row's end.
    for (const Cell& cell : cells_) ++rowEnds_[static_cast<size_t>(cell.y - area_.top) + 1];
    for (size_t row = 0; row < rows; ++row) rowEnds_[row + 1] += rowEnds_[row];
    sorted_.resize(cells_.size());
    for (const Cell& cell : cells_) sorted_[rowEnds_[static_cast<size_t>(cell.y - area_.top)]++] = cell;
    // Each entry has moved on from its row's first cell to the one behind its last.
}

bool Coverage::collectSpans(int y, bool winding) {
    spans_.clear();
    const size_t row = static_cast<size_t>(y - area_.top);
    const auto begin = sorted_.begin() + static_cast<ptrdiff_t>(row ? rowEnds_[row - 1] : 0);
    const auto end = sorted_.begin() + static_cast<ptrdiff_t>(rowEnds_[row]);
    if (begin == end) return false;
    std::sort(begin, end, [](const Cell& a, const Cell& b) { return a.x < b.x; });

    const auto append = [&](int x, int length, int64_t area) {
        // A full pixel is 256 * 512, twice its area, so nine bits down it is 256. The upright line
        // in the middle leaves 131072 - 65536, which gives 128.
        int64_t cover = std::abs(area) >> 9;
        if (!winding) {
            // Even-odd repeats every two layers: 512 falls to 0, and one and a half layers, 384,
            // fold back to 128.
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
    // Behind the last cell the height stays as it is up to the area's right end, since edges
    // further right left no cells.
    append(x, area_.right - x, height * 512);
    return !spans_.empty();
}

}  // namespace platform
