// What a selected object is gripped by: the corners and edges of its frame, its anchor point, and a handle above it to
// turn it.
#pragma once

#include "canvas/canvas_view.h"
#include "platform/events.h"

struct MVHandle {
    // 0 to 3 are the corners of the frame, in the order of its quad; 4 to 7 the edges from these on.
    enum Grip : int { None = -1, FirstEdge = 4, Anchor = 8, Turn = 9 };

    MVObject* object = nullptr;
    int grip = None;

    explicit operator bool() const { return object; }
    bool IsFrame() const { return grip >= 0 && grip < Anchor; }
    bool operator==(const MVHandle&) const = default;
};

constexpr int OppositeGrip(int grip) { return grip < MVHandle::FirstEdge ? (grip + 2) % 4 : (grip + 2) % 4 + 4; }

MVPoint GetFramePoint(const MVQuad& frame, int grip);  // that of a corner or edge

platform::Point PlaceHandle(const MVCanvasView& view, const MVHandle& handle);
// With the frame that the object has now, which isn't quick to find.
platform::Point PlaceHandle(const MVCanvasView& view, const MVHandle& handle, const MVQuad& frame);
MVQuad GetFrame(const MVCanvasView& view, const MVObject& object);

// The one under the pointer. The anchor point can only be gripped when `anchors` is set, and nothing else then.
MVHandle HitTestHandle(const MVCanvasView& view, platform::Point at, bool anchors);

// An object that is edited in part, and one that only sounds, show no handles.
std::vector<MVObject*> ListObjectsWithHandles(const MVCanvasView& view);

platform::Cursor GetHandleCursor(const MVCanvasView& view, const MVHandle& handle);
