#include "canvas/tools/select_tool.h"

#include "canvas/gestures/move_objects.h"

std::unique_ptr<MVGesture> PressWithSelectTool(const MVCanvasView& view, const MVPointer& pointer) {
    MVSourceComposition& scene = *view.session.GetScene();
    MVObject* const hit = view.HitTestObject(pointer.at);
    const bool adds = pointer.Has(LKey::Shift);
    if (hit && !hit->selected) {
        scene.DeselectAllKeys();
        if (adds) {
            hit->selected = true;
        } else {
            scene.SelectObject(*hit);
        }
        view.session.Notify({MVChange::Selection, hit->Serial()});
    } else if (!hit && !adds && !scene.GetSelectedObjects().empty()) {
        scene.ClearSelection();
        view.session.Notify({MVChange::Selection});
    }
    if (!hit) return nullptr;
    return std::make_unique<MVMoveObjects>(view, pointer.at);
}
