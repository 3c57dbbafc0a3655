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

int64_t GetFrame(const MVSourceComposition& scene, const MVObject& object, double keyTime) {
    return FrameAt(static_cast<double>(object.origin) + keyTime, scene.format.frameRate);
}
int64_t GetCurrentFrame(const MVSourceComposition& scene) {
    return FrameAt(static_cast<double>(scene.currentTime), scene.format.frameRate);
}

// Selects it alone, and with it its object and parameter.
void MarkKey(MVSourceComposition& scene, MVObject& object, const MVAnimationBase& parameter, MVKey& key) {
    scene.DeselectAllVertices();
    if (!key.Has(MVKey::Selected)) scene.DeselectAllKeys();
    key.Set(MVKey::Selected);
    scene.SetEditedProperty(&parameter);
    scene.SelectObject(object, scene.GetSelectionMode());
}

MVKey* FindKeyInFrame(const MVSourceComposition& scene, const MVObject& object, MVAnimationBase& parameter,
                      int64_t frame) {
    for (MVKey& key : parameter.KeyList()) {
        if (GetFrame(scene, object, key.time) == frame) return &key;
    }
    return nullptr;
}

// Those that are selected in the object.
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

MVKeysAround FindKeysAround(const MVSourceComposition& scene, const MVObject& object,
                            const MVAnimationBase& parameter) {
    MVKeysAround around;
    const int64_t now = GetCurrentFrame(scene);
    for (const double keyTime : parameter.CopyKeyTimes()) {
        const int64_t frame = GetFrame(scene, object, keyTime);
        const int64_t time = TimeOfFrame(frame, scene.format.frameRate);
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
    const MVSourceComposition& scene = *session.GetScene();
    const MVObject* const object = scene.FindObject(line.row.object);
    const MVAnimationBase* const parameter = FindParameter(object, line);
    if (!parameter) return;
    const MVKeysAround keys = FindKeysAround(scene, *object, *parameter);
    if (const auto& time = forward ? keys.next : keys.previous) session.SetCurrentTime(*time);
}

void AddKeyAt(MVEditorSession& session, MVObject& object, MVAnimationBase& parameter, int64_t time) {
    MVSourceComposition& scene = *session.GetScene();
    time = std::clamp<int64_t>(time, 0, scene.duration);  // a track has some room beyond both ends
    const int64_t frame = FrameAt(static_cast<double>(time), scene.format.frameRate);
    MVKey* key = FindKeyInFrame(scene, object, parameter, frame);
    MVEdit edit(session, key ? "Выбрать ключ анимации" : "Добавить ключ анимации");
    if (!key) {
        edit.Change(object);
        key = &parameter.AddKeyAtTime(object.GetLocalTime(time));
        parameter.UpdateKeyHandles(*key);
    } else if (!key->Has(MVKey::Selected)) {
        edit.ChangeScene(MVChange::Selection);
    }
    MarkKey(scene, object, parameter, *key);
    session.SetCurrentTime(time);
}

void ToggleKey(MVEditorSession& session, const MVTimelineLine& line) {
    MVSourceComposition& scene = *session.GetScene();
    MVObject* const object = scene.FindObject(line.row.object);
    MVAnimationBase* const parameter = FindParameter(object, line);
    if (!parameter || !parameter->allowsKeys) return;
    if (!FindKeysAround(scene, *object, *parameter).isOnKey) {
        return AddKeyAt(session, *object, *parameter, scene.currentTime);
    }
    MVEdit edit(session, "Удалить ключ анимации");
    edit.Change(*object);
    while (const MVKey* key = FindKeyInFrame(scene, *object, *parameter, GetCurrentFrame(scene))) {
        parameter->RemoveKey(*key);
    }
    scene.SetEditedProperty(parameter);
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
    MVObject* const object = session.GetScene()->FindObject(line.row.object);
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
    MVSourceComposition* const scene = session.GetScene();
    MVObject* const object = scene ? scene->FindObject(line.row.object) : nullptr;
    MVAnimationBase* const parameter = FindParameter(object, line);
    if (!parameter) return;
    switch (command) {
        case MVKeyCommand::DeleteSelected: {
            MVEdit edit(session, "Удалить выбранные ключи анимации");
            if (scene->HasSelectedKeys()) edit.ChangeScene(MVChange::Object).DeleteSelectedKeys();
            return;
        }
        case MVKeyCommand::Clear: {
            if (!parameter->HasKeys()) return;
            MVEdit edit(session, "Очистить анимацию");
            edit.Change(*object);
            VisitParameter(*parameter, [&](auto& typed) { typed.DropKeys(object->GetLocalTime(scene->currentTime)); });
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
