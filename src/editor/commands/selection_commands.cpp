/*
 * These functions read or change what is selected in the session's composition. HasNewSelection
 * compares it with a snapshot that the caller owns, and the others clear it or delete by it. Only
 * DeselectAll opens an edit here, while KeepSelected notifies the session itself.
 */
#include "editor/commands/selection_commands.h"

#include <algorithm>
#include <utility>

#include "editor/edit.h"
#include "editor/slides/slide_hidden.h"

bool HasNewSelection(const MVEditorSession& session, std::map<MVSerial, int>& known) {
    std::map<MVSerial, int> selected;
    if (const MVSourceComposition* const composition = session.GetComposition()) {
        int place = 0;
        for (const MVObject& object : composition->Objects()) {
            if (object.selected) selected[object.Serial()] = place;
            ++place;
        }
    }
    // The snapshot is replaced in either case, so an emptied selection returns false, but
    // selecting the same object again then counts as new.
    return std::exchange(known, selected) != selected && !selected.empty();
}

void DeselectAll(MVEditorSession& session) {
    MVSourceComposition* const composition = session.GetComposition();
    if (!composition) return;
    if (!composition->HasSelectedKeys() && composition->GetSelectedObjects().empty() && !composition->GetEditedObject())
        return;
    MVEdit edit(session, "Снять выделение");
    edit.ChangeSelection().ClearSelection();
}

void DeleteSelectedKeys(MVSourceComposition& composition) {
    for (MVObject& object : composition.Objects()) {
        if (FindHiddenPose(composition, object)) continue;
        // If the composition ends at 10000 and the object at 8000, only keys behind 10000 count as
        // unseen.
        const double end = object.GetLocalTime(std::max(composition.duration, object.GetEnd()));
        for (MVAnimationBase* const parameter : CollectParameters(object)) {
            const MVKeyList keys = parameter->KeyList();
            const auto isGone = [=](const MVKey& key) { return key.Has(MVKey::Selected) || key.time > end; };
            // One unselected key up to the end is enough to spare those behind it, as is a value
            // without selected keys.
            if (!parameter->HasSelectedKeys() || !std::ranges::all_of(keys, isGone)) continue;
            for (MVKey& key : keys) key.Set(MVKey::Selected);
        }
    }
    composition.DeleteSelectedKeys();
}

void KeepSelected(MVEditorSession& session) {
    MVSourceComposition& composition = *session.GetComposition();
    // The predicate is the flag itself, so it picks the objects that are selected already.
    if (composition.GetSelectionMode() <= MVSelectionMode::Effects) composition.SelectObjects(&MVObject::selected);
    composition.DeselectAllKeys();  // moving a vertex has selected one
    composition.DeselectAllVertices();
    composition.KeepObjects();
    session.Notify({MVChange::Selection});
}
