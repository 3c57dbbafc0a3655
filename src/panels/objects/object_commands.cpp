/*
 * Turns clicks and drops on object rows into changes of the selection, of the order and of the
 * parents. ClickObjectRow chooses between a range, a toggle and a group, and passes the choice on
 * as a predicate that tells for each object whether it shall be selected. For drops,
 * CanDropObjects holds the rules, and DropObjects asks it first, so a caller may use it just to
 * show whether a drop is possible. `lastClickedObject` in the composition carries the start of a
 * range from one click to the next.
 */
#include "panels/objects/object_commands.h"

#include <algorithm>
#include <functional>
#include <unordered_set>

#include "editor/command_ids.h"
#include "editor/commands/composition_commands.h"
#include "editor/commands/object_commands.h"
#include "editor/commands/selection_commands.h"
#include "editor/edit.h"
#include "editor/slides/slide_objects.h"
#include "model/source_object.h"
#include "panels/objects/object_rows.h"

namespace {

// Adds no undo step if exactly these objects are selected already.
void SelectIfNew(MVEditorSession& session, const char* undoName, const std::function<bool(const MVObject&)>& isChosen) {
    const auto stays = [&](const MVObject& object) {
        // Locked objects are expected to be unselected even if the predicate chooses them.
        // Otherwise a group with a locked member would never count as selected already.
        return object.selected == (!object.Has(MVObject::Locked) && isChosen(object));
    };
    const MVSourceComposition& composition = *session.GetComposition();
    // Selected parts have to be deselected as well, so they make a new step necessary even if the
    // objects stay the same.
    if (!composition.HasSelectedParts() && std::ranges::all_of(composition.Objects(), stays)) return;
    // The edit is a temporary object, so it ends with this statement.
    MVEdit(session, undoName).ChangeSelection().SelectObjects(isChosen);
}

void SelectRange(MVEditorSession& session, MVSerial from, MVSerial to, bool adds) {
    const MVSourceComposition& composition = *session.GetComposition();
    std::unordered_set<MVSerial> range;
    // Works in both directions. With rows A, B, C, D and a range from D to B, B switches it on, C
    // is inside and D switches it off. If both ends are the same row, it is never switched on, and
    // that row alone is added.
    bool isInside = false;
    for (const MVObjectRow& row : ListObjectRows(composition, MVRowsOf::AllObjects)) {
        const bool isEnd = row.object == from || row.object == to;
        if (isInside || isEnd) range.insert(row.object);
        if (isEnd && from != to) isInside = !isInside;
    }
    SelectIfNew(session, "Выбрать объекты",
                [&](const MVObject& object) { return range.contains(object.Serial()) || (adds && object.selected); });
}

void ToggleObject(MVEditorSession& session, MVObject& object) {
    // The name depends on the state before the change, so it is chosen first.
    MVEdit edit(session, object.selected ? "Отменить выбор объекта" : "Выбрать объект");
    MVSourceComposition& composition = edit.ChangeSelection();
    // The comparison flips the clicked object and leaves the others as they are: for these, the
    // right side is false.
    composition.SelectObjects([&](const MVObject& other) { return other.selected != (&other == &object); });
    composition.lastClickedObject = object.Serial();
}

// Returns the dragged objects of the composition whose parents aren't dragged as well.
std::vector<MVObject*> ListDropped(const MVSourceComposition& composition, const MVDraggedObjects& drag) {
    // The result follows the order of the composition, not that of the drag. Serials that no
    // longer exist drop out.
    const std::unordered_set<MVSerial> dragged(drag.objects.begin(), drag.objects.end());
    std::vector<MVObject*> dropped;
    std::unordered_set<const MVTransform*> parents;
    for (MVObject& object : composition.Objects()) {
        if (!dragged.contains(object.Serial())) continue;
        dropped.push_back(&object);
        parents.insert(&object.GetTransform());
    }
    // Looks through all ancestors, not just the parent. If A holds B and B holds C, and A and C
    // are dragged, C is left out, as it moves along with A through B.
    std::erase_if(dropped, [&](const MVObject* object) {
        const MVTransform* above = object->GetTransform().GetParentTransform();
        while (above && !parents.contains(above)) above = above->GetParentTransform();
        return above;
    });
    return dropped;
}

// A drop on empty space has no object and never changes the order, whatever its place says.
bool ChangesOrder(const MVObjectDrop& drop) { return drop.object && drop.place != MVObjectDrop::OnObject; }

MVTransform* GetParentAt(const MVObjectDrop& drop, MVObject* target) {  // null: the objects get none
    if (!target) return nullptr;
    // Beside the target, the objects become its siblings; on the target, its children.
    return ChangesOrder(drop) ? target->GetTransform().GetParentTransform() : &target->GetTransform();
}

// The first and the last of several siblings are meant to be in front of all that is attached to these, or behind it.
MVObject& FindNeighbour(const MVSourceComposition& composition, const std::vector<MVObject*>& dropped, MVObject& target,
                        bool behind) {
    // The target must remain in this list, or the search below would step past its end.
    // CanDropObjects sees to that by refusing targets that are dragged or lie below a dragged
    // object.
    std::vector<MVObject*> others = composition.ListObjects();
    std::erase_if(others, [&](const MVObject* other) {
        return std::ranges::any_of(dropped, [&](const MVObject* object) {
            return other == object || other->GetTransform().IsBelow(object->GetTransform());
        });
    });
    // Now the objects that follow the target lie on the side where the drop goes.
    if (!behind) std::ranges::reverse(others);
    const MVTransform* const parent = target.GetTransform().GetParentTransform();
    const auto isSibling = [=](const MVObject* other) { return other->GetTransform().GetParentTransform() == parent; };
    const auto isNear = [=](const MVObject* other) { return !parent || other->GetTransform().IsBelow(*parent); };
    // For example, A and B are siblings, B has the child C, and the order is A, B, C. For a drop
    // behind B no sibling follows, so C is returned and the dropped object lands behind C. For a
    // drop behind A, B follows, and A itself is the neighbour.
    const bool isLast = std::none_of(std::ranges::find(others, &target) + 1, others.end(), isSibling);
    return isLast ? **std::find_if(others.rbegin(), others.rend(), isNear) : target;
}

}  // namespace

