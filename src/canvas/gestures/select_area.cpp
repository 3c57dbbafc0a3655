/*
 * Selects by a dragged rectangle, and treats a release without a drag as a click. The constructor
 * remembers what was selected if Shift is held; Move() clamps the pointer to the canvas, converts
 * the rectangle to composition units and has Select() rebuild the selection from the remembered
 * one. Paint() draws the rectangle in view units from the same two points.
 */
#include "canvas/gestures/select_area.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "canvas/edited_paths.h"
#include "canvas/shown_parts.h"
#include "model/values/plane_geometry.h"
#include "paint/paint_context.h"

namespace {

constexpr LGuiColor kEdge{125, 125, 125};
constexpr LGuiColorAlpha kArea{255, 255, 255, 30};

}  // namespace

MVSelectArea::MVSelectArea(const MVCanvasView& view, const MVPointer& pressed)
    : view_(view), pressedAt_(pressed.at), at_(pressed.at), drag_(pressed.at), adds_(pressed.Has(LKey::Shift)) {
    // Without Shift both memories stay empty, so each Select() starts from nothing.
    if (!adds_) return;
    for (const MVObject* object : view.session.GetSelectedObjects()) selectedBefore_.push_back(object->Serial());
    for (const MVVertexPath* path : ListEditedPaths(*view.session.GetComposition())) {
        verticesBefore_[path->Serial()] = path->GetSelection();
    }
}

void MVSelectArea::Move(const MVPointer& pointer) {
    if (!view_.session.GetComposition() || !drag_.HasBegun(pointer.at)) return;
    // Takes nothing that is out of sight, although the pointer may leave the canvas.
    at_ = {std::clamp(pointer.at.x, 0.0, view_.size.w), std::clamp(pointer.at.y, 0.0, view_.size.h)};
    const MVPoint a = view_.ViewToComposition(pressedAt_), b = view_.ViewToComposition(at_);
    // The drag may go in any direction, so the smaller and larger coordinates are sorted into the
    // sides.
    Select({std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)});
    view_.session.Notify({MVChange::Selection, 0, true});
}

void MVSelectArea::Select(const MVRectangle& area) {
    MVSourceComposition& composition = *view_.session.GetComposition();
    const std::vector<MVVertexPath*> paths = ListEditedPaths(composition);
    for (MVVertexPath* path : paths) {
        const MVObject& edited = *composition.GetEditedObject();
        const double time = edited.GetLocalTime(composition.currentTime);
        const MVVertices vertices = path->GetValueAtTime(time);
        // Goes back to the selection before the drag, so that vertices the rectangle has left
        // again are dropped. A path without an entry gets an empty one here.
        path->SetSelection(verticesBefore_[path->Serial()]);
        for (size_t i = 0; i < vertices.size(); ++i) {
            // Vertices are in the object's units, the area is in those of the composition.
            const MVPoint at = edited.LocalToWorld(vertices[i].point, time);
            if (at.x >= area.left && at.x <= area.right && at.y >= area.top && at.y <= area.bottom) {
                path->SelectVertex(i);
            }
        }
    }
    // While paths are edited, the selection of objects stays untouched.
    if (!paths.empty()) return;
    const std::vector<MVObject*> visible = composition.GetVisibleObjectsAt(composition.currentTime);
    composition.SelectObjects([&](const MVObject& object) {
        // With Shift, objects selected before stay so, even if they aren't visible at this time.
        if (std::ranges::count(selectedBefore_, object.Serial()) > 0) return true;
        if (std::ranges::count(visible, &object) == 0) return false;
        return std::ranges::any_of(ListShownParts(object, composition.currentTime, {}), [&](const MVShownPart& part) {
            const MVQuad frame = part.GetFrame();
            // Tests the four edges of the frame, where the modulo joins corner 3 to corner 0. A
            // rectangle that lies wholly inside a large frame meets no edge and doesn't select the
            // object.
            return std::ranges::any_of(std::array{0, 1, 2, 3}, [&](int i) {
                return SegmentIntersectsRect(frame.corners[i], frame.corners[(i + 1) % 4], area);
            });
        });
    });
}

void MVSelectArea::Finish(const MVPointer&) {
    MVSourceComposition* const composition = view_.session.GetComposition();
    if (!composition) return;
    // Equal points mean that no drag has begun, or that it ended exactly where it started. With
    // Shift, such a click leaves the selection alone.
    if (at_ == pressedAt_ && !adds_) {
        MVObject* const clicked = view_.HitTestObject(at_);  // none, unless a path is edited
        // A click on another object selects it even while a path is edited, but a click beside the
        // objects clears the selection only if no path is edited.
        if (clicked && clicked != composition->GetEditedObject()) {
            composition->SelectObject(*clicked);
        } else if (ListEditedPaths(*composition).empty()) {
            composition->ClearSelection();
        }
    }
    view_.session.Notify({MVChange::Selection});
}

void MVSelectArea::Paint(LPaintContext& context) const {
    if (at_ == pressedAt_) return;
    const double x = std::min(at_.x, pressedAt_.x), y = std::min(at_.y, pressedAt_.y);
    const double width = std::abs(at_.x - pressedAt_.x), height = std::abs(at_.y - pressedAt_.y);
    static const LLineStyle dashes = {.dash = LLineStyle::Custom, .customDash = {3, 2}};
    context.FillRect(kArea, x, y, width, height);
    context.FrameRect(SolidBrush(kEdge), &dashes, x, y, width, height, 1);
}
