// Commands that change the active composition, and undo.
#include <algorithm>
#include <cmath>
#include <utility>

#include "app/command_tables.h"
#include "app/main_window.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "dialogs/command_link_dialog.h"
#include "dialogs/message_box.h"
#include "dialogs/text_input_dialog.h"
#include "model/shape_object.h"
#include "model/text_object.h"
#include "project/project_items.h"

namespace {

constexpr int64_t kTypingPause = 1000;  // milliseconds; after a longer one a new undo step begins

// Gives the vertices only while a shape is being edited by its vertices, and null otherwise. The
// cast relies on the type test just before it.
MVVertexPath* FindEditedShape(const MVSourceComposition& scene) {
    MVObject* const object = scene.GetEditedObject();
    const bool isShape = object && object->Type() == MVNodeType::ShapeObject;
    return isShape && scene.GetSelectionMode() == MVSelectionMode::Vertices
               ? &static_cast<MVObjectShape*>(object)->GetVertexPath()
               : nullptr;
}

// Unlike vertices, masks are found on an object of any type. The two finders ask for different
// selection modes, so at most one of them gives a result.
MVMaskList* FindEditedMasks(const MVSourceComposition& scene) {
    MVObject* const object = scene.GetEditedObject();
    return object && scene.GetSelectionMode() == MVSelectionMode::Masks ? &object->GetMasks() : nullptr;
}

}  // namespace

// Undo

void MainDialog::RecordUndoStep(const std::string& name) {
    PostponeRecovery();
    // With 0 here, the time since the last input exceeds the typing pause, so TextTyped opens a
    // new step at the next key.
    lastTextInputTime_ = 0;  // what is typed from now on is a step of its own
    // The commands here call this before they change anything, so the snapshot holds the state to
    // return to. If it can't be taken, the user is told and the command still goes on.
    if (!undo_.PushSnapshot(name, project_, &controls_)) {
        infoBar_.Show("Не удалось сохранить состояние проекта: это действие нельзя будет отменить");
    }
    SetModified(true);
    UpdateControls();
}

void MainDialog::Undo() { Restore(&MVManagerUndo::Undo); }
void MainDialog::Redo() { Restore(&MVManagerUndo::Redo); }

// The project goes back, the user's view of it stays.
void MainDialog::Restore(bool (MVManagerUndo::*step)(MVProject&, MVClipboard&, MVProjectUi*)) {
    // Used only up to the step. Restoring may replace the compositions, so the zoom is copied out
    // and the active composition is asked for again afterwards.
    const MVSourceComposition* const before = project_.GetActiveComposition();
    const double zoom = before ? before->viewZoom : 1;
    // After a failure nothing below runs, so the project is not marked as modified and the
    // captions stay.
    if (!(undo_.*step)(project_, clipboard_, &controls_)) {
        return ShowError(this, "Не удалось прочитать сохраненное состояние проекта");
    }
    if (MVSourceComposition* scene = project_.GetActiveComposition(); scene && scene->viewZoom > 0) {
        // Puts the current zoom in and gets the restored one back, then scales the offset by their
        // ratio. With zoom 2 now and 1 in the snapshot, an offset of 10, 20 becomes 20, 40. The
        // test for a zoom above zero guards this division.
        const double change = zoom / std::exchange(scene->viewZoom, zoom);
        scene->viewOffset = {scene->viewOffset.x * change, scene->viewOffset.y * change};
    }
    lastTextInputTime_ = 0;
    UpdateUndoCaptions();
    SetModified(true);
    ProjectChanged();
}

void MainDialog::SetCaption(int command, const std::string& caption) {
    menu_.SetItemTitle(command, caption);
    toolBar_.SetCommandTooltip(command, caption);
}

void MainDialog::UpdateUndoCaptions() {
    menu_.SetItemTitle(kCmdUndo, undo_.GetUndoCaption());
    menu_.SetItemTitle(kCmdRedo, undo_.GetRedoCaption());
    // Menu titles are set in any case, tooltips only while there is a step to name. Otherwise the
    // button keeps its last text.
    if (undo_.CanUndo()) toolBar_.SetCommandTooltip(kCmdUndo, undo_.GetUndoCaption());
    if (undo_.CanRedo()) toolBar_.SetCommandTooltip(kCmdRedo, undo_.GetRedoCaption());
}

