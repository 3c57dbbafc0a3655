/*
 * Moves objects between parents without a jump at the current time, and puts attached objects that
 * aren't clips on the origin of their parent. AttachObject detaches first, shifts origins with
 * MoveOrigin and then attaches.
 */
#include "editor/attach_object.h"

void AttachObject(const MVSourceComposition& composition, MVObject& object, MVTransform* parent) {
    MVTransform& transform = object.GetTransform();
    const bool isCircle = parent && (parent == &transform || parent->IsBelow(transform));
    if (isCircle || parent == transform.GetParentTransform()) return;
    transform.SetParent(nullptr, object.GetLocalTime(composition.currentTime));
    if (!parent) return;
    const int64_t before = object.origin, origin = static_cast<const MVObject*>(parent->Parent())->origin;
    std::vector<MVObject*> moved = composition.CollectDescendants(object);
    moved.push_back(&object);
    for (MVObject* each : moved) {
        if (each->origin == before && !each->GetSourceDuration()) MoveOrigin(*each, origin);
    }
    // The origin may have changed, so the local time is computed anew.
    transform.SetParent(parent, object.GetLocalTime(composition.currentTime));
}

bool HasOriginOfParent(const MVSourceComposition& composition, const MVObject& object) {
    const MVObject* const parent = composition.FindParentObject(object);
    return parent && parent->origin == object.origin && !object.GetSourceDuration();
}

void MoveOrigin(MVObject& object, int64_t origin) {
    // From origin 1000 to 400, `way` is -600, and an in point of 0 becomes 600: the bar still
    // begins at 1000.
    const int64_t way = origin - object.origin;
    for (MVAnimationBase* parameter : CollectParameters(object)) parameter->MapKeyTimes(static_cast<double>(way), 1);
    object.inPoint -= way;
    object.origin = origin;
}
