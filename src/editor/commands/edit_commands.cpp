#include "editor/commands/edit_commands.h"

#include <algorithm>

#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "editor/command_ids.h"
#include "editor/conditions.h"
#include "editor/edit.h"
#include "model/shape_object.h"
#include "model/text_object.h"
#include "project/project_items.h"

namespace {

// Null: no path is being edited.
MVVertexPath* FindEditedShape(const MVSourceComposition& scene) {
    auto* const shape = As<MVObjectShape>(scene.GetEditedObject());
    return shape && scene.GetSelectionMode() == MVSelectionMode::Vertices ? &shape->GetVertexPath() : nullptr;
}

MVMaskList* FindEditedMasks(const MVSourceComposition& scene) {
    MVObject* const object = scene.GetEditedObject();
    return object && scene.GetSelectionMode() == MVSelectionMode::Masks ? &object->GetMasks() : nullptr;
}

// Clipboard

void Copy(MVEditorSession& session) { session.GetClipboard().Copy(session.GetScene()); }
void Paste(MVEditorSession& session) { session.GetClipboard().Paste(session.GetScene()); }
bool CanPaste(const MVEditorSession& session) { return HasComposition(session) && !session.GetClipboard().IsEmpty(); }

// Selecting

bool CanSelectMore(const MVEditorSession& session) {
    const MVSourceComposition* const scene = session.GetScene();
    if (!scene) return false;
    if (const MVVertexPath* shape = FindEditedShape(*scene)) return !shape->AreAllVerticesSelected();
    if (const MVMaskList* masks = FindEditedMasks(*scene)) return !masks->AreAllVerticesSelected();
    return scene->GetSelectionMode() == MVSelectionMode::Object &&
           std::ranges::any_of(scene->Objects(), [](const MVObject& object) { return !object.selected; });
}

void SelectAll(MVEditorSession& session) {
    MVSourceComposition& scene = *session.GetScene();
    if (MVVertexPath* shape = FindEditedShape(scene)) {
        MVEdit edit(session, "Выбрать все вершины формы");
        edit.ChangeScene(MVChange::Selection);
        shape->SelectAllVertices(true);
    } else if (MVMaskList* masks = FindEditedMasks(scene)) {
        MVEdit edit(session, "Выбрать все вершины маски");
        edit.ChangeScene(MVChange::Selection);
        masks->SelectAllVertices();
    } else {
        MVEdit edit(session, "Выбрать все объекты");
        edit.ChangeScene(MVChange::Selection).SetEditedObject(nullptr, MVSelectionMode::Object);
        for (MVObject& object : scene.Objects()) object.selected = true;
    }
}

// Deleting; false when there is nothing of the kind

bool RemoveSelectedKeys(MVEditorSession& session) {
    if (!session.GetScene() || !session.GetScene()->HasSelectedKeys()) return false;
    MVEdit(session, "Удалить ключи анимации").ChangeScene().DeleteSelectedKeys();
    return true;
}

// Deletes the selected vertices. The answer is the index of the vertex before them.
size_t DeleteVertices(MVVertexPath& path) {
    const auto first = std::ranges::find_if(path.GetSelection(), [](char isSelected) { return isSelected; });
    const size_t index = static_cast<size_t>(first - path.GetSelection().begin());
    path.DeleteSelectedVertices();
    return index > 0 ? index - 1 : 0;
}

// Without vertices the shape is deleted, too.
bool RemoveVertices(MVEditorSession& session) {
    const MVSourceComposition* const scene = session.GetScene();
    MVVertexPath* const path = scene ? FindEditedShape(*scene) : nullptr;
    if (!path || !path->HasSelectedVertices()) return false;
    if (path->AreAllVerticesSelected()) {
        MVEdit(session, "Удалить объект с холста").ChangeScene().DeleteObject(*scene->GetEditedObject());
        return true;
    }
    MVEdit edit(session, "Удалить вершины");
    edit.Change(*scene->GetEditedObject());
    path->SelectVertex(DeleteVertices(*path));
    return true;
}

bool RemoveMaskVertices(MVEditorSession& session) {
    const MVSourceComposition* const edited = session.GetScene();
    MVMaskList* const found = edited ? FindEditedMasks(*edited) : nullptr;
    if (!found) return false;
    MVMaskList& masks = *found;
    const auto hasSelected = [](const MVMask& mask) {
        return mask.selected && mask.GetVertexPath().HasSelectedVertices();
    };
    if (std::ranges::none_of(masks.Masks(), hasSelected)) return false;
    MVEdit edit(session, "Удалить выбранные вершины маски");
    edit.ChangeScene();
    std::vector<MVMask*> changed;
    for (MVMask& mask : masks.Masks()) {
        if (hasSelected(mask)) changed.push_back(&mask);
    }
    MVVertexPath* last = nullptr;  // the user can go on deleting there
    size_t previous = 0;
    for (MVMask* mask : changed) {
        MVVertexPath& path = mask->GetVertexPath();
        const size_t before = DeleteVertices(path);
        if (path.GetVertexCount() == 0) {
            masks.TakeChild(*mask);
        } else {
            last = &path;
            previous = before;
        }
    }
    if (last) last->SelectVertex(previous);
    MVSourceComposition& scene = *session.GetScene();
    if (masks.GetChildren().empty()) scene.SelectObject(*scene.GetEditedObject());
    return true;
}

bool RemoveMasks(MVEditorSession& session) {
    MVSourceComposition* const scene = session.GetScene();
    MVMaskList* const masks = scene ? FindEditedMasks(*scene) : nullptr;
    if (!masks) return false;
    MVEdit edit(session, "Удалить маски");
    edit.ChangeScene();
    masks->DeleteSelectedMasks();
    scene->SelectObject(*scene->GetEditedObject());
    return true;
}

bool RemoveEffects(MVEditorSession& session) {
    const MVSourceComposition* const scene = session.GetScene();
    MVObject* const object = scene ? scene->GetEditedObject() : nullptr;
    if (!object || scene->GetSelectionMode() != MVSelectionMode::Effects) return false;
    MVEffectList& effects = object->GetEffects();
    const auto all = effects.Effects();
    if (all.empty()) return false;
    const auto selected = std::ranges::find_if(all, &MVEffect::selected);
    MVEdit edit(session, selected == all.end() ? "Удалить эффекты" : "Убрать эффект");
    edit.ChangeScene();
    if (selected == all.end()) {
        effects.RemoveChildren();
    } else {
        effects.TakeChild(*selected);
    }
    return true;
}

bool RemoveSelectedObjects(MVEditorSession& session) {
    if (!HasSelection(session)) return false;
    MVEdit(session, "Удалить объекты").ChangeScene().DeleteSelectedObjects();
    return true;
}

bool RemoveSelectedParts(MVEditorSession& session) {
    return RemoveSelectedKeys(session) || RemoveMasks(session) || RemoveEffects(session) ||
           RemoveSelectedObjects(session);
}

void Cut(MVEditorSession& session) {
    Copy(session);
    RemoveSelectedParts(session);
}

}  // namespace

