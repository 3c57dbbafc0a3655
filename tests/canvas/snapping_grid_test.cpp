/*
 * Checks how many lines a snapping grid has and which cells it finds around points. Positions are
 * in heights of the composition, with the origin in its middle.
 */
#include "canvas/snapping_grid.h"

#include <gtest/gtest.h>

TEST(SnappingGrid, Lines) {
    // A size of 50 makes cells of 16/9/60 = 0.0296 heights. 33.75 of them fit into the height,
    // which gives 34 rows with the line on the edge.
    const struct {
        double aspect;
        int cellSize;
        double unit;
        size_t columns, rows;
    } cases[] = {
        {16.0 / 9, 50, 1080, 61, 34},  {4.0 / 3, 50, 1080, 46, 34},    {16.0 / 9, 100, 1080, 31, 17},
        {16.0 / 9, 25, 1080, 121, 68}, {16.0 / 9, 0, 1e6, 3001, 1688}, {16.0 / 9, -5, 1e6, 3001, 1688},
        {16.0 / 9, 50, 169, 31, 17},  // cells of 5 points are too small, so every second line is shown
        {16.0 / 9, 50, 0.1, 1, 1},
    };
    for (const auto& c : cases) {
        const MVSnappingGrid grid(c.aspect, c.cellSize, c.unit);
        EXPECT_EQ(grid.GetColumns().size(), c.columns) << c.cellSize << ' ' << c.unit;
        EXPECT_EQ(grid.GetRows().size(), c.rows) << c.cellSize << ' ' << c.unit;
        EXPECT_EQ(grid.GetColumns()[0], -c.aspect / 2);
        EXPECT_EQ(grid.GetRows()[0], -0.5);
    }
}

TEST(SnappingGrid, CellsAroundPoints) {
    constexpr double cell = 16.0 / 9 / 60;
    const MVSnappingGrid grid(16.0 / 9, 50, 1080);
    // The first point lies in column (0.01 + 0.889) / 0.0296 = 30 and row 17. Column 30 begins at
    // x = 0.
    const MVPoint points[] = {{0.01, 0.01}, {0.9, 0}, {0, -0.51}, {8.0 / 9, 0.5}};
    const std::vector<MVQuad> quads = grid.CollectCellQuads(points);
    ASSERT_EQ(quads.size(), 2u) << "two lie outside";
    EXPECT_NEAR(quads[0].corners[0].x, 0, 1e-9);
    EXPECT_NEAR(quads[0].corners[0].y, 17 * cell - 0.5, 1e-9);
    EXPECT_NEAR(quads[0].corners[2].x, cell, 1e-9);
    EXPECT_NEAR(quads[0].corners[2].y, 18 * cell - 0.5, 1e-9);
    EXPECT_NEAR(quads[1].corners[2].x, 8.0 / 9, 1e-9) << "on the corner of the composition";
    EXPECT_EQ(quads[1].corners[2].y, 0.5) << "the last cell is cut off";
}
