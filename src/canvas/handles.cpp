/*
 * Works out where the handles of selected objects lie on the canvas, which one is under the
 * pointer and which cursor it gets. Three lists of objects build on each other: the selected ones
 * with a frame, those of them present at the current time, and those whose handles can be dragged.
 * HitTestHandle goes through the last list and compares the pointer with the places from
 * PlaceHandle. Nothing is stored between calls: each place follows from the composition, its
 * current time and the view.
 */
#include "canvas/handles.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "canvas/nearest.h"
#include "editor/commands/object_commands.h"
#include "gui/paint/pictures.h"
#include "gui/units.h"
#include "model/values/plane_geometry.h"

using platform::Cursor;
using platform::Point;

namespace {

// In points of the canvas, from the centre of the handle.
constexpr double kReach = UnitX(1), kAnchorReach = UnitX(1.5);
constexpr double kTurnReach = UnitX(1);
constexpr double kTurnDistance = UnitX(3);  // from the frame to the rotation handle
// Handles move apart as if each side of the frame had at least this length. Those of a small or thin object would cover
// all of it, so that it could neither be seen nor dragged.
constexpr double kLeastFrame = 4 * kReach;

// Above the object in its own orientation, at half its height from the anchor point plus kTurnDistance.
MVPoint PlaceTurnHandle(const MVCanvasView& view, const MVObject& object, const MVQuad& frame, MVPoint anchor) {
    const MVMatrix toCanvas = view.GetMatrix();
    const MVTransform& transform = object.GetTransform();
    const double time = object.GetLocalTime(view.session.GetComposition()->currentTime);
    const double angle = transform.GetRotation().GetValueAtTime(time) * std::numbers::pi / 180;
    // Without rotation this is (0, -1), which points up as y grows downwards; at 90 degrees it is
    // (1, 0), to the right. The matrices of the parent and the view then turn and stretch it,
    // hence the division by its length below.
    const MVPoint up = (transform.GetParentMatrix(time) * toCanvas).mapOffset({std::sin(angle), -std::cos(angle)});
    const double length = std::hypot(up.x, up.y);
    // A parent scaled to zero leaves no direction, and dividing by the length would give an
    // invalid place. The negated test also catches NaN.
    if (!(length > 0)) return anchor;
    const MVQuad onCanvas = TransformQuad(toCanvas, frame);
    return anchor + up * ((Distance(onCanvas.corners[0], onCanvas.corners[1]) / 2 + kTurnDistance) / length);
}

// Small objects have their handles beside them, which may be in the middle of another selected one: a drag there is
// meant for that.
bool IsBesideOther(const MVCanvasView& view, const std::vector<MVObject*>& objects, const MVHandle& handle, Point at) {
    // This also returns for an empty handle, whose null object would be dereferenced below.
    if (objects.size() < 2 || !handle.IsFrame()) return false;
    const auto getQuad = [&](const MVObject& object) {
        return TransformQuad(view.GetMatrix(), GetFrame(view, object));
    };
    // Rounding alone moves a handle by up to about 0.7 points, so only a distance of 1 or more
    // shows that widening has pushed it off the frame.
    const bool isOnFrame = Distance(PlaceHandle(view, handle), GetFramePoint(getQuad(*handle.object), handle.grip)) < 1;
    return !isOnFrame && std::ranges::any_of(objects, [&](const MVObject* other) {
        return other != handle.object && PointInQuad(at, getQuad(*other));
    });
}

}  // namespace

MVPoint GetFramePoint(const MVQuad& frame, int grip) {
    const MVPoint corner = frame.corners[grip % 4];
    // Grip 5 lies halfway between corners 1 and 2. For grip 7 the remainder wraps around, so that
    // it lies between corners 3 and 0.
    return grip < MVHandle::FirstEdge ? corner : (corner + frame.corners[(grip + 1) % 4]) / 2;
}

// The result is in composition units; callers apply the matrix of the view to get places on the
// canvas.
MVQuad GetFrame(const MVCanvasView& view, const MVObject& object) {
    return object.GetQuadAtTime(object.GetLocalTime(view.session.GetComposition()->currentTime));
}

Point PlaceHandle(const MVCanvasView& view, const MVHandle& handle) {
    return PlaceHandle(view, handle, GetFrame(view, *handle.object));
}

Point PlaceHandle(const MVCanvasView& view, const MVHandle& handle, const MVQuad& frame) {
    if (handle.IsFrame()) {
        // Widening comes after the change to canvas units, so the least size of the frame is the
        // same at every zoom.
        const MVPoint at = GetFramePoint(WidenQuad(TransformQuad(view.GetMatrix(), frame), kLeastFrame), handle.grip);
        return {std::round(at.x), std::round(at.y)};
    }
    const double time = handle.object->GetLocalTime(view.session.GetComposition()->currentTime);
    const MVPoint anchor =
        handle.object->LocalToWorld(handle.object->GetTransform().GetAnchor().GetValueAtTime(time), time);
    // The anchor point doesn't depend on `frame`, so callers may pass an empty one for it. The
    // rotation handle does need the real frame.
    const Point place = view.CompositionToView(anchor);
    return handle.grip == MVHandle::Anchor ? place : PlaceTurnHandle(view, *handle.object, frame, place);
}

