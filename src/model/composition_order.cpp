// Order, parents and times of the objects in a composition.
#include <algorithm>
#include <cmath>
#include <functional>
#include <unordered_map>

#include "model/composition.h"
#include "model/time_math.h"

namespace {

// Null for an object without a parent, so all of these count as siblings of each other.
const MVTransform* ParentOf(const MVObject& object) { return object.GetTransform().GetParentTransform(); }

// Goes from a child transform to the object that owns it. The result follows the order of the
// child transforms, which needn't be that of the composition.
std::vector<MVObject*> ChildrenOf(const MVSourceComposition& composition, const MVObject& object) {
    std::vector<MVObject*> children;
    for (const MVTransform* child : object.GetTransform().GetChildTransforms()) {
        MVModelNode* const owner = child->Parent();
        const bool isHere = owner && owner->Parent() == &composition;  // transforms of copies can have the same parent
        if (isHere) children.push_back(static_cast<MVObject*>(owner));
    }
    return children;
}

// The siblings of the object, including itself.
std::vector<MVObject*> SiblingsOf(const MVSourceComposition& composition, const MVObject& object) {
    // Keeps the order of the composition, so neighbours here are the nearest siblings even if
    // other objects lie between them.
    std::vector<MVObject*> siblings;
    for (MVObject& other : composition.Objects()) {
        if (ParentOf(other) == ParentOf(object)) siblings.push_back(&other);
    }
    return siblings;
}

std::vector<MVObject*> MovableObjects(const MVSourceComposition& composition) {
    // A list of its own, from the front to the back, so the callers can reorder the composition
    // while they walk it.
    std::vector<MVObject*> objects = composition.GetSelectedObjects();
    std::erase_if(objects, [](const MVObject* object) { return object->Has(MVObject::Locked); });
    return objects;
}

bool IsSelected(const MVObject* object) { return object->selected; }

}  // namespace

void MVSourceComposition::MoveObjectForward(const MVObject& object, bool keepBlock) {
    const std::vector<MVObject*> siblings = SiblingsOf(*this, object);
    const auto at = std::ranges::find(siblings, &object);
    // The object must belong to this composition, as its place among the siblings is used
    // unchecked. The first test also protects the access to the sibling before it.
    if (at == siblings.begin() || (keepBlock && at[-1]->selected)) return;
    MoveInOrder({&object}, *at[-1], false);
}

void MVSourceComposition::MoveObjectBackward(const MVObject& object, bool keepBlock) {
    const std::vector<MVObject*> siblings = SiblingsOf(*this, object);
    const auto at = std::ranges::find(siblings, &object);
    if (at + 1 == siblings.end() || (keepBlock && at[1]->selected)) return;
    MoveInOrder({&object}, *at[1], true);
}

void MVSourceComposition::MoveSelectedForward() {
    // The frontmost goes first and clears the way. If B and C are selected in A, B, C, then B
    // passes A, after which C has A before it and passes it too: B, C, A. Selected objects that
    // are already in front stay in their order.
    for (const MVObject* object : MovableObjects(*this)) MoveObjectForward(*object, true);
}

void MVSourceComposition::MoveSelectedBackward() {
    // Here the rearmost must go first. If A and B are selected in A, B, C, then A would be blocked
    // by B until B has passed C.
    for (const MVObject* object : MovableObjects(*this) | std::views::reverse) MoveObjectBackward(*object, true);
}

void MVSourceComposition::BringSelectedToFront() {
    for (const MVObject* object : MovableObjects(*this)) {
        const std::vector<MVObject*> siblings = SiblingsOf(*this, *object);
        // Each object goes directly in front of the first unselected sibling, hence behind those
        // moved before it. With A and B selected, X, A, Y, B becomes A, X, Y, B and then A, B, X,
        // Y.
        const auto other = std::ranges::find_if_not(siblings, IsSelected);
        // An object with children is moved even if it is in front already, because MoveInOrder
        // also gathers its descendants from elsewhere in the list.
        const bool isInFront = siblings[0] == object && !HasChildObjects(*object);
        if (other != siblings.end() && !isInFront) MoveInOrder({object}, **other, false);
    }
}

