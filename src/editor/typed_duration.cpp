/*
 * Takes a snapshot of the duration, the current time and the time spans of all objects when it is
 * constructed. Every later change first puts this snapshot back and then applies the new duration
 * to it, so that no typed value builds on the result of the one before it. Restoring is the first
 * half of this alone.
 */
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
        for (const MVObject& object : composition->Objects()) {
            objects_[object.Serial()] = {object.inPoint, object.duration, object.stillFrom, object.lostEnd};
        }
    }
}

MVSourceComposition* MVTypedDuration::Begin() {
    MVSourceComposition* const edited = session_.GetProject().FindComposition(composition_);
    if (!edited) return nullptr;
    MVProject& project = edit_.ChangeProject();
    // Comes before the loop, so that the stored spans overwrite whatever this call does to the
    // objects. Objects that aren't in the snapshot keep what they have.
    SetCompositionDuration(project, *edited, duration_);
    for (const auto& composition : project.compositions) {
        for (MVObject& object : composition->Objects()) {
            const auto before = objects_.find(object.Serial());
            if (before == objects_.end()) continue;
            object.inPoint = before->second.inPoint;
            object.duration = before->second.duration;
            object.stillFrom = before->second.stillFrom;
            object.lostEnd = before->second.lostEnd;
        }
    }
    // Comes last, as the time must fit the duration that was just put back.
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
