// The grid over the composition: square cells from its left top corner on. Where they would be too small to see, only
// every second line counts, every fourth, and so on.
#pragma once

#include <span>
#include <vector>

#include "model/values/values.h"

class MVSnappingGrid {
public:
    // The cell size is that of the settings, 1 to 100. `unit`: how many points of the canvas make a composition unit.
    MVSnappingGrid(double aspect, int cellSize, double unit);

    // Where the lines run that show, in composition units.
    const std::vector<double>& GetColumns() const { return columns_; }
    const std::vector<double>& GetRows() const { return rows_; }

    // The cells around points, one for each that lies in the composition.
    std::vector<MVQuad> CollectCellQuads(std::span<const MVPoint> points) const;

private:
    double aspect_, cell_;
    std::vector<double> columns_, rows_;
};