// Clipboard

void MainDialog::Cut() {
    // Copying has to come first, as the selection is gone after the removal. The undo step is
    // recorded by whichever removal takes effect.
    Copy();
    RemoveSelected();
}

void MainDialog::Copy() { clipboard_.Copy(project_.GetActiveComposition()); }
void MainDialog::Paste() { clipboard_.Paste(project_.GetActiveComposition()); }

void MainDialog::UpdateClipboardCaptions() {
    const MVSourceComposition* const scene = project_.GetActiveComposition();
    if (IsMet(Need::Selection)) {
        SetCaption(kCmdCopy, FormatString("Копировать выбранный %s в буфер обмена", clipboard_.GetCopyNoun(scene)));
    } else {
        // Only the menu goes back to the plain word; the tooltip is left as it was.
        menu_.SetItemTitle(kCmdCopy, "Копировать");
    }
    if (IsMet(Need::CopiedItem)) {
        SetCaption(kCmdPaste, FormatString("Вставить %s из буфера обмена",
                                           clipboard_.CanPasteProperties(scene) ? "свойства" : "объектов"));
    } else {
        menu_.SetItemTitle(kCmdPaste, "Вставить");
    }
}

// Selecting

bool MainDialog::CanSelectMore() const {
    const MVSourceComposition* const scene = project_.GetActiveComposition();
    if (!scene) return false;
    // Asks in the same order as SelectAll: vertices, then masks, then objects. Both must keep this
    // order, or the answer would be about something other than what the command selects.
    if (const MVVertexPath* shape = FindEditedShape(*scene)) return !shape->AreAllVerticesSelected();
    if (const MVMaskList* masks = FindEditedMasks(*scene)) return !masks->AreAllVerticesSelected();
    // In any other mode, such as effects, the answer is no. It is also no for a scene without
    // objects, as any_of is false for an empty range.
    return scene->GetSelectionMode() == MVSelectionMode::Object &&
           std::ranges::any_of(scene->Objects(), [](const MVObject& object) { return !object.selected; });
}

// Needs an active composition; CanSelectMore answers false when there is none. Each branch names
// its own undo step and records it before touching the selection.
void MainDialog::SelectAll() {
    MVSourceComposition* const scene = project_.GetActiveComposition();
    if (MVVertexPath* shape = FindEditedShape(*scene)) {
        RecordUndoStep("Выбрать все вершины формы");
        shape->SelectAllVertices(true);
    } else if (MVMaskList* masks = FindEditedMasks(*scene)) {
        RecordUndoStep("Выбрать все вершины маски");
        masks->SelectAllVertices();
    } else {
        RecordUndoStep("Выбрать все объекты");
        // Leaves the object being edited and returns to object mode before the marks are set, so
        // that they count as a selection of objects.
        scene->SetEditedObject(nullptr, MVSelectionMode::Object);
        for (MVObject& object : scene->Objects()) object.selected = true;
    }
    ProjectChanged(true);
}

void MainDialog::EndEditMode() {
    MVSourceComposition* const scene = project_.GetActiveComposition();
    MVObject* const edited = scene->GetEditedObject();
    // With nothing to leave, no undo step is made.
    if (!edited || scene->GetSelectionMode() == MVSelectionMode::Object) return;
    RecordUndoStep("Завершить редактирование");
    scene->SelectObject(*edited);
    ProjectChanged(true);
}

// Deleting

// The smallest thing that is selected.
void MainDialog::RemoveSelected() {
    // The chain stops at the first function that returns true, and each does so only after
    // recording its step. One call therefore removes one kind of thing and makes at most one undo
    // step. The order, from keys to whole objects, keeps an object from being deleted while a part
    // of it is meant.
    RemoveSelectedKeys() || RemoveMasks() || RemoveEffects() || RemoveSelectedObjects();
}

