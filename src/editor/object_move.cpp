/*
 * Remembers the position of each object that may be moved, and sets it anew from there at each
 * step. Offsets therefore don't add up: 0.1 and then 0.3 end at 0.3, not at 0.4.
 */
#include "editor/object_move.h"

namespace {

// What the object's position has to change by, to move it in the composition.
MVPoint ToParent(const MVObject& object, MVPoint offset, double time) {
    const MVTransform* const parent = object.GetTransform().GetParentTransform();
    // In a parent that is twice as large, 0.1 in the composition is 0.05 in the position.
    return parent ? parent->GetWorldMatrix(time).Inverse().MapOffset(offset) : offset;
}

}  // namespace

MVObjectMove::MVObjectMove(MVEditorSession& session) : session_(session) {
    for (const MVObject* object : session.GetSelectedObjects()) {
        const MVSourceComposition& scene = *session.GetScene();
        const MVObject* const parent = scene.FindParentObject(*object);
        // Together with a selected parent, the object would move twice.
        if (object->Has(MVObject::Locked) || (parent && parent->selected)) continue;
        const double time = object->GetLocalTime(scene.currentTime);
        moved_.push_back({object->Serial(), object->GetTransform().GetPosition().GetValueAtTime(time)});
    }
}

void MVObjectMove::To(MVEdit& edit, MVPoint offset) const {
    const MVSourceComposition* const scene = session_.GetScene();
    for (const Moved& moved : moved_) {
        // Looked up at each step, since the object may be gone by now.
        MVObject* const object = scene ? scene->FindObject(moved.object) : nullptr;
        if (!object) continue;
        const double time = object->GetLocalTime(scene->currentTime);
        MVPointParameter& position = edit.Change(*object).GetTransform().GetPosition();
        if (MVKey* key = position.SetValueAtTime(moved.position + ToParent(*object, offset, time), time)) {
            position.UpdateKeyHandles(*key);
        }
    }
}
