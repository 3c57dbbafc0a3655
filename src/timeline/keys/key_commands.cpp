#include "timeline/keys/key_commands.h"

#include <algorithm>

#include "editor/edit.h"
#include "gui/input/menu.h"
#include "model/time_math.h"
#include "timeline/keys/key_drag.h"

namespace {

constexpr MenuTableRow kKeyItems[] = {
    {MVKeyCommand::Ease, "Ускорение/замедление"},
    OpenSubmenu("Интерполяция"),
    {MVKeyCommand::Linear, "Линейн."},
    {MVKeyCommand::Bezier, "Кривая Безье"},
    kCloseSubmenu,
};

int64_t GetFrame(const MVSourceComposition& composition, const MVObject& object, double keyTime) {
    return FrameAt(static_cast<double>(object.origin) + keyTime, composition.format.frameRate);
}
int64_t GetCurrentFrame(const MVSourceComposition& composition) {
    return FrameAt(static_cast<double>(composition.currentTime), composition.format.frameRate);
}

// Selects only this key, and its object and parameter with it.
void MarkKey(MVSourceComposition& composition, MVObject& object, const MVAnimationBase& parameter, MVKey& key) {
    composition.DeselectAllVertices();
    if (!key.Has(MVKey::Selected)) composition.DeselectAllKeys();
    key.Set(MVKey::Selected);
    composition.SetEditedProperty(&parameter);
    composition.SelectObject(object, composition.GetSelectionMode());
}

MVKey* FindKeyInFrame(const MVSourceComposition& composition, const MVObject& object, MVAnimationBase& parameter,
                      int64_t frame) {
    for (MVKey& key : parameter.KeyList()) {
        if (GetFrame(composition, object, key.time) == frame) return &key;
    }
    return nullptr;
}

// Calls `change` for each selected key of the object.
template <class Change>
void ChangeSelectedKeys(MVEditorSession& session, MVObject& object, const char* undoName, Change change) {
    MVEdit edit(session, undoName);
    for (MVAnimationBase* parameter : CollectParameters(object)) {
        for (MVKey& key : parameter->KeyList()) {
            if (!key.Has(MVKey::Selected)) continue;
            edit.Change(object);
            change(*parameter, key);
        }
    }
}

bool HasSelectedKeysIn(MVObject& object) {
    return std::ranges::any_of(CollectParameters(object), &MVAnimationBase::HasSelectedKeys);
}

}  // namespace