bool MainDialog::RemoveSelectedKeys() {
    MVSourceComposition* const scene = project_.GetActiveComposition();
    if (!scene || !scene->HasSelectedKeys()) return false;
    RecordUndoStep("Удалить ключи анимации");
    scene->DeleteSelectedKeys();
    ProjectChanged();
    return true;
}

bool MainDialog::RemoveMasks() {
    MVSourceComposition* const scene = project_.GetActiveComposition();
    MVMaskList* const masks = scene ? FindEditedMasks(*scene) : nullptr;
    if (!masks) return false;
    RecordUndoStep("Удалить маски");
    masks->DeleteSelectedMasks();
    // The edited object is certain to exist here, because its masks were found through it.
    // Selecting it as a whole ends the editing of masks.
    scene->SelectObject(*scene->GetEditedObject());
    ProjectChanged();
    return true;
}

bool MainDialog::RemoveEffects() {
    MVSourceComposition* const scene = project_.GetActiveComposition();
    MVObject* const object = scene ? scene->GetEditedObject() : nullptr;
    if (!object || scene->GetSelectionMode() != MVSelectionMode::Effects) return false;
    MVEffectList& effects = object->GetEffects();
    const auto all = effects.Effects();
    // An empty list counts as nothing done, which gives RemoveSelectedObjects its turn.
    if (all.empty()) return false;
    // Looks for the first selected effect only. With the second of three selected, just that one
    // goes; with none selected, all three do. The search comes before the undo step because the
    // step's name depends on it.
    const auto selected = std::ranges::find_if(all, &MVEffect::selected);
    RecordUndoStep(selected == all.end() ? "Удалить эффекты" : "Убрать эффект");
    if (selected == all.end()) {
        effects.RemoveChildren();
    } else {
        effects.TakeChild(*selected);
    }
    ProjectChanged();
    return true;
}

bool MainDialog::RemoveSelectedObjects() {
    MVSourceComposition* const scene = project_.GetActiveComposition();
    if (!scene || scene->GetSelectedObjects().empty()) return false;
    RecordUndoStep("Удалить объекты");
    scene->DeleteSelectedObjects();
    ProjectChanged();
    return true;
}

// What panes ask for

void MainDialog::MoveObjectInStack(MVSerial serial, bool up, bool withinSiblings) {
    MVSourceComposition* const scene = project_.GetActiveComposition();
    // The serial is looked up in the active composition only. If the object is no longer there,
    // the request is dropped without an undo step.
    const MVObject* const object = scene ? scene->FindObject(serial) : nullptr;
    if (!object) return;
    RecordUndoStep(up ? "Переместить объект вверх" : "Переместить объект вниз");
    if (withinSiblings) {
        up ? scene->MoveObjectForward(*object, true) : scene->MoveObjectBackward(*object, true);
    } else {
        up ? scene->MoveObjectUp(*object) : scene->MoveObjectDown(*object);
    }
    ProjectChanged();
}

void MainDialog::ChangeCompositionDuration(MVSerial composition, int64_t duration) {
    // Searches the whole project, so the composition need not be the active one.
    MVSourceComposition* const scene = project_.FindComposition(composition);
    if (!scene) return;
    RecordUndoStep("Изменить продолжительность композиции");
    SetCompositionDuration(project_, *scene, duration);
    ProjectChanged();
}

void MainDialog::RemoveObject(MVSerial serial) {
    MVSourceComposition* const scene = project_.GetActiveComposition();
    const MVObject* const object = scene ? scene->FindObject(serial) : nullptr;
    if (!object) return;
    scene->DeleteObject(*object);
    ProjectChanged();
}

