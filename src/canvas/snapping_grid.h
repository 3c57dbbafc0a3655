// The grid over the composition: square cells that begin at the top left corner. If the cells would be too small to
// see, only every second, fourth or eighth line is used, and so on.
#pragma once

#include <span>
#include <vector>

#include "model/values/values.h"

class MVSnappingGrid {
public:
    // `cellSize` is the setting, from 1 to 100. `unit` is the number of canvas points per composition unit.
    MVSnappingGrid(double aspect, int cellSize, double unit);

    // The positions of the lines, in composition units.
    const std::vector<double>& GetColumns() const { return columns_; }
    const std::vector<double>& GetRows() const { return rows_; }

    // Returns the cell around each point that is inside the composition.
    std::vector<MVQuad> CollectCellQuads(std::span<const MVPoint> points) const;

private:
    double aspect_, cell_;
    std::vector<double> columns_, rows_;
};
