/*
 * Carries out what the buttons and menus of a property line ask for. Menu items that concern one
 * object look it up by its serial only when they run, as it may have gone since the menu was made.
 * Keys hold object time, while the current time is composition time, so an object's origin is
 * added before frames are compared. Commands that change keys do so within a named MVEdit, while
 * GoToKey only moves the time and the selection, and notifies the session itself.
 */
#include "timeline/keys/key_commands.h"

#include <algorithm>

#include "editor/commands/selection_commands.h"
#include "editor/edit.h"
#include "editor/slides/slide_objects.h"
#include "editor/write_value.h"
#include "gui/input/menu.h"
#include "model/time_math.h"

namespace {

// With an origin of 2000, a key at 400 lies at 2400 in the composition, which is frame 60 at 25
// frames per second.
int64_t GetFrame(const MVSourceComposition& composition, const MVObject& object, double keyTime) {
    return FrameAt(static_cast<double>(object.origin) + keyTime, composition.format.frameRate);
}
int64_t GetCurrentFrame(const MVSourceComposition& composition) {
    return FrameAt(static_cast<double>(composition.currentTime), composition.format.frameRate);
}

// Selects the object whose keys have changed. The editing of its text or path goes on.
void SelectOwner(MVSourceComposition& composition, MVObject& object, const MVAnimationBase& parameter) {
    composition.SetEditedProperty(&parameter);
    const bool isEdited = composition.GetEditedObject() == &object;
    composition.SelectObject(object, isEdited ? composition.GetSelectionMode() : MVSelectionMode::Object);
    composition.KeepObjects();
}

// Calls `change` for each selected key of the object.
template <class Change>
void ChangeSelectedKeys(MVEditorSession& session, MVSerial serial, const char* undoName, Change change) {
    MVObject* const object = session.FindObject(serial);
    if (!object) return;
    MVEdit edit(session, undoName);
    for (MVAnimationBase* parameter : CollectParameters(*object)) {
        for (MVKey& key : parameter->KeyList()) {
            if (!key.Has(MVKey::Selected)) continue;
            // Called only once a selected key is found, so an object without one isn't reported as
            // changed.
            edit.Change(*object);
            change(*parameter, key);
        }
    }
}

void DeleteSelectedKeys(MVEditorSession& session) {
    if (!session.GetComposition() || !session.GetComposition()->HasSelectedKeys()) return;
    MVEdit edit(session, "Удалить выбранные ключи анимации");
    // Goes to the overload that takes a composition, not back to this function.
    DeleteSelectedKeys(edit.ChangeComposition(MVChange::Object));
}

void ClearAnimation(MVEditorSession& session, const MVTimelineLine& line) {
    MVObject* const object = session.FindObject(line.row.object);
    MVAnimationBase* const parameter = FindParameter(object, line);
    if (!parameter || !parameter->HasKeys()) return;
    // DropKeys takes object time, as the keys do, so the current time is converted first.
    const double time = object->GetLocalTime(session.GetComposition()->currentTime);
    MVEdit edit(session, "Очистить анимацию");
    edit.Change(*object);
    VisitParameter(*parameter, [=](auto& typed) { typed.DropKeys(time); });
}

// The items of both menus that change how the selected keys of the object are joined.
void AddKeyItems(LMenu& menu, MVEditorSession& session, MVSerial serial) {
    MVObject* const object = session.FindObject(serial);
    // If the object is gone or has no selected keys, the items are still listed, but disabled.
    const bool hasKeys = object && std::ranges::any_of(CollectParameters(*object), &MVAnimationBase::HasSelectedKeys);
    // The inner function outlives this call, so it holds copies of the serial and the mode. The
    // session is held by reference and must outlive the menu.
    const auto setMode = [&session, serial](MVHandleMode mode) {
        return [=, &session] {
            ChangeSelectedKeys(session, serial, "Изменить тип интерполяции",
                               [=](MVAnimationBase& owner, MVKey& key) { owner.SetKeyHandleMode(key, mode); });
        };
    };
    const auto ease = [&session, serial] {
        ChangeSelectedKeys(session, serial, "Ускорение/замедление",
                           [](MVAnimationBase& owner, MVKey& key) { owner.SetEaseHandles(key); });
    };
    menu.AddSeparator();
    menu.Add("Ускорение/замедление", ease).enabled = hasKeys;
    LMenu modes;
    modes.Add("Линейн.", setMode(MVHandleMode::Linear)).enabled = hasKeys;
    modes.Add("Кривая Безье", setMode(MVHandleMode::Automatic)).enabled = hasKeys;
    menu.AddSubmenu(modes, "Интерполяция");
}

}  // namespace

// Relies on key times in ascending order: `previous` is overwritten until the last key before the
// current frame, and the first key after it ends the loop. At 25 frames per second and a current
// time of 1000, keys at 800, 1000 and 1400 lie in frames 20, 25 and 35, which gives previous 800,
// isOnKey and next 1400.
MVKeysAround FindKeysAround(const MVSourceComposition& composition, const MVObject& object,
                            const MVAnimationBase& parameter) {
    MVKeysAround around;
    const int64_t now = GetCurrentFrame(composition);
    for (const double keyTime : parameter.CopyKeyTimes()) {
        const int64_t frame = GetFrame(composition, object, keyTime);
        // The start of the frame rather than the key's own time, so that GoToKey lands on a frame.
        const int64_t time = TimeOfFrame(frame, composition.format.frameRate);
        if (time < 0 || time > composition.duration) continue;  // the current time can't go there
        if (frame < now) {
            around.previous = time;
        } else if (frame == now) {
            around.isOnKey = true;
        } else {
            around.next = time;
            break;
        }
    }
    return around;
}

