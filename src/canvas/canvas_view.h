// The view of the active composition, for tools and gestures. It also works without a window.
#pragma once

#include "canvas/canvas_layout.h"
#include "editor/session.h"

struct MVCanvasView {
    MVEditorSession& session;
    platform::Size size;  // of the canvas, in points
    double scale = 1;     // pixels per point

    // Convert between points of the canvas and composition units.
    MVMatrix GetMatrix() const;
    MVPoint ViewToComposition(platform::Point point) const;
    platform::Point CompositionToView(MVPoint point) const;  // rounded to whole points, like all marks on the canvas

    // During playback in real time, frames and handles are hidden, and can't be hit. Other modes keep them.
    bool HasMarks() const;

    // What lies under a point. Locked objects are ignored, and so is what can't be seen.

    // What a drag moves: a selected object, unless a much smaller one lies on it, or else the front one.
    MVObject* HitTestObject(platform::Point at) const;
    // What a click selects: the front object, although a selected one may be behind it.
    MVObject* FindClickedObject(platform::Point at) const;
    // `withInside`: also inside outlines without a fill.
    MVObject* FindFrontObject(platform::Point at, bool withNullObjects = true, bool withInside = false) const;
    MVObject* FindSelectedObject(platform::Point at) const;  // one that is there at the current time

    // Zooms so that the point under the pointer stays in place. A notch of the wheel is 8 steps. False if there is no
    // composition.
    bool ZoomAt(platform::Point at, double steps);
};

// False while an object draws nothing although it is there and visible, for example because its opacity is 0.
bool IsDrawn(const MVObject& object, int64_t compositionTime);
