/*
 * Divides the composition into square cells, counted from its corner at (-aspect / 2, -0.5), and
 * finds the cells that contain given points. The constructor settles the cell size for the current
 * zoom, on which both the lines and the lookup are based.
 */
#include "canvas/snapping_grid.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kFullWidth = 16.0 / 9;  // a composition of this width has 60 cells of size 50
constexpr double kLeastDistance = 8;     // the smallest distance between lines, in points
constexpr double kRounding = 1e-9;       // tolerance for a last line at the edge of the composition

std::vector<double> LinesFrom(double start, double length, double distance) {
    // A length of 1 and a distance of 0.3 give four lines, at 0, 0.3, 0.6 and 0.9 from the start.
    std::vector<double> lines(static_cast<size_t>(length / distance + kRounding) + 1);
    for (size_t i = 0; i < lines.size(); ++i) lines[i] = start + static_cast<double>(i) * distance;
    return lines;
}

}  // namespace

// Doubles the cells until their lines are far enough apart. Size 50 is about 0.0296 units; at 200
// points per unit that is 5.9 points, so it is doubled once to 11.9. The limit by the longer side
// ends the loop even at a tiny scale.
MVSnappingGrid::MVSnappingGrid(double aspect, int cellSize, double unit)
    : aspect_(aspect), cell_(kFullWidth / 60 * std::clamp(cellSize, 1, 100) / 50) {
    while (cell_ * unit < kLeastDistance && cell_ < std::max(aspect, 1.0)) cell_ *= 2;
    columns_ = LinesFrom(-aspect / 2, aspect, cell_);
    rows_ = LinesFrom(-0.5, 1, cell_);
}

std::vector<MVQuad> MVSnappingGrid::CollectCellQuads(std::span<const MVPoint> points) const {
    std::vector<MVQuad> quads;
    for (const MVPoint& point : points) {
        const double x = point.x + aspect_ / 2, y = point.y + 0.5;
        if (x < 0 || y < 0 || x > aspect_ || y > 1) continue;
        const double left = std::floor(x / cell_) * cell_, top = std::floor(y / cell_) * cell_;
        // The last cell is cut off at the edge: with an aspect of 1.5 and cells of 0.4, x = 1.3
        // gives a cell from 1.2 to 1.5.
        quads.emplace_back(MVRectangle{left - aspect_ / 2, top - 0.5, std::min(left + cell_, aspect_) - aspect_ / 2,
                                       std::min(top + cell_, 1.0) - 0.5});
    }
    return quads;
}
