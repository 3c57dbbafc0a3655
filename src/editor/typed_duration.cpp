#include "editor/typed_duration.h"

#include "corelib/settings/variants.h"
#include "project/project_items.h"

bool AreTimesTyped() { return IsVariantOn("Cursordurationframerateloc"); }

MVTypedDuration::MVTypedDuration(MVEditorSession& session)
    : session_(session),
      edit_(session, "Изменить продолжительность композиции"),
      composition_(session.GetComposition()->Serial()),
      currentTime_(session.GetComposition()->currentTime) {
    for (const auto& composition : session.GetProject().compositions) {
        for (const MVObject& object : composition->Objects()) objects_.emplace(object.Serial(), object.duration);
    }
}

void MVTypedDuration::Set(int64_t duration) {
    MVSourceComposition* const edited = session_.GetProject().FindComposition(composition_);
    if (!edited) return;
    MVProject& project = edit_.ChangeProject();
    for (const auto& composition : project.compositions) {
        for (MVObject& object : composition->Objects()) {
            if (const auto before = objects_.find(object.Serial()); before != objects_.end()) {
                object.duration = before->second;
            }
        }
    }
    edited->currentTime = currentTime_;
    SetCompositionDuration(project, *edited, duration);
    edit_.Step();
}