void MVSourceComposition::SendSelectedToBack() {
    // Mirrors BringSelectedToFront: starting at the back and aiming behind the rearmost unselected
    // sibling keeps the order of the selected ones.
    for (const MVObject* object : MovableObjects(*this) | std::views::reverse) {
        const std::vector<MVObject*> siblings = SiblingsOf(*this, *object);
        const auto other = std::find_if_not(siblings.rbegin(), siblings.rend(), IsSelected);
        if (other != siblings.rend()) MoveInOrder({object}, **other, true);
    }
}

void MVSourceComposition::MoveObjectUp(const MVObject& object) {
    const size_t index = IndexOfChild(object);
    // Swaps places with the neighbour in the whole list, whatever its parent is. Children of the
    // object don't come along.
    if (index > 0) InsertChild(index - 1, TakeChild(object));
}

void MVSourceComposition::MoveObjectDown(const MVObject& object) {
    const size_t index = IndexOfChild(object);
    // Taking the object out shifts the next one to `index`, so `index + 1` is the place right
    // behind it: A, B, C becomes B, A, C.
    if (index + 1 < GetChildren().size()) InsertChild(index + 1, TakeChild(object));
}

void MVSourceComposition::MoveInOrder(const std::vector<const MVObject*>& objects, const MVObject& target,
                                      bool behind) {
    // The objects themselves and what is below them at any depth. An object that qualifies twice
    // is still moved only once.
    const auto isMoved = [&](const MVObject& object) {
        return std::ranges::any_of(objects, [&](const MVObject* top) {
            return top == &object || object.GetTransform().IsBelow(top->GetTransform());
        });
    };
    // Splitting the list in its present order keeps the order within both groups. It must be
    // complete before anything is taken out.
    std::vector<const MVObject*> moved, others;
    for (const MVObject& object : Objects()) (isMoved(object) ? moved : others).push_back(&object);

    // The children next to the target stay with it.
    const auto isChild = [&](const MVObject* object) { return object->GetTransform().IsBelow(target.GetTransform()); };
    auto anchor = std::ranges::find(others, &target);
    // The target is among the moved ones, or isn't in this composition. Nothing has been changed
    // yet.
    if (anchor == others.end()) return;
    // Stepping over descendants of the target keeps its group together: behind T in the list T,
    // T1, T2, X means behind T2. Descendants farther away, with other objects in between, are not
    // reached.
    if (behind) {
        while (anchor + 1 != others.end() && isChild(anchor[1])) ++anchor;
    } else {
        while (anchor != others.begin() && isChild(anchor[-1])) --anchor;
    }
    MVModelNode::Children taken;
    // The objects have no owner but `taken` until they are inserted again. The anchor isn't among
    // them, so it stays in the list, and SpliceObjectList looks up its index after the gaps have
    // closed.
    for (const MVObject* object : moved) taken.push_back(TakeChild(*object));
    SpliceObjectList(std::move(taken), *anchor, behind);
}

void MVSourceComposition::SpliceObjectList(Children objects, const MVObject* anchor, bool behind) {
    // `behind` adds 1 to the index. An anchor from elsewhere is treated like none, so the objects
    // go to the front.
    size_t index = anchor && anchor->Parent() == this ? IndexOfChild(*anchor) + behind : 0;
    for (auto& object : objects) InsertChild(index++, std::move(object));
}

MVObject* MVSourceComposition::FindParentObject(const MVObject& object) const {
    const MVTransform* const parent = ParentOf(object);
    MVModelNode* const owner = parent ? parent->Parent() : nullptr;
    // The parent transform may belong to no object or to one outside this composition, as with
    // copies. Both give null.
    return owner && owner->Parent() == this ? static_cast<MVObject*>(owner) : nullptr;
}

bool MVSourceComposition::HasChildObjects(const MVObject& object) const { return !ChildrenOf(*this, object).empty(); }