// Vertices first: moving one selects the key that it belongs to.
void RemoveSelected(MVEditorSession& session) {
    RemoveVertices(session) || RemoveMaskVertices(session) || RemoveSelectedParts(session);
}

void EndEditMode(MVEditorSession& session) {
    const MVSourceComposition* const scene = session.GetScene();
    MVObject* const edited = scene ? scene->GetEditedObject() : nullptr;
    if (!edited || scene->GetSelectionMode() == MVSelectionMode::Object) return;
    MVEdit edit(session, FindEditedShape(*scene) ? "Завершить редактирование фигуры" : "Завершить редактирование");
    if (MVVertexPath* const path = FindEditedShape(*scene)) {
        if (path->GetVertexCount() < 2) {  // nothing was drawn
            edit.ChangeScene().DeleteObject(*edited);
            return;
        }
        edit.Change(*edited).CentreAnchor(edited->GetLocalTime(scene->currentTime));
        path->SelectAllVertices(false);
    }
    edit.ChangeScene(MVChange::Selection).SelectObject(*edited);
}

void RemoveObject(MVEditorSession& session, MVSerial serial) {
    MVSourceComposition* const scene = session.GetScene();
    const MVObject* const object = scene ? scene->FindObject(serial) : nullptr;
    if (!object) return;
    scene->DeleteObject(*object);
    session.Notify({MVChange::Structure});
}

void RenameObject(MVEditorSession& session, MVSerial serial, const std::string& name) {
    MVObject* const object = session.GetProject().FindObject(serial);
    if (!object || name == object->GetName()) return;
    MVEdit edit(session, "Переименовать объект");
    edit.ChangeScene(MVChange::Selection);  // it looks the same
    object->SetName(name);
}

void MoveObjectInStack(MVEditorSession& session, MVSerial serial, bool up, bool withinSiblings) {
    const MVObject* const object = session.GetScene() ? session.GetScene()->FindObject(serial) : nullptr;
    if (!object) return;
    MVEdit edit(session, up ? "Переместить объект вверх" : "Переместить объект вниз");
    MVSourceComposition& scene = edit.ChangeScene();
    if (withinSiblings) {
        up ? scene.MoveObjectForward(*object, true) : scene.MoveObjectBackward(*object, true);
    } else {
        up ? scene.MoveObjectUp(*object) : scene.MoveObjectDown(*object);
    }
}

