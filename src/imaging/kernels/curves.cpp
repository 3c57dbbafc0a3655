/*
 * Turns curve points into tables of 256 values and applies them to an image. `MakeTable` cleans up
 * the points, adds a helper point at both ends and lets `RasterizeSegment` draw the pieces between
 * neighbours into the table; outside of the points the curve is flat. `ApplyColorCurves` merges
 * the master curve into the table of each channel, so one pass over the image is enough.
 */
#include "imaging/kernels/curves.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

struct Point {
    double x, y;
};

// The point at `t` on the line through `a` at `ta` and `b` at `tb`.
Point Between(const Point& a, double ta, const Point& b, double tb, double t) {
    const double part = (t - ta) / (tb - ta);
    return {a.x + (b.x - a.x) * part, a.y + (b.y - a.y) * part};
}

// Draws the piece from p[1] to p[2] of a centripetal Catmull-Rom curve through four different points.
void RasterizeSegment(const Point* p, LColorTable& table) {
    double t[4] = {};
    // Square roots of the distances make the curve centripetal. Equal neighbours would get the
    // same `t`, and `Between` would divide by 0.
    for (int i = 1; i < 4; ++i) t[i] = t[i - 1] + std::sqrt(std::hypot(p[i].x - p[i - 1].x, p[i].y - p[i - 1].y));

    const auto steps = static_cast<int>(p[2].x - p[1].x);
    int last = static_cast<int>(p[1].x);
    for (int i = 0; i <= steps; ++i) {
        const double at = t[1] + (t[2] - t[1]) * i / steps;
        const Point a = Between(p[0], t[0], p[1], t[1], at), b = Between(p[1], t[1], p[2], t[2], at),
                    c = Between(p[2], t[2], p[3], t[3], at);
        // At t[1] this gives exactly p[1], and at t[2] p[2], so adjoining pieces meet.
        const Point curve = Between(Between(a, t[0], b, t[2], at), t[1], Between(b, t[1], c, t[3], at), t[2], at);
        const int x = std::clamp(static_cast<int>(std::lround(curve.x)), 0, 255);
        const int y = std::clamp(static_cast<int>(std::lround(curve.y)), 0, 255);
        // Samples aren't evenly spaced in x. Those that hit a column again are averaged with it,
        // and skipped columns get the mean of both sides: from 10 to 13, this fills 11 and 12.
        const bool again = x == last && i > 0;
        table[x] = static_cast<uint8_t>(again ? (table[x] + y) / 2 : y);
        for (int between = last + 1; between < x; ++between)
            table[between] = static_cast<uint8_t>((table[last] + table[x]) / 2);
        last = x;
    }
}

}  // namespace

LColorTable LColorCurve::MakeTable() const {
    LColorTable table;
    std::iota(table.begin(), table.end(), 0);

    std::vector<Point> line(1);  // begins and ends with a mirrored point, so that each piece has two neighbours
    for (const LCurvePoint& point : points) {
        const Point next = {std::clamp(point.x, 0, 255) + 0.0, std::clamp(point.y, 0, 255) + 0.0};
        if (line.size() == 1 || next.x != line.back().x || next.y != line.back().y) line.push_back(next);
    }
    if (line.size() < 3) return table;
    const auto mirrored = [](const Point& end, const Point& inner) {
        return Point{2 * end.x - inner.x, 2 * end.y - inner.y};
    };
    // The helper points set the direction at the ends and may lie outside of 0 to 255: (0, 0) and
    // (100, 50) give (-100, -50).
    line[0] = mirrored(line[1], line[2]);
    line.push_back(mirrored(line.back(), line[line.size() - 2]));

    // Pieces without width are skipped, as their number of steps would be 0. The curve jumps
    // there: the next piece or the last fill overwrites the shared column.
    for (size_t i = 1; i + 2 < line.size(); ++i)
        if (line[i + 1].x > line[i].x) RasterizeSegment(&line[i - 1], table);
    const Point &first = line[1], &last = line[line.size() - 2];
    std::fill(table.begin(), table.begin() + static_cast<int>(first.x), static_cast<uint8_t>(first.y));
    std::fill(table.begin() + static_cast<int>(last.x), table.end(), static_cast<uint8_t>(last.y));
    return table;
}

LResult ApplyColorCurves(LTaskContext& task, LImageBuffer& image, const LColorCurve& master, const LColorCurve& red,
                         const LColorCurve& green, const LColorCurve& blue) {
    const LColorTable last = master.MakeTable();
    const auto both = [&](const LColorCurve& curve) {
        LColorTable table = curve.MakeTable();
        // If red maps 100 to 120 and `master` maps 120 to 90, the merged table maps 100 to 90.
        for (uint8_t& value : table) value = last[value];
        return table;
    };
    return FilterApplyLut(task, image, both(red), both(green), both(blue));
}
