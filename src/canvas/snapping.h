// Aligns dragged points with other objects and with the grid.
#pragma once

#include <span>
#include <vector>

#include "canvas/canvas_view.h"

// Returns the offset that moves one of the points onto a corner of a quad, or else one or two of them onto edges. Zero
// if everything is further away than `tolerance`.
MVPoint SnapToQuads(std::span<const MVPoint> points, std::span<const MVQuad> quads, double tolerance);

// Snapping during a drag. The other objects are remembered from the start of the drag.
class MVCanvasSnapping {
public:
    // Snaps to the composition and to visible objects, except for the selected ones and those that move with them.
    explicit MVCanvasSnapping(const MVCanvasView& view);

    MVPoint Snap(std::span<const MVPoint> points, bool toObjects) const;  // also snaps to the grid if it is switched on

private:
    const MVCanvasView& view_;
    std::vector<MVQuad> quads_;
};

// These change nothing if the grid is switched off.
MVPoint GetGridOffset(const MVCanvasView& view, std::span<const MVPoint> points);
MVPoint SnapToGrid(const MVCanvasView& view, platform::Point at);  // returns a point in composition units
