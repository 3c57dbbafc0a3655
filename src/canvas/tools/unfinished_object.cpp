/*
 * Listens to the session and remembers the serial of the object whose path or text is being
 * edited. When another object or none takes its place, a path tool is switched to Select, and the
 * old object is deleted if it holds nothing.
 */
#include "canvas/tools/unfinished_object.h"

#include "canvas/tools/tools.h"
#include "editor/commands/edit_commands.h"

MVUnfinishedObject::MVUnfinishedObject(MVEditorSession& session) : session_(session) {
    listening_ = session.changed.Connect([this](const MVChange& change) {
        // Relies on the order of the kinds in MVChange: those before Selection are ignored.
        if (change.kind >= MVChange::Selection) OnChange(change.kind == MVChange::Replaced);
    });
}

void MVUnfinishedObject::OnChange(bool isReplaced) {
    MVSourceComposition* const composition = session_.GetComposition();
    const MVSelectionMode mode = composition ? composition->GetSelectionMode() : MVSelectionMode::Object;
    const bool isDrawing = mode == MVSelectionMode::Vertices || mode == MVSelectionMode::Text;
    const MVObject* const edited = isDrawing ? composition->GetEditedObject() : nullptr;
    MVObject* const last = isReplaced ? nullptr : session_.FindObject(object_);
    if (last && last == edited) return;
    const bool isEmpty = last && HoldsNothing(*last);
    if (isEmpty && (last->selected || last == composition->GetEditedObject())) return;  // it is still in use
    // Stored before the calls below, since SetTool and Notify can lead back into this method,
    // which must then see the new state.
    object_ = edited ? edited->Serial() : 0;
    if (!last) return;
    if (DrawsPaths(session_.GetTool())) session_.SetTool(MVTool::Select);
    if (isEmpty) {
        DeleteEmptied(session_, *last);
        session_.Notify({MVChange::Structure});
    }
    // A click that only selects something is no undo step, after which this would be kept.
    if (!session_.GetUndoSteps().IsInEdit()) session_.KeepForRecovery();
}
