// The handles of selected objects: the corners and edges of the frame, the anchor point, and the handle above the frame
// for rotating.
#pragma once

#include "canvas/canvas_view.h"
#include "platform/events.h"

struct MVHandle {
    // 0 to 3 are the corners of the frame, in the order of its quad. 4 to 7 are the edges that begin at these corners.
    enum Grip : int { None = -1, FirstEdge = 4, Anchor = 8, Turn = 9 };

    MVObject* object = nullptr;
    int grip = None;

    explicit operator bool() const { return object; }
    bool IsFrame() const { return grip >= 0 && grip < Anchor; }
    bool operator==(const MVHandle&) const = default;
};

constexpr int OppositeGrip(int grip) { return grip < MVHandle::FirstEdge ? (grip + 2) % 4 : (grip + 2) % 4 + 4; }

MVPoint GetFramePoint(const MVQuad& frame, int grip);  // of a corner or an edge

platform::Point PlaceHandle(const MVCanvasView& view, const MVHandle& handle);
// `frame` is the object's current frame, passed in since computing it is slow.
platform::Point PlaceHandle(const MVCanvasView& view, const MVHandle& handle, const MVQuad& frame);
MVQuad GetFrame(const MVCanvasView& view, const MVObject& object);

// Returns the nearest handle under the pointer. With `anchors`, finds only anchor points; without it, everything else.
MVHandle HitTestHandle(const MVCanvasView& view, platform::Point at, bool anchors);

// The object whose path, masks or text is being edited; may be null.
MVObject* FindOpenObject(const MVSourceComposition& composition);
// Returns the selected objects. They show no frame while a part of them is edited or the pencil is used, and sounds
// never do.
std::vector<MVObject*> ListObjectsWithFrame(const MVCanvasView& view);
// Leaves out objects that aren't there at the current time, such as the photo of the slide before: their handles would
// seem to belong to what is seen.
std::vector<MVObject*> ListPresentObjectsWithFrame(const MVCanvasView& view);
// Also leaves out locked objects, and those that move with a selected parent: the handles of its many children would
// leave no room to drag it.
std::vector<MVObject*> ListObjectsWithHandles(const MVCanvasView& view);

platform::Cursor GetHandleCursor(const MVCanvasView& view, const MVHandle& handle);