MVKeysAround FindKeysAround(const MVSourceComposition& composition, const MVObject& object,
                            const MVAnimationBase& parameter) {
    MVKeysAround around;
    const int64_t now = GetCurrentFrame(composition);
    for (const double keyTime : parameter.CopyKeyTimes()) {
        const int64_t frame = GetFrame(composition, object, keyTime);
        const int64_t time = TimeOfFrame(frame, composition.format.frameRate);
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
    const MVSourceComposition& composition = *session.GetComposition();
    const MVObject* const object = composition.FindObject(line.row.object);
    const MVAnimationBase* const parameter = FindParameter(object, line);
    if (!parameter) return;
    const MVKeysAround keys = FindKeysAround(composition, *object, *parameter);
    if (const auto& time = forward ? keys.next : keys.previous) session.SetCurrentTime(*time);
}

void AddKeyAt(MVEditorSession& session, MVObject& object, MVAnimationBase& parameter, int64_t time) {
    MVSourceComposition& composition = *session.GetComposition();
    // The track is slightly longer than the composition, at both ends.
    time = std::clamp<int64_t>(time, 0, composition.duration);
    const int64_t frame = FrameAt(static_cast<double>(time), composition.format.frameRate);
    MVKey* key = FindKeyInFrame(composition, object, parameter, frame);
    MVEdit edit(session, key ? "Выбрать ключ анимации" : "Добавить ключ анимации");
    if (!key) {
        edit.Change(object);
        key = &parameter.AddKeyAtTime(object.GetLocalTime(time));
        parameter.UpdateKeyHandles(*key);
    } else if (!key->Has(MVKey::Selected)) {
        edit.ChangeComposition(MVChange::Selection);
    }
    MarkKey(composition, object, parameter, *key);
    session.SetCurrentTime(time);
}

void ToggleKey(MVEditorSession& session, const MVTimelineLine& line) {
    MVSourceComposition& composition = *session.GetComposition();
    MVObject* const object = composition.FindObject(line.row.object);
    MVAnimationBase* const parameter = FindParameter(object, line);
    if (!parameter || !parameter->allowsKeys) return;
    if (!FindKeysAround(composition, *object, *parameter).isOnKey) {
        return AddKeyAt(session, *object, *parameter, composition.currentTime);
    }
    MVEdit edit(session, "Удалить ключ анимации");
    edit.Change(*object);
    while (const MVKey* key = FindKeyInFrame(composition, *object, *parameter, GetCurrentFrame(composition))) {
        parameter->RemoveKey(*key);
    }
    composition.SetEditedProperty(parameter);
}

LMenu MakeKeyMenu() {
    LMenu menu;
    menu.AddItem(MVKeyCommand::DeleteSelected, "Удалить выбранные ключи анимации");
    menu.AddItem(MVKeyCommand::Clear, "Очистить анимацию");
    menu.AddSeparator();
    menu.FillFromTable(kKeyItems);
    return menu;
}

LMenu MakePropertyMenu(const MVEditorSession& session, const MVTimelineLine& line) {
    MVObject* const object = session.FindObject(line.row.object);
    const MVAnimationBase* const parameter = FindParameter(object, line);
    LMenu menu;
    menu.AddItem(MVKeyCommand::Add, "Добавить новый ключ анимации");
    menu.AddItem(MVKeyCommand::Clear, "Очистить анимацию");
    menu.AddSeparator();
    menu.FillFromTable(kKeyItems);
    menu.EnableItem(MVKeyCommand::Add, parameter && parameter->allowsKeys && line.editor != MVPropertyEditor::Integer);
    menu.EnableItem(MVKeyCommand::Clear, parameter && parameter->HasKeys());
    const bool hasSelected = object && HasSelectedKeysIn(*object);
    for (const int command : {MVKeyCommand::Ease, MVKeyCommand::Linear, MVKeyCommand::Bezier})
        menu.EnableItem(command, hasSelected);
    return menu;
}

void RunKeyMenuCommand(MVEditorSession& session, const MVTimelineLine& line, int64_t time, int command) {
    MVSourceComposition* const composition = session.GetComposition();
    MVObject* const object = session.FindObject(line.row.object);
    MVAnimationBase* const parameter = FindParameter(object, line);
    if (!parameter) return;
    switch (command) {
        case MVKeyCommand::DeleteSelected: {
            MVEdit edit(session, "Удалить выбранные ключи анимации");
            if (composition->HasSelectedKeys()) edit.ChangeComposition(MVChange::Object).DeleteSelectedKeys();
            return;
        }
        case MVKeyCommand::Clear: {
            if (!parameter->HasKeys()) return;
            MVEdit edit(session, "Очистить анимацию");
            edit.Change(*object);
            VisitParameter(*parameter,
                           [&](auto& typed) { typed.DropKeys(object->GetLocalTime(composition->currentTime)); });
            return;
        }
        case MVKeyCommand::Ease:
            return ChangeSelectedKeys(session, *object, "Ускорение/замедление",
                                      [](MVAnimationBase& owner, MVKey& key) { owner.SetEaseHandles(key); });
        case MVKeyCommand::Linear:
        case MVKeyCommand::Bezier: {
            const MVHandleMode mode = command == MVKeyCommand::Linear ? MVHandleMode::Linear : MVHandleMode::Automatic;
            return ChangeSelectedKeys(session, *object, "Изменить тип интерполяции",
                                      [=](MVAnimationBase& owner, MVKey& key) { owner.SetKeyHandleMode(key, mode); });
        }
        case MVKeyCommand::Add:
            if (parameter->allowsKeys) AddKeyAt(session, *object, *parameter, time);
            return;
        default: return;
    }
}