void MainDialog::TextTyped(MVSerial serial, const std::string& typed) {
    MVSourceComposition* const scene = project_.GetActiveComposition();
    MVObject* const object = scene ? scene->FindObject(serial) : nullptr;
    if (!object || object->Type() != MVNodeType::TextObject) return;
    const int64_t now = Now();
    // The pause is measured from the last input, not from the start of the step. Input at 5000,
    // 5600 and 6500 makes one step, and input at 7600 begins another, as 1100 is more than the
    // pause.
    if (now - lastTextInputTime_ > kTypingPause) RecordUndoStep("Ввод текста");
    // Must follow RecordUndoStep, which resets this time to 0. Set earlier, it would be lost, and
    // the next input would begin a new step each time.
    lastTextInputTime_ = now;

    auto& text = static_cast<MVObjectText&>(*object);
    // Keys are timed from the object's origin: at scene time 1500, an object with origin 400 is
    // asked for its value at 1100.
    const auto time = static_cast<double>(scene->currentTime - object->origin);
    // Starts from the value in force at this moment and replaces only its text, so whatever else
    // the value carries goes over into the new one.
    MVString value = text.GetText().GetValueAtTime(time);
    value.SetText(typed);
    // Clears the old selection first, so that of all keys only the one just written ends up
    // selected. There may be no key to select, hence the test for null.
    scene->DeselectAllKeys();
    if (auto* key = text.GetText().SetValueAtTime(value, time)) key->Set(MVKey::Selected);
    // Until the object has a name of its own, it goes by the first line of its text. The qualified
    // call reaches the base class's SetName even if the text object overrides it.
    if (!text.customName) text.MVObject::SetName(std::string(FirstLine(typed)));
    ObjectChanged(serial);
}

void MainDialog::Rename() {
    MVSourceComposition* const scene = project_.GetActiveComposition();
    const std::vector<MVObject*> selected = scene ? scene->GetSelectedObjects() : std::vector<MVObject*>();
    if (selected.size() != 1) return;
    // The serial is kept instead of the pointer, which may no longer be valid once the dialog has
    // closed.
    const MVSerial serial = selected[0]->Serial();
    std::string name = selected[0]->GetName();
    if (!RenameObjectDialog(this, name)) return;
    MVObject* const object = project_.FindObject(serial);  // anything may have happened meanwhile
    // An object that has vanished or a name that is unchanged leaves no undo step behind.
    if (!object || name == object->GetName()) return;
    RecordUndoStep("Переименовать объект");
    object->SetName(name);
    ProjectChanged(true);
}

void MainDialog::TogglePreviousKeyOverlay() {
    MVSourceComposition* const scene = project_.GetActiveComposition();
    if (!scene) return;
    scene->previousKeyOverlay = !scene->previousKeyOverlay;
    ProjectChanged(true);
}

bool MainDialog::ShowNextComposition() {
    const auto& all = project_.compositions;
    const auto active =
        std::ranges::find(all, project_.activeComposition, [](const auto& each) { return each->Serial(); });
    if (all.size() < 2 || active == all.end()) return true;
    // Behind the last comes the first: with three compositions and the third active, this gives
    // the first. Only the serial is kept, which stays usable after the snapshot.
    const MVSerial next = (active + 1 == all.end() ? all.front() : *(active + 1))->Serial();
    RecordUndoStep("Переключить активную композицию");
    // Playback is stopped while the old composition is still the active one.
    player_.Stop();
    project_.activeComposition = next;
    ProjectChanged(true);
    return true;
}

// The ids of the choices are commands themselves, so the one chosen can be passed on without
// translation.
void MainDialog::ShowToolNeedsProject(const std::string& tool) {
    LCommandLinkDialog dialog{
        .title = "Morvane",
        .message = tool + " Отключено",
        .detail = FormatString("Откройте существующий проект или создайте новый проект, чтобы использовать инструмент "
                               "«%s».",
                               tool),
        .choices = {{kCmdNewProjectButton, "Новый проект", "Создать новый пустой проект"},
                    {kCmdAddMediaObject, "Добавить файлы", "Добавить видео, фото или аудио файлы"},
                    {kCmdOpenProjectButton, "Открыть проект", "Открыть существующий проект"}}};
    // Choices whose command the editor doesn't know are taken out here, unlike in menus, where
    // they stay and are greyed.
    std::erase_if(dialog.choices, [](const LCommandLink& choice) { return !IsKnown(choice.id); });
    // Only a positive result is a command; any other starts nothing. The command is queued and not
    // carried out from within this function.
    if (const int chosen = dialog.DoModal(this); chosen > 0) QueueCommand(chosen);
}
