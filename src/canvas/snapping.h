// Brings what is being moved into line with its neighbours.
#pragma once

#include <span>
#include <vector>

#include "canvas/canvas_view.h"

// What to move the points by, so that one of them lies on a corner of a quad, or else one or two of them on edges.
// Nothing when none is as near as the tolerance.
MVPoint SnapToQuads(std::span<const MVPoint> points, std::span<const MVQuad> quads, double tolerance);

// During a drag: the quads are those of the press.
class MVCanvasSnapping {
public:
    // To the objects that are seen, but for the selected ones and what moves with them, and to the composition.
    explicit MVCanvasSnapping(const MVCanvasView& view);

    MVPoint Snap(std::span<const MVPoint> points, bool toObjects) const;  // to the grid, too, when that is switched on

private:
    const MVCanvasView& view_;
    std::vector<MVQuad> quads_;
};

// While the grid isn't switched on, both leave everything where it is.
MVPoint GetGridOffset(const MVCanvasView& view, std::span<const MVPoint> points);
MVPoint SnapToGrid(const MVCanvasView& view, platform::Point at);  // the place in the composition
