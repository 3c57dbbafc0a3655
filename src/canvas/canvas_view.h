// The active composition as it lies on the canvas: what tools and gestures need to know of it, with or without a
// window.
#pragma once

#include "canvas/canvas_layout.h"
#include "editor/session.h"

struct MVCanvasView {
    MVEditorSession& session;
    platform::Size size;  // of the canvas, in points
    double scale = 1;     // pixels a point

    // Between points of the canvas and composition units.
    MVMatrix GetMatrix() const;
    MVPoint ViewToComposition(platform::Point point) const;
    platform::Point CompositionToView(MVPoint point) const;  // on a whole point, as marks lie

    // The object under the point: a selected one, else the one in front. Locked ones can't be hit.
    MVObject* HitTestObject(platform::Point at) const;

    // What lies under the point stays there. A notch of the wheel is 8 steps. False without a composition.
    bool ZoomAt(platform::Point at, double steps);
};
