#include "editor/commands/selection_commands.h"

#include <utility>

#include "editor/edit.h"

bool HasNewSelection(const MVEditorSession& session, std::vector<MVSerial>& known) {
    std::vector<MVSerial> selected;
    for (const MVObject* object : session.GetSelectedObjects()) selected.push_back(object->Serial());
    return std::exchange(known, selected) != selected && !selected.empty();
}

void DeselectAll(MVEditorSession& session) {
    MVSourceComposition* const composition = session.GetComposition();
    if (!composition) return;
    if (!composition->HasSelectedKeys() && composition->GetSelectedObjects().empty() && !composition->GetEditedObject())
        return;
    MVEdit edit(session, "Снять выделение");
    edit.ChangeComposition(MVChange::Selection).DeselectAllKeys();
    composition->ClearSelection();
}

void ShowHoveredObject(MVEditorSession& session, MVSerial hovered) {
    MVSourceComposition* const composition = session.GetComposition();
    if (composition && std::exchange(composition->hoveredObject, hovered) != hovered) session.Notify({MVChange::View});
}
