#include "canvas/tools/text_tool.h"

#include "editor/commands/object_commands.h"
#include "editor/edit.h"
#include "model/text_object.h"

std::unique_ptr<MVGesture> PressWithTextTool(const MVCanvasView& view, const MVPointer& pointer) {
    MVEditorSession& session = view.session;
    {
        MVEdit edit(session, "Добавить текст");
        MVObject& text = AddObject(edit, std::make_unique<MVObjectText>("Текст", view.ToComposition(pointer.at)));
        session.GetScene()->SelectObject(text, MVSelectionMode::Text);
    }
    session.SetTool(MVTool::Select);
    return nullptr;
}
