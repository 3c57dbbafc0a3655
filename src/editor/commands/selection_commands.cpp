#include "editor/commands/selection_commands.h"

#include <utility>

#include "editor/edit.h"

bool HasNewSelection(const MVEditorSession& session, std::map<MVSerial, int>& known) {
    std::map<MVSerial, int> selected;
    if (const MVSourceComposition* const composition = session.GetComposition()) {
        int place = 0;
        for (const MVObject& object : composition->Objects()) {
            if (object.selected) selected[object.Serial()] = place;
            ++place;
        }
    }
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

void KeepSelected(MVEditorSession& session) {
    MVSourceComposition& composition = *session.GetComposition();
    if (composition.GetSelectionMode() <= MVSelectionMode::Effects) composition.SelectObjects(&MVObject::selected);
    composition.DeselectAllKeys();  // moving a vertex has selected one
    composition.DeselectAllVertices();
    composition.KeepObjects();
    session.Notify({MVChange::Selection});
}
