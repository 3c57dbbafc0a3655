/*
 * Carries out the items of an object's context menu for the object whose serial the target holds.
 * Items with a dialog read the present value, let the user change it and pass the new one to a
 * command such as RenameObject or SetObjectSpeed. Other items open an MVEdit under an undo name
 * and change the selection, the keys or the parent themselves. The target keeps a serial and no
 * pointer, so the object can be looked up again after a dialog, and that lookup may find nothing.
 * Object properties are read at object time, which GetLocalTime derives from the composition's
 * current time.
 */
#include "editor_dialogs/object_menu_actions.h"

#include <algorithm>

#include "dialogs/file_panels.h"
#include "dialogs/text_input_dialog.h"
#include "editor/commands/edit_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/edit.h"
#include "editor/messages.h"
#include "editor/slides/slides.h"
#include "editor/write_value.h"
#include "editor_dialogs/fill/shape_fill.h"
#include "editor_dialogs/speed_dialog.h"
#include "editor_dialogs/time_dialogs.h"
#include "model/shape_object.h"
#include "model/text_object.h"
#include "model/time_math.h"

namespace {

constexpr char kChangeColor[] = "Изменить цвет";

void SelectPart(const MVMenuTarget& target, MVSelectionMode mode, const char* undoName) {
    MVEdit edit(target.session, undoName);
    edit.ChangeSelection().SelectObject(*target.Find(), mode);
}

// The proposed colour is the fill at the object's current local time, so an animated fill starts
// from the colour it has at that moment. `text` is read only before the dialog. Afterwards the
// object is looked up again by serial, and the choice is dropped if it is gone or no longer a
// text.
void AskForTextColor(const MVMenuTarget& target, const MVObjectText& text) {
    const LGuiColor before = text.GetFillColor().GetValueAtTime(target.GetLocalTime()).ToGuiColor();
    LGuiColor chosen = before;
    if (!ChooseColor(target.window, chosen) || chosen == before) return;
    auto* const changed = As<MVObjectText>(target.Find());
    if (!changed) return;
    MVEdit edit(target.session, kChangeColor);
    MVSourceComposition& composition = *target.session.GetComposition();
    composition.SetEditedProperty(&changed->GetFillColor());
    composition.SelectObject(*changed, MVSelectionMode::Fill);
    WriteValueOfListed(edit, composition, *changed, changed->GetFillColor(), MVColor::FromGuiColor(chosen));
}

}  // namespace

MVObject* MVMenuTarget::Find() const { return session.FindObject(serial); }
// Needs an existing object. After a dialog, check Find first.
double MVMenuTarget::GetLocalTime() const { return Find()->GetLocalTime(session.GetComposition()->currentTime); }

void AskForName(const MVMenuTarget& target) {
    std::string name = target.Find()->GetName();
    // The dialog edits `name` in place, and the command takes the serial, so no object pointer is
    // held while the dialog is open.
    if (RenameObjectDialog(target.window, name)) RenameObject(target.session, target.serial, name);
}

void AskForDuration(const MVMenuTarget& target) {
    const int64_t before = GetObjectDuration(target.session, *target.Find());
    auto duration = RunTimecodeDialog(target.window,
                                      {.title = "Редактировать длительность объекта",
                                       .helpTopic = "object_duration",
                                       .minimum = 1,
                                       .frameRate = target.session.GetComposition()->format.frameRate},
                                      before);
    MVObject* const object = target.Find();
    // Cancelling, confirming the old value and losing the object all end here, before any command
    // runs.
    if (!duration || *duration == before || !object) return;
    const bool isPaused = object->stillFrom > 0 && !target.session.showsStoryboard;  // until its words end
    if (object->GetSourceDuration() > 0 && !isPaused) {                              // not longer than the source
        // The limit is what remains of the full duration after the in point. With a full duration
        // of 10000 and an in point of 4000, a request for 8000 becomes 6000. If the in point lies
        // at or past the end, the limit is 1, so the duration never drops to 0 or below.
        duration = std::min(*duration, std::max<int64_t>(object->GetFullDuration() - object->inPoint, 1));
    }
    SetObjectDuration(target.session, target.serial, *duration);
}

void AskForSpeed(const MVMenuTarget& target) {
    const double before = target.Find()->speed;
    const auto speed = RunSpeedChangeDialog(target.window, before);
    // If the user confirms without a change, the dialog returns the very factor it was given, and
    // no command runs.
    if (speed && !IsSame(*speed, before)) SetObjectSpeed(target.session, target.serial, *speed);
}