void GoToKey(MVEditorSession& session, const MVTimelineLine& line, bool forward) {
    MVSourceComposition& composition = *session.GetComposition();
    MVObject* const object = composition.FindObject(line.row.object);
    MVAnimationBase* const parameter = FindParameter(object, line);
    if (!parameter) return;
    const MVKeysAround keys = FindKeysAround(composition, *object, *parameter);
    const auto& time = forward ? keys.next : keys.previous;
    // Without a key on that side nothing happens, and playback goes on.
    if (!time) return;
    // Playback stops first, or it could carry the current time on from the key.
    session.GetPlayback().Stop();
    session.SetCurrentTime(*time);
    SelectOwner(composition, *object, *parameter);
    // Frames of less than 2 ms, as a damaged project may have them, can't be told apart by whole milliseconds.
    if (MVKey* const key = FindKeyInFrame(composition, *object, *parameter, *time)) key->Set(MVKey::Selected);
    session.Notify({MVChange::Selection});
}

void AddKeyAt(MVEditorSession& session, MVObject& object, MVAnimationBase& parameter, int64_t time) {
    MVSourceComposition& composition = *session.GetComposition();
    // The track is slightly longer than the composition, at both ends.
    time = std::clamp<int64_t>(time, 0, composition.duration);
    // Sought only after the clamp, so that a click just beyond the end finds a key in the last
    // position: with a duration of 10000, a click at 10030 counts as 10000.
    MVKey* key = FindKeyInFrame(composition, object, parameter, time);
    MVEdit edit(session, key ? "Выбрать ключ анимации" : "Добавить ключ анимации");
    if (!key) {
        if (!parameter.HasKeys()) StartWriting(edit, composition, object, parameter);  // copied slides stay as they are
        edit.Change(object);
        // The time is converted to object time here. The reference that AddKeyOnWay returns is
        // kept, as the key is still to be selected below.
        key = &AddKeyOnWay(parameter, object.GetLocalTime(time));
        parameter.UpdateKeyHandles(*key);
    } else if (!key->Has(MVKey::Selected)) {
        // An existing key stays as it is, so only the selection changes, and not even that if the
        // key is selected already.
        edit.ChangeSelection();
    }
    composition.DeselectAllVertices();
    SelectOwner(composition, object, parameter);
    // Set after the two calls above, so that nothing they deselect can include this key.
    key->Set(MVKey::Selected);
    session.SetCurrentTime(time);
}

void ToggleKey(MVEditorSession& session, const MVTimelineLine& line) {
    MVSourceComposition& composition = *session.GetComposition();
    MVObject* const object = composition.FindObject(line.row.object);
    MVAnimationBase* const parameter = FindParameter(object, line);
    if (!parameter || !parameter->allowsKeys) return;
    if (!FindKeysAround(composition, *object, *parameter).isOnKey) {
        ShowSlideOf(session, *object);
        // AddKeyAt begins an edit of its own, so this returns before the one for removal is made.
        return AddKeyAt(session, *object, *parameter, composition.currentTime);
    }
    MVEdit edit(session, "Удалить ключ анимации");
    edit.Change(*object);
    // Several keys can lie in one frame, such as 1000 and 1010 at 25 frames per second, and the
    // button must remove them all to turn off. The search starts anew each time, since a removed
    // key's pointer can't be used again.
    while (const MVKey* key = FindKeyInFrame(composition, *object, *parameter, composition.currentTime)) {
        parameter->RemoveKey(*key);
    }
    SelectOwner(composition, *object, *parameter);
}

// The first two items need no enabled state here, as their commands check for themselves whether
// there is anything to remove.
LMenu MakeKeyMenu(MVEditorSession& session, const MVTimelineLine& line) {
    LMenu menu;
    menu.Add("Удалить выбранные ключи анимации", [&session] { DeleteSelectedKeys(session); });
    menu.Add("Очистить анимацию", [&session, line] { ClearAnimation(session, line); });
    AddKeyItems(menu, session, line.row.object);
    return menu;
}

LMenu MakePropertyMenu(MVEditorSession& session, const MVTimelineLine& line, int64_t time) {
    // Serves only to enable the items while the menu is built; the commands search again.
    const MVAnimationBase* const parameter = FindParameter(session.FindObject(line.row.object), line);
    const auto addKey = [&session, line, time] {
        MVObject* const object = session.FindObject(line.row.object);
        // `time` is that of the click which opened the menu, even if the current time has moved
        // since.
        if (MVAnimationBase* const found = FindParameter(object, line)) AddKeyAt(session, *object, *found, time);
    };
    LMenu menu;
    // Integer properties get this item disabled even if they allow keys.
    menu.Add("Добавить новый ключ анимации", addKey).enabled =
        parameter && parameter->allowsKeys && line.editor != MVPropertyEditor::Integer;
    menu.Add("Очистить анимацию", [&session, line] { ClearAnimation(session, line); }).enabled =
        parameter && parameter->HasKeys();
    AddKeyItems(menu, session, line.row.object);
    return menu;
}
