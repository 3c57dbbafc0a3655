/*
 * Notes the serials, id and first time of each selected key when the drag begins. To finds the
 * keys again through these at each step, and sets them to their first time plus the whole offset,
 * so calls don't add up.
 */
#include "timeline/key_drag.h"

MVKeyDrag::MVKeyDrag(MVEditorSession& session) : session_(session) {
    for (MVObject& object : session.GetScene()->Objects()) {
        for (MVAnimationBase* parameter : CollectParameters(object)) {
            for (const MVKey& key : parameter->KeyList()) {
                if (key.Has(MVKey::Selected)) {
                    moved_.push_back({object.Serial(), parameter->Serial(), key.id, key.time});
                }
            }
        }
    }
}

void MVKeyDrag::To(MVEdit& edit, double offset) const {
    MVSourceComposition* const scene = session_.GetScene();
    MVObject* object = nullptr;
    MVAnimationBase* parameter = nullptr;
    for (const Moved& moved : moved_) {
        // Keys of one object and property were noted one after another, so what was found for the
        // last key mostly serves for the next. A new object also drops the parameter.
        if (!object || object->Serial() != moved.object) {
            object = scene ? scene->FindObject(moved.object) : nullptr;
            parameter = nullptr;
        }
        if (!object) continue;
        if (!parameter || parameter->Serial() != moved.parameter) {
            parameter = As<MVAnimationBase>(object->FindBySerial(moved.parameter));
        }
        if (!parameter) continue;
        edit.Change(*object);
        scene->MoveKeyToTime({parameter, moved.key}, moved.time + offset);
        if (const MVKey* key = parameter->FindKey(moved.key)) parameter->UpdateKeyHandles(*key);
    }
}