void AskForFill(const MVMenuTarget& target) {
    target.session.GetPlayback().Stop();  // the fill belongs to the time at which the dialog was opened
    if (const auto* text = As<MVObjectText>(target.Find())) return AskForTextColor(target, *text);
    AskForShapeFill(target.session, target.serial, target.window, kChangeColor);
}

void AskForSource(const MVMenuTarget& target) {
    target.session.requests.Send(editor::ReplaceObjectSource{target.serial});
}

void DeleteMenuObject(const MVMenuTarget& target) { DeleteObjects(target.session, {target.serial}, "Удалить объект"); }

void EditText(const MVMenuTarget& target) { SelectPart(target, MVSelectionMode::Text, "Редактировать текст"); }
void EditShape(const MVMenuTarget& target) { SelectPart(target, MVSelectionMode::Vertices, "Редактировать фигуру"); }
void EditMasks(const MVMenuTarget& target) {
    MVEdit edit(target.session, "Редактировать маски");
    MVSourceComposition& composition = edit.ChangeSelection();
    composition.SelectObject(*target.Find(), MVSelectionMode::Masks);
    composition.KeepObjects();  // Delete is then for their vertices
    for (MVMask& mask : target.Find()->GetMasks().Masks()) mask.selected = true;
}

// Makes one position key the only selected key. A key that FindKeyInFrame reports for the current
// time is reused, so an edit is opened only when a key has to be created.
void AddPositionKey(const MVMenuTarget& target) {
    MVSourceComposition& composition = *target.session.GetComposition();
    MVObject& object = *target.Find();
    MVPointParameter& position = object.GetTransform().GetPosition();
    MVKey* key = FindKeyInFrame(composition, object, position, composition.currentTime);
    if (!key) {
        // This edit covers just the creation of the key and ends with the block. The selection
        // changes below are outside it and are announced by Notify instead.
        MVEdit edit(target.session, "Добавить ключ анимации");
        edit.Change(object);
        key = &AddKeyOnWay(position, target.GetLocalTime());
        position.UpdateKeyHandles(*key);
    }
    // Must come before the key is marked, or the mark would be cleared as well.
    composition.DeselectAllKeys();
    composition.KeepObjects();
    key->Set(MVKey::Selected);
    composition.SetEditedProperty(&position);
    target.session.Notify({MVChange::Selection, target.serial});
    target.session.requests.Send(editor::UnfoldObjectRows{target.serial});
    target.session.requests.Send(editor::ShowAnimationHint{});
}

void CentreAnchor(const MVMenuTarget& target) {
    MVEdit edit(target.session, "Точка привязки центра");
    MVObject& object = edit.Change(*target.Find());
    const MVFinishedText finished(object);
    MVTransform& transform = object.GetTransform();
    MVPointParameter& position = transform.GetPosition();
    if (!target.session.showsStoryboard) return object.CentreAnchor(target.GetLocalTime());
    // The keys along the arc of a turn would be slides, too. It goes straight to its next pose.
    FollowKeys(position, transform.GetRotation());
    FollowKeys(position, transform.GetScale());
    // Taken after FollowKeys, so that keys the position gained from rotation and scale count as
    // poses. The vector owns its copies, because CentreAnchor may change the list they come from.
    const auto before = position.Keys();
    std::vector<MVPointParameter::Key> poses(before.begin(), before.end());
    object.CentreAnchor(target.GetLocalTime());
    // An equal count means there are no extra keys to remove. If 3 poses became 7 keys, the 3 old
    // times stay, take their values from the new path, and replace the 7.
    if (position.Keys().size() == poses.size()) return;
    // Reads the new path, so it has to finish before ReplaceKeys discards that path.
    for (MVPointParameter::Key& pose : poses) pose.value = position.GetValueAtTime(pose.time);
    position.ReplaceKeys(std::move(poses));
}

void AssignParent(const MVMenuTarget& target, MVSerial parentSerial) {
    MVTransform& transform = target.Find()->GetTransform();
    MVObject* const parentObject = target.session.FindObject(parentSerial);
    MVTransform* const parent = parentObject ? &parentObject->GetTransform() : nullptr;
    // An object can't be its own parent or the child of something below it. If B is attached to A,
    // choosing B as the parent of A is refused, since it would close a loop.
    const bool isCircle = parent && (parent == &transform || parent->IsBelow(transform));
    // Choosing the present parent again also ends here, as does removing a parent where there is
    // none, so neither opens an edit.
    if (parent == transform.GetParentTransform() || isCircle) return;
    MVEdit edit(target.session, "Назначить родительский объект");
    edit.ChangeComposition();
    AttachObject(target.session, edit, *target.Find(), parent);
}
