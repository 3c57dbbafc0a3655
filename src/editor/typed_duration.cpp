#include "editor/typed_duration.h"

#include "corelib/settings/variants.h"
#include "project/project_items.h"

bool AreTimesTyped() { return IsVariantOn("Cursordurationframerateloc"); }

MVTypedDuration::MVTypedDuration(MVEditorSession& session)
    : session_(session),
      edit_(session, "Изменить продолжительность композиции"),
      composition_(session.GetComposition()->Serial()),
      duration_(session.GetComposition()->duration),
      currentTime_(session.GetComposition()->currentTime) {
    for (const auto& composition : session.GetProject().compositions) {
        for (const MVObject& object : composition->Objects()) objects_.emplace(object.Serial(), object.duration);
    }
}

MVSourceComposition* MVTypedDuration::Begin() {
    MVSourceComposition* const edited = session_.GetProject().FindComposition(composition_);
    if (!edited) return nullptr;
    for (const auto& composition : edit_.ChangeProject().compositions) {
        for (MVObject& object : composition->Objects()) {
            if (const auto before = objects_.find(object.Serial()); before != objects_.end()) {
                object.duration = before->second;
            }
        }
    }
    edited->duration = duration_;
    edited->currentTime = currentTime_;
    return edited;
}

void MVTypedDuration::Set(int64_t duration) {
    MVSourceComposition* const edited = Begin();
    if (!edited) return;
    SetCompositionDuration(session_.GetProject(), *edited, duration);
    edit_.Step();
}

void MVTypedDuration::Restore() {
    if (Begin()) edit_.Step();
}