MVObject* FindOpenObject(const MVSourceComposition& composition) {
    MVObject* const edited = composition.GetEditedObject();
    // This relies on the order of MVSelectionMode: all modes after Effects count as editing a part
    // of the object.
    return edited && edited->selected && composition.GetSelectionMode() > MVSelectionMode::Effects ? edited : nullptr;
}

std::vector<MVObject*> ListObjectsWithFrame(const MVCanvasView& view) {
    const MVSourceComposition* const composition = view.session.GetComposition();
    if (!composition || !view.HasMarks() || view.session.GetTool() == MVTool::Pencil) return {};
    const MVObject* const open = FindOpenObject(*composition);
    std::vector<MVObject*> objects = composition->GetVisibleObjects();
    std::erase_if(objects, [=](const MVObject* object) { return !object->selected || object == open; });
    return objects;
}

std::vector<MVObject*> ListPresentObjectsWithFrame(const MVCanvasView& view) {
    std::vector<MVObject*> objects = ListObjectsWithFrame(view);
    // An empty list can mean that there is no composition, which the next line would dereference.
    if (objects.empty()) return objects;
    const MVSourceComposition& composition = *view.session.GetComposition();
    std::vector<MVObject*> present = composition.GetVisibleObjectsAt(composition.currentTime);
    // Sorted by address, just for the binary search. `objects` keeps its own order.
    std::ranges::sort(present);
    std::erase_if(objects, [&](MVObject* object) { return !std::ranges::binary_search(present, object); });
    return objects;
}

std::vector<MVObject*> ListObjectsWithHandles(const MVCanvasView& view) {
    std::vector<MVObject*> objects = ListPresentObjectsWithFrame(view);
    std::erase_if(objects, [&](const MVObject* object) {
        return object->Has(MVObject::Locked) || HasSelectedParent(*view.session.GetComposition(), *object);
    });
    return objects;
}

MVHandle HitTestHandle(const MVCanvasView& view, Point at, bool anchors) {
    const std::vector<MVObject*> objects = ListObjectsWithHandles(view);
    // The rotation handle exists for a single object only. It is tested first and so wins over a
    // frame handle within reach.
    if (objects.size() == 1 && !anchors) {
        const MVHandle turn{objects[0], MVHandle::Turn};
        if (Distance(PlaceHandle(view, turn), at) < kTurnReach) return turn;
    }
    MVNearest<MVHandle> nearest{anchors ? kAnchorReach : kReach};
    for (MVObject* object : objects) {
        if (anchors) {
            const MVHandle anchor{object, MVHandle::Anchor};
            nearest.Offer(Distance(PlaceHandle(view, anchor, {}), at), anchor);
            continue;
        }
        const MVQuad frame = GetFrame(view, *object);
        for (int grip = 0; grip < MVHandle::Anchor; ++grip) {
            const Point place = PlaceHandle(view, {object, grip}, frame);
            // The larger of both distances makes the area around a handle square: a pointer 3
            // points beside and 4 below it counts as 4 away, not 5.
            nearest.Offer(std::max(std::abs(place.x - at.x), std::abs(place.y - at.y)), {object, grip});
        }
    }
    // Only the nearest handle is checked. If it is rejected, the result is empty, even if another
    // one is within reach.
    return IsBesideOther(view, objects, nearest.found, at) ? MVHandle() : nearest.found;
}

Cursor GetHandleCursor(const MVCanvasView& view, const MVHandle& handle) {
    if (handle.grip == MVHandle::Anchor) return GetResourceCursor(LPicture::CursorMove);
    if (!handle.IsFrame()) return Cursor::Hand;
    // The cursor points in the direction in which the handle moves.
    const Point place = PlaceHandle(view, handle),
                pivot = PlaceHandle(view, {handle.object, OppositeGrip(handle.grip)});
    double angle = std::atan2(place.y - pivot.y, place.x - pivot.x) * 180 / std::numbers::pi;
    // Opposite directions share a cursor, so -135 degrees becomes 45.
    if (angle < 0) angle += 180;
    // Rounds to the nearest multiple of 45 degrees. 170 gives 4, which the remainder turns into 0,
    // as that is nearly horizontal again.
    switch (static_cast<int>(angle / 45 + 0.5) % 4) {
        case 0: return Cursor::LeftRight;
        case 1: return GetResourceCursor(LPicture::CursorResizeDiagonally);
        case 2: return Cursor::UpDown;
        default: return GetResourceCursor(LPicture::CursorResizeUpwards);
    }
}
