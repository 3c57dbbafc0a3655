#include "editor/commands/selection_commands.h"

#include <utility>

#include "editor/edit.h"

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
