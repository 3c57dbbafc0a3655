/*
 * Turns a press with the selection tool, or with the space bar held, into the gesture that then
 * follows the pointer. What lies under the pointer is tried in a fixed order: vertices, handles,
 * path points, objects, and finally an area selection on empty canvas. While paths are being
 * edited, a press that misses the vertices goes no further than the area selection.
 * GetSelectToolCursor uses the same hit test, so the cursor agrees with what a press would do.
 */
#include "canvas/tools/select_tool.h"

#include "canvas/gestures/edit_path.h"
#include "canvas/gestures/move_path_points.h"
#include "canvas/gestures/pan_view.h"
#include "canvas/gestures/select_area.h"
#include "canvas/gestures/transform_objects.h"
#include "canvas/marks.h"
#include "corelib/settings/variants.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "gui/paint/pictures.h"

namespace {

std::unique_ptr<MVGesture> PressHandle(const MVCanvasView& view, const MVPointer& pointer, const MVHandle& handle) {
    if (handle.grip == MVHandle::Anchor) return std::make_unique<MVMoveAnchor>(view, pointer.at, *handle.object);
    if (handle.grip == MVHandle::Turn) {
        return std::make_unique<MVTurnObjects>(view, pointer.at, *handle.object, true);
    }
    return std::make_unique<MVScaleObjects>(view, pointer.at, handle);
}

}  // namespace

std::unique_ptr<MVGesture> PressWithSelectTool(const MVCanvasView& view, const MVPointer& pointer) {
    MVSourceComposition& composition = *view.session.GetComposition();
    const MVCanvasMark mark = HitTestMarks(view, pointer);
    if (mark.vertex) return std::make_unique<MVMoveVertices>(view, pointer, mark.vertex);
    if (!ListEditedPaths(composition).empty()) {
        composition.KeepObjects();  // only vertices are meant now
        // With Shift, the vertices chosen so far stay selected while the area is drawn.
        if (!pointer.Has(LKey::Shift)) {
            // Both deselections have to run, so the first result is kept in a variable: in a
            // single condition with ||, a true first call would skip the second. One notification
            // then serves for both.
            const bool hadKeys = composition.DeselectAllKeys();  // those of moved vertices
            if (DeselectVertices(composition) || hadKeys) view.session.Notify({MVChange::Selection});
        }
        return std::make_unique<MVSelectArea>(view, pointer);
    }
    if (mark.handle) return PressHandle(view, pointer, mark.handle);
    if (mark.point) return std::make_unique<MVMovePathPoints>(view, pointer, mark.point);
    MVObject* const clicked = view.FindClickedObject(pointer.at);
    if (!clicked && composition.GetSelectionMode() == MVSelectionMode::Text) {
        LeaveEditMode(view.session);  // the text stays selected, although the user has clicked beside it
        return nullptr;
    }
    if (!clicked) return std::make_unique<MVSelectArea>(view, pointer);
    // A selected object can be dragged although others cover it.
    MVObject& dragged = *view.HitTestObject(pointer.at);
    // Read before the selection changes below, because the later decisions depend on the state at
    // the moment of the press.
    const bool wasSelected = dragged.selected, turns = pointer.Has(LKey::Command);
    if (turns && HasSelectedParent(composition, dragged)) {  // the pointer turns this part, not the parent
        composition.SelectObject(dragged);
        view.session.Notify({MVChange::Selection, dragged.Serial()});
    }
    // Delete is then for the objects, and no longer for an effect or keys that were selected before.
    const bool hasKeys = composition.GetSelectionMode() == MVSelectionMode::Object && composition.HasSelectedKeys();
    const bool hasParts = composition.KeepsObjects() || hasKeys;
    // A press on one of several selected objects must not drop the others, or they couldn't be
    // dragged together. So the last argument is true for an object that was selected, even without
    // Shift.
    if (!wasSelected || hasParts) SelectObject(view, dragged, wasSelected || pointer.Has(LKey::Shift));
    if (turns) return std::make_unique<MVTurnObjects>(view, pointer.at, dragged, false);
    const bool isOneOfSeveral = wasSelected && view.session.GetSelectedObjects().size() > 1;
    const bool opens = wasSelected && !hasParts && !IsVariantOn("Doubleclicktoedittext");
    // The gesture gets the clicked object only if a mere click still has something to do: another
    // object lies on top, the object was selected before and can be opened, or it is one of
    // several. For an object that this press has just selected, with nothing above it, null is
    // passed.
    const bool selects = clicked != &dragged || opens || isOneOfSeveral;
    return std::make_unique<MVMoveObjects>(view, pointer.at, dragged, selects ? clicked : nullptr);
}

std::unique_ptr<MVGesture> PressWithSpaceBar(const MVCanvasView& view, const MVPointer& pointer) {
    auto pan = std::make_unique<MVPanView>(view, pointer.at);
    // With other tools the space bar only moves the view, and a click does nothing more.
    if (view.session.GetTool() != MVTool::Select) return pan;
    // Quick users stop playback with the space bar, and click an object before they have released it.
    pan->onClick = [&view](const MVPointer& released) {
        // Press and release are carried out together at the point of release. The press may return
        // null when it leaves nothing to finish.
        if (const auto click = PressWithSelectTool(view, released)) click->Finish(released);
    };
    return pan;
}

platform::Cursor GetSelectToolCursor(const MVCanvasView& view, const MVPointer& pointer) {
    const MVCanvasMark mark = HitTestMarks(view, pointer);
    if (mark.handle) return GetHandleCursor(view, mark.handle);
    if (mark) return platform::Cursor::Hand;
    // Mirrors the press: Command turns an object only while no paths are being edited, as these
    // take precedence.
    const bool turns = pointer.Has(LKey::Command) && view.FindClickedObject(pointer.at) &&
                       ListEditedPaths(*view.session.GetComposition()).empty();
    return turns ? GetResourceCursor(LPicture::CursorRotate) : platform::Cursor::Arrow;
}