void ChangeCompositionDuration(MVEditorSession& session, MVSerial composition, int64_t duration) {
    MVSourceComposition* const scene = session.GetProject().FindComposition(composition);
    if (!scene) return;
    MVEdit edit(session, "Изменить продолжительность композиции");
    SetCompositionDuration(edit.ChangeProject(), *scene, duration);
}

void TypeText(MVEditorSession& session, MVSerial textObject, const std::string& typed) {
    MVSourceComposition* const scene = session.GetScene();
    auto* const object = scene ? As<MVObjectText>(scene->FindObject(textObject)) : nullptr;
    if (!object) return;
    MVEdit edit(session, "Ввод текста", "typing");
    MVObjectText& text = edit.Change(*object);
    const double time = text.GetLocalTime(scene->currentTime);
    MVString value = text.GetText().GetValueAtTime(time);
    value.SetText(typed);
    scene->DeselectAllKeys();
    if (auto* key = text.GetText().SetValueAtTime(value, time)) key->Set(MVKey::Selected);
    if (!text.customName) text.MVObject::SetName(std::string(FirstLine(typed)));
}

bool MoveSelectionByKey(MVEditorSession& session, LKey key, bool isRepeat) {
    struct StackKey {
        LKey key;
        const char* undoName;
        void (MVSourceComposition::*move)();
    };
    static constexpr StackKey kStackKeys[] = {
        {LKey::PageUp, "Переместить вперед", &MVSourceComposition::MoveSelectedForward},
        {LKey::Shift | LKey::PageUp, "На передний план", &MVSourceComposition::BringSelectedToFront},
        {LKey::PageDown, "Переместить назад", &MVSourceComposition::MoveSelectedBackward},
        {LKey::Shift | LKey::PageDown, "На задний план", &MVSourceComposition::SendSelectedToBack},
    };
    const auto* const found = std::ranges::find(kStackKeys, key, &StackKey::key);
    if (found == std::end(kStackKeys) || !HasSelection(session)) return false;
    if (isRepeat) return true;
    MVEdit edit(session, found->undoName);
    (edit.ChangeScene().*found->move)();
    return true;
}

std::string GetCopyCaption(const MVEditorSession& session) {
    if (!HasSelection(session)) return "Копировать";
    return FormatString("Копировать выбранный %s в буфер обмена",
                        session.GetClipboard().GetCopyNoun(session.GetScene()));
}

std::string GetPasteCaption(const MVEditorSession& session) {
    if (!CanPaste(session)) return "Вставить";
    return FormatString("Вставить %s из буфера обмена",
                        session.GetClipboard().CanPasteProperties(session.GetScene()) ? "свойства" : "объектов");
}

std::vector<MVCommand> ListEditCommands() {
    return {
        {.id = kCmdUndo,
         .isEnabled = [](const MVEditorSession& session) { return session.GetUndoSteps().CanUndo(); },
         .run = &MVEditorSession::Undo,
         .texts = {.nothingThere = "Отменять нечего"}},
        {.id = kCmdRedo,
         .isEnabled = [](const MVEditorSession& session) { return session.GetUndoSteps().CanRedo(); },
         .run = &MVEditorSession::Redo,
         .texts = {.nothingThere = "Повторять нечего"}},
        {.id = kCmdCut, .isEnabled = HasSelection, .run = Cut, .texts = {.nothingThere = "Вырезать нечего"}},
        {.id = kCmdCopy, .isEnabled = HasSelection, .run = Copy, .texts = {.nothingThere = "Копировать нечего"}},
        {.id = kCmdPaste, .isEnabled = CanPaste, .run = Paste, .texts = {.nothingThere = "Вставлять нечего"}},
        {.id = kCmdSelectAll,
         .isEnabled = CanSelectMore,
         .run = SelectAll,
         .texts = {"Выбрать все", "Выбирать нечего", "Все объекты уже выбраны"}},
        {.id = kCmdDelete, .isEnabled = HasSelection, .run = RemoveSelected, .texts = {"Удалить", "Удалять нечего"}},
        {.id = kCmdSelectTool,
         .isEnabled = HasComposition,
         .run = EndEditMode,
         .isChecked = [](const MVEditorSession& session) { return session.GetTool() == MVTool::Select; },
         .texts = {"Выбрать"}},
        {.id = kCmdFinishShape,
         .run =
             [](MVEditorSession& session) {
                 if (session.GetScene() && FindEditedShape(*session.GetScene())) EndEditMode(session);
             }},
    };
}