void ClickObjectRow(MVEditorSession& session, MVSerial serial, const MVPointer& pointer) {
    MVSourceComposition* const composition = session.GetComposition();
    MVObject* const object = session.FindObject(serial);
    // Serial 0, for empty space, ends here as well.
    if (!object || object->Has(MVObject::Locked)) return DeselectAll(session);

    const bool adds = pointer.Has(LKey::Command);
    const std::vector<MVObject*> selected = composition->GetSelectedObjects();
    // The object clicked last may have been deleted. Then a range starts at the first selected
    // object; if there is none, a click with Shift goes on like one without.
    if (!composition->FindObject(composition->lastClickedObject)) {
        composition->lastClickedObject = selected.empty() ? 0 : selected.front()->Serial();
    }
    if (pointer.Has(LKey::Shift) && composition->lastClickedObject) {
        // `lastClickedObject` stays as it is, so further clicks with Shift start their ranges at
        // the same row.
        return SelectRange(session, composition->lastClickedObject, serial, adds);
    }
    if (adds) return ToggleObject(session, *object);

    composition->lastClickedObject = serial;
    ShowSlideOf(session, *object);
    const std::vector<MVObject*> all = ListWithAttached(session, *object);
    const std::unordered_set<const MVObject*> group(all.begin(), all.end());
    const auto isInGroup = [&](const MVObject& other) { return group.contains(&other); };
    // Locked objects are skipped, since they can't be selected and would spoil the comparison.
    const auto isGroupSelected = [&](const MVObject& other) {
        return other.Has(MVObject::Locked) || other.selected == isInGroup(other);
    };
    // With a parent P and its child C, the first click selects both, the second only P, the third
    // both again. An object without descendants is a group of one and just stays selected.
    if (group.size() > 1 && std::ranges::all_of(composition->Objects(), isGroupSelected)) {
        SelectIfNew(session, "Отменить выбор объектов", [&](const MVObject& other) { return &other == object; });
    } else {
        SelectIfNew(session, "Выбрать объекты", isInGroup);
    }
}

void OpenObjectRow(MVEditorSession& session, MVSerial serial) {
    MVSourceComposition* const composition = session.GetComposition();
    MVObject* const object = session.FindObject(serial);
    if (!object || object->Has(MVObject::Locked)) return;
    if (object->Type() == MVNodeType::TextObject) {
        composition->SelectObject(*object, MVSelectionMode::Text);
        // The selection is changed directly, without an edit, so the panes have to be told here.
        session.Notify({MVChange::Selection, serial});
    } else if (const auto* nested = As<MVObjectComposition>(object)) {
        ChangeActiveComposition(session, nested->GetSourceSerial());
    } else {
        session.commands.Run(session, kCmdRename);
    }
}

// Drops

bool CanDropObjects(const MVEditorSession& session, const MVDraggedObjects& drag, const MVObjectDrop& drop) {
    const MVSourceComposition* const composition = session.GetComposition();
    if (!composition) return false;
    const std::vector<MVObject*> dropped = ListDropped(*composition, drag);
    MVObject* const target = composition->FindObject(drop.object);
    const auto staysInPlace = [parent = GetParentAt(drop, target)](const MVObject* object) {
        return object->GetTransform().GetParentTransform() == parent;
    };
    // Attaching objects to the parent that they already have would change nothing. A drop between
    // rows may still change the order, so it isn't refused for that.
    if (!ChangesOrder(drop) && std::ranges::all_of(dropped, staysInPlace)) return false;
    // An object can't become its own child or a child of its descendants, as the chain of parents
    // would form a ring.
    return !dropped.empty() && std::ranges::none_of(dropped, [&](const MVObject* object) {
        return object == target || (target && target->GetTransform().IsBelow(object->GetTransform()));
    });
}

void DropObjects(MVEditorSession& session, const MVDraggedObjects& drag, const MVObjectDrop& drop) {
    if (!CanDropObjects(session, drag, drop)) return;
    const bool orders = ChangesOrder(drop);
    MVEdit edit(session, orders ? "Изменить порядок объектов" : "Назначить родительский объект");
    MVSourceComposition& composition = edit.ChangeComposition();
    // Looked up in the composition that the edit returned, as are the dropped objects below.
    MVObject* const target = composition.FindObject(drop.object);
    MVTransform* const parent = GetParentAt(drop, target);
    const std::vector<MVObject*> dropped = ListDropped(composition, drag);
    if (orders) edit.KeepOnSlide(dropped);
    // Parents come before the order, because the neighbour is sought among the objects that have
    // the new parent.
    for (MVObject* object : dropped) AttachObject(session, edit, *object, parent);
    if (!orders) return;
    const bool behind = drop.place == MVObjectDrop::Behind;
    const MVObject& neighbour = FindNeighbour(composition, dropped, *target, behind);
    composition.MoveInOrder({dropped.begin(), dropped.end()}, neighbour, behind);
}