std::vector<MVObject*> MVSourceComposition::CollectDescendants(const MVObject& object) const {
    std::unordered_map<const MVTransform*, std::vector<MVObject*>> childrenOf;
    // One pass sorts all objects by parent, so the walk needn't search the composition for every
    // level. Going backwards puts the frontmost child last, where it is popped first.
    for (MVObject& other : Objects() | std::views::reverse) childrenOf[ParentOf(other)].push_back(&other);

    // If A and B are children of the object and A1 is a child of A, the stack begins as B, A. A is
    // popped and A1 pushed, which gives A, A1, B.
    std::vector<MVObject*> descendants, next = childrenOf[&object.GetTransform()];
    while (!next.empty()) {
        MVObject* child = next.back();
        next.pop_back();
        descendants.push_back(child);
        const std::vector<MVObject*>& below = childrenOf[&child->GetTransform()];
        next.insert(next.end(), below.begin(), below.end());
    }
    return descendants;
}

void MVSourceComposition::SelectDescendants(const MVObject& object, bool select) const {
    // Locked ones end up unselected in both cases, even if they were selected before.
    for (MVObject* below : CollectDescendants(object)) below->selected = select && !below->Has(MVObject::Locked);
}

void MVSourceComposition::DetachChildren(const MVObject& object) {
    // ChildrenOf returns its own vector, so giving a child another parent doesn't disturb the
    // loop.
    for (MVObject* child : ChildrenOf(*this, object)) {
        child->GetTransform().SetParent(object.GetTransform().GetParentTransform(), child->GetLocalTime(currentTime));
    }
}

void MVSourceComposition::DeleteObject(const MVObject& object) {
    if (object.Parent() != this) return;
    // The children need the object's transform and parent, so they are detached while it still
    // exists. The edited object is left before the removal too, because SetEditedObject may still
    // have to finish its path.
    DetachChildren(object);
    SetEditedProperty(nullptr);
    if (GetEditedObject() == &object) SetEditedObject(nullptr, MVSelectionMode::Object);
    // Nobody takes over the returned object, so it is destroyed here and the reference is invalid
    // afterwards.
    TakeChild(object);
}

void MVSourceComposition::DeleteObjects(std::vector<const MVObject*> objects) {
    const auto depthOf = [](const MVObject* object) {
        int depth = 0;
        const MVTransform* parent = &object->GetTransform();
        while ((parent = parent->GetParentTransform())) ++depth;
        return depth;
    };
    // Without a parent, an object stays as it is at the current time, or was at its end. So children go first: what is
    // attached to them would move along.
    std::ranges::stable_sort(objects, std::greater(), depthOf);
    for (const MVObject* const object : objects) DeleteObject(*object);
}

void MVSourceComposition::DeleteSelectedObjects() {
    const std::vector<MVObject*> objects = MovableObjects(*this);
    DeleteObjects({objects.begin(), objects.end()});
}

void MVSourceComposition::ScaleSpeed(double factor) {
    // Playing backwards, times count from the end: with a duration of 10000 and factor -2, the
    // time 3000 becomes 7000 / 2 = 3500. The factor must not be 0. The duration of the composition
    // itself isn't changed.
    const auto scaled = [=, this](int64_t time) {
        const int64_t counted = factor > 0 ? time : duration - time;
        return LimitTime(RoundToInteger(static_cast<double>(counted) / std::abs(factor)));
    };
    for (MVObject& object : Objects()) {
        // All ends are rounded alike, so that objects that follow each other leave no gap.
        const auto [start, end] = std::minmax({scaled(object.GetStart()), scaled(object.GetEnd())});
        // Backwards, the full length ends where it used to begin, so its old end becomes the
        // origin. This must be worked out before the object's speed and origin change below.
        const int64_t origin = scaled(factor > 0 ? object.origin : object.origin + object.GetFullDuration());
        object.ChangeSpeed(object.speed * factor);
        object.origin = origin;
        // Taken from the two rounded values, so that origin and in point add up to exactly the
        // rounded start.
        object.inPoint = start - origin;
        object.duration = end - start;
        int64_t& delay = object.GetTransform().parentDelay;
        // Divided by the signed factor, so a delay of 200 becomes -100 at factor -2: what lagged
        // behind its parent now runs ahead.
        delay = LimitTime(RoundToInteger(static_cast<double>(delay) / factor));
    }
}
