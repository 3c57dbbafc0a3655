#include "editor/commands/selection_commands.h"

#include <utility>

#include "editor/edit.h"

bool HasNewSelection(const MVEditorSession& session, std::vector<MVSerial>& known) {
    std::vector<MVSerial> selected;
    for (const MVObject* object : session.GetSelectedObjects()) selected.push_back(object->Serial());
    return std::exchange(known, selected) != selected && !selected.empty();
}

void DeselectAll(MVEditorSession& session) {
    MVSourceComposition* const scene = session.GetScene();
    if (!scene) return;
    if (!scene->HasSelectedKeys() && scene->GetSelectedObjects().empty() && !scene->GetEditedObject()) return;
    MVEdit edit(session, "Снять выделение");
    edit.ChangeScene(MVChange::Selection).DeselectAllKeys();
    scene->ClearSelection();
}

void ShowHoveredObject(MVEditorSession& session, MVSerial hovered) {
    MVSourceComposition* const scene = session.GetScene();
    if (scene && std::exchange(scene->hoveredObject, hovered) != hovered) session.Notify({MVChange::View});
}
