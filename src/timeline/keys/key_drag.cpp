#include "timeline/keys/key_drag.h"

#include <algorithm>

#include "model/time_math.h"

MVKeyDrag::MVKeyDrag(MVEditorSession& session) : session_(session), staysInObject_(false) {
    for (MVObject& object : session.GetComposition()->Objects()) {
        for (const MVAnimationBase* parameter : CollectParameters(object)) {
            if (!parameter->HasSelectedKeys()) continue;
            moved_.push_back({object.Serial(), parameter->Serial(), parameter->Clone()});
        }
    }
}

MVKeyDrag::MVKeyDrag(MVEditorSession& session, const MVObject& object, const MVAnimationBase& parameter)
    : session_(session), staysInObject_(true) {
    moved_.push_back({object.Serial(), parameter.Serial(), parameter.Clone()});
}

void MVKeyDrag::To(MVEdit& edit, double offset) const {
    const MVSourceComposition* const composition = session_.GetComposition();
    MVObject* object = nullptr;
    for (const Moved& moved : moved_) {
        if (!object || object->Serial() != moved.object) object = session_.FindObject(moved.object);
        auto* const parameter = object ? As<MVAnimationBase>(object->FindBySerial(moved.parameter)) : nullptr;
        if (!parameter) continue;
        edit.Change(*object);
        const auto duration = static_cast<double>(composition->duration);
        const double earliest = staysInObject_ ? 0 : -static_cast<double>(object->origin);
        VisitParameter(*parameter, [&](auto& typed) {
            using Typed = std::remove_reference_t<decltype(typed)>;
            const auto& before = static_cast<const Typed&>(*moved.before);
            static_cast<Typed::Keyed&>(typed) = before;
            if (IsNearZero(offset)) return;
            for (const auto& key : before.Keys()) {
                if (!key.Has(MVKey::Selected)) continue;
                const double time = KeyTimeOnFrame(key.time + offset, composition->format.frameRate);
                typed.RetimeKey(*typed.FindKey(key.id), std::clamp(time, earliest, earliest + duration));
            }
            for (const auto& key : before.Keys()) {
                if (key.Has(MVKey::Selected)) typed.UpdateKeyHandles(*typed.FindKey(key.id));
            }
        });
    }
}
