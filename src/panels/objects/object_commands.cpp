#include "panels/objects/object_commands.h"

#include <algorithm>
#include <unordered_set>

#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/selection_commands.h"
#include "editor/edit.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "panels/objects/object_rows.h"

namespace {

bool HasSelectedBelow(const MVSourceComposition& scene, const MVObject& object) {
    return std::ranges::any_of(scene.CollectDescendants(object), &MVObject::selected);
}

void SelectRange(MVEditorSession& session, MVSerial from, MVSerial to, bool adds) {
    MVEdit edit(session, "Выбрать объекты");
    MVSourceComposition& scene = edit.ChangeScene(MVChange::Selection);
    scene.DeselectAllKeys();
    std::unordered_set<MVSerial> range;
    bool isInside = false;
    for (const MVObjectRow& row : ListObjectRows(scene, MVRowsOf::AllObjects)) {
        const bool isEnd = row.object == from || row.object == to;
        if (isInside || isEnd) range.insert(row.object);
        if (isEnd && from != to) isInside = !isInside;
    }
    for (MVObject& object : scene.Objects()) {
        const bool isChosen = range.contains(object.Serial()) && !object.Has(MVObject::Locked);
        object.selected = isChosen || (adds && object.selected);
    }
}

void ToggleObject(MVEditorSession& session, MVObject& object) {
    MVEdit edit(session, object.selected ? "Отменить выбор объекта" : "Выбрать объект");
    MVSourceComposition& scene = edit.ChangeScene(MVChange::Selection);
    scene.DeselectAllKeys();
    if (!object.selected) scene.SetEditedObject(nullptr, MVSelectionMode::Object);
    object.selected = !object.selected;
    scene.lastClickedObject = object.Serial();
}

// Those of the composition that aren't taken along by a parent.
std::vector<MVObject*> ListDropped(const MVSourceComposition& scene, const MVDraggedObjects& drag) {
    std::vector<MVObject*> dropped;
    for (MVObject& object : scene.Objects()) {
        if (std::ranges::find(drag.objects, object.Serial()) != drag.objects.end()) dropped.push_back(&object);
    }
    std::vector<MVObject*> heads = dropped;
    std::erase_if(heads, [&](const MVObject* object) {
        return std::ranges::any_of(dropped, [&](const MVObject* other) {
            return other != object && object->GetTransform().IsBelow(other->GetTransform());
        });
    });
    return heads;
}

void SetParent(const MVSourceComposition& scene, MVObject& object, MVTransform* parent) {
    if (object.GetTransform().GetParentTransform() == parent) return;
    object.GetTransform().SetParent(parent, object.GetLocalTime(scene.currentTime));
}

}  // namespace

void ClickObjectRow(MVEditorSession& session, MVSerial serial, const MVPointer& pointer) {
    MVSourceComposition* const scene = session.GetScene();
    MVObject* const object = scene ? scene->FindObject(serial) : nullptr;
    if (!object || object->Has(MVObject::Locked)) return DeselectAll(session);

    const bool adds = pointer.Has(LKey::Command);
    const std::vector<MVObject*> selected = scene->GetSelectedObjects();
    if (!scene->FindObject(scene->lastClickedObject)) {
        scene->lastClickedObject = selected.empty() ? 0 : selected.front()->Serial();
    }
    if (pointer.Has(LKey::Shift) && scene->lastClickedObject) {
        return SelectRange(session, scene->lastClickedObject, serial, adds);
    }
    if (adds) return ToggleObject(session, *object);
    if (!object->selected) {
        MVEdit edit(session, "Выбрать объекты");
        edit.ChangeScene(MVChange::Selection).DeselectAllKeys();
        scene->SelectObject(*object);
        scene->SelectDescendants(*object, true);
        scene->lastClickedObject = serial;
    } else if (HasSelectedBelow(*scene, *object)) {
        MVEdit edit(session, "Отменить выбор объектов");
        edit.ChangeScene(MVChange::Selection).SelectDescendants(*object, false);
    }
}

void OpenObjectRow(MVEditorSession& session, MVSerial serial) {
    MVSourceComposition* const scene = session.GetScene();
    MVObject* const object = scene ? scene->FindObject(serial) : nullptr;
    if (!object || object->Has(MVObject::Locked)) return;
    if (object->Type() == MVNodeType::TextObject) {
        scene->SelectObject(*object, MVSelectionMode::Text);
        session.Notify({MVChange::Selection, serial});
    } else if (const auto* nested = As<MVObjectComposition>(object)) {
        ChangeActiveComposition(session, nested->GetSourceSerial());
    } else {
        session.commands.Run(session, kCmdRename);
    }
}

// Drops

bool CanDropObjects(const MVEditorSession& session, const MVDraggedObjects& drag, const MVObjectDrop& drop) {
    const MVSourceComposition* const scene = session.GetScene();
    if (!scene) return false;
    const std::vector<MVObject*> dropped = ListDropped(*scene, drag);
    const MVObject* const target = scene->FindObject(drop.object);
    return !dropped.empty() && std::ranges::none_of(dropped, [&](const MVObject* object) {
        return object == target || (target && target->GetTransform().IsBelow(object->GetTransform()));
    });
}

void DropObjects(MVEditorSession& session, const MVDraggedObjects& drag, const MVObjectDrop& drop) {
    if (!CanDropObjects(session, drag, drop)) return;
    const bool orders = drop.object && drop.place != MVObjectDrop::OnObject;
    MVEdit edit(session, orders ? "Изменить порядок объектов" : "Назначить родительский объект");
    MVSourceComposition& scene = edit.ChangeScene();
    MVObject* const target = scene.FindObject(drop.object);
    MVTransform* const parent = !target  ? nullptr
                                : orders ? target->GetTransform().GetParentTransform()
                                         : &target->GetTransform();
    MVModelNode::Children moved;
    for (MVObject* object : ListDropped(scene, drag)) {
        SetParent(scene, *object, parent);
        if (orders) moved.push_back(scene.TakeChild(*object));
    }
    if (orders) scene.SpliceObjectList(std::move(moved), target, drop.place == MVObjectDrop::Behind);
}
