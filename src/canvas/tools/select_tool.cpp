#include "canvas/tools/select_tool.h"

#include "canvas/gestures/edit_path.h"
#include "canvas/gestures/move_path_points.h"
#include "canvas/gestures/select_area.h"
#include "canvas/gestures/transform_objects.h"
#include "corelib/settings/variants.h"
#include "editor/commands/edit_commands.h"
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
    if (!ListEditedPaths(composition).empty()) {
        if (const MVVertexHit hit = HitTestVertices(view, pointer.at)) {
            return std::make_unique<MVMoveVertices>(view, pointer, hit);
        }
        if (!pointer.Has(LKey::Shift)) {
            const bool hadKeys = composition.DeselectAllKeys();  // those of moved vertices
            if (DeselectVertices(composition) || hadKeys) view.session.Notify({MVChange::Selection});
        }
        return std::make_unique<MVSelectArea>(view, pointer);
    }
    const bool turns = pointer.Has(LKey::Command);
    if (const MVHandle handle = HitTestHandle(view, pointer.at, turns)) return PressHandle(view, pointer, handle);
    if (const MVMotionPoint point = HitTestMotionPath(view, pointer.at)) {
        return std::make_unique<MVMovePathPoints>(view, pointer, point);
    }
    MVObject* const hit = view.HitTestObject(pointer.at);
    if (!hit && composition.GetSelectionMode() == MVSelectionMode::Text) {
        EndEditMode(view.session);
        return nullptr;
    }
    if (!hit) return std::make_unique<MVSelectArea>(view, pointer);
    const bool wasSelected = hit->selected;
    if (turns && HasSelectedParent(composition, *hit)) {  // the pointer turns this part, not the parent
        composition.SelectObject(*hit);
        view.session.Notify({MVChange::Selection, hit->Serial()});
    }
    // Delete is then for the objects, and no longer for an effect or keys that were selected before.
    const MVSelectionMode mode = composition.GetSelectionMode();
    const bool hasParts =
        mode == MVSelectionMode::Effects || (mode == MVSelectionMode::Object && composition.HasSelectedKeys());
    if (!wasSelected || hasParts) SelectObject(view, *hit, wasSelected || pointer.Has(LKey::Shift));
    if (turns) return std::make_unique<MVTurnObjects>(view, pointer.at, *hit, false);
    // The selected object can be dragged although others cover it, but a click is meant for the front one.
    const MVObject* const front = view.FindFrontObject(pointer.at);
    const bool isCovered = front && !front->selected;
    const bool isOneOfSeveral = wasSelected && view.session.GetSelectedObjects().size() > 1;
    const bool opens = wasSelected && !IsVariantOn("Doubleclicktoedittext");
    return std::make_unique<MVMoveObjects>(view, pointer.at, *hit,
                                           isCovered                 ? front
                                           : opens || isOneOfSeveral ? hit
                                                                     : nullptr);
}

platform::Cursor GetSelectToolCursor(const MVCanvasView& view, const MVPointer& pointer) {
    if (HitTestVertices(view, pointer.at)) return platform::Cursor::Hand;
    const bool turns = pointer.Has(LKey::Command);
    if (const MVHandle handle = HitTestHandle(view, pointer.at, turns)) return GetHandleCursor(view, handle);
    if (HitTestMotionPath(view, pointer.at)) return platform::Cursor::Hand;
    if (turns && view.HitTestObject(pointer.at)) return GetResourceCursor(LPicture::CursorRotate);
    return platform::Cursor::Arrow;
}
