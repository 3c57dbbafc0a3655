/*
 * Answers whether commands are enabled, from the session's target object and its selected objects.
 * The target conditions go through IsTarget, which refuses a missing or locked object. The
 * conditions for masks and for adding effects instead build the list of suitable objects and test
 * whether it is empty, so a command that works on the same list agrees with its enabled state.
 */
#include "editor/conditions.h"

#include <algorithm>
#include <functional>

namespace {

// Calls `suits` with std::invoke, so that it can be a lambda or a member function such as
// MVObject::HasSound. It is asked only if there is an unlocked target.
template <class Suits>
bool IsTarget(const MVEditorSession& session, Suits suits) {
    const MVObject* const object = session.GetTargetObject();
    return object && !object->Has(MVObject::Locked) && std::invoke(suits, *object);
}

// Only the target has to be unlocked; the effects may be those of any selected object.
bool HasEffects(const MVEditorSession& session, bool forSound) {
    return HasTarget(session) && std::ranges::any_of(session.GetSelectedObjects(), [=](const MVObject* object) {
               return std::ranges::any_of(object->GetEffects().Effects(), [=](const MVEffect& effect) {
                   return IsAudioEffectId(effect.effectId) == forSound;
               });
           });
}

}  // namespace

bool HasComposition(const MVEditorSession& session) { return session.GetComposition(); }
bool HasObjects(const MVEditorSession& session) {
    return session.GetComposition() && !session.GetComposition()->GetChildren().empty();
}
bool HasSelection(const MVEditorSession& session) { return !session.GetSelectedObjects().empty(); }

bool HasTarget(const MVEditorSession& session) {
    return IsTarget(session, [](const MVObject&) { return true; });
}
bool HasVisibleTarget(const MVEditorSession& session) {
    return IsTarget(session, [](const MVObject& object) { return object.Type() != MVNodeType::SoundObject; });
}
bool HasSoundTarget(const MVEditorSession& session) { return IsTarget(session, &MVObject::HasSound); }
bool HasMasks(const MVEditorSession& session) { return !ListObjectsWithMasks(session).empty(); }
bool HasVideoEffects(const MVEditorSession& session) { return HasEffects(session, false); }
bool HasSoundEffects(const MVEditorSession& session) { return HasEffects(session, true); }

std::vector<MVObject*> ListObjectsWithMasks(const MVEditorSession& session) {
    std::vector<MVObject*> objects = session.GetSelectedObjects();
    // While a mask or effect is edited, nothing may be selected; then the target stands in.
    if (objects.empty() && session.GetTargetObject()) objects.push_back(session.GetTargetObject());
    std::erase_if(objects, [](const MVObject* object) {
        return object->GetMasks().GetChildren().empty() || object->Has(MVObject::Locked);
    });
    return objects;
}

// Here the target doesn't stand in for an empty selection, unlike in ListObjectsWithMasks: the
// list is then empty. Filtering works on a copy of the list, so the selection stays as it is.
std::vector<MVObject*> ListObjectsForEffect(const MVEditorSession& session, bool forSound) {
    std::vector<MVObject*> objects = session.GetSelectedObjects();
    std::erase_if(objects, [=](const MVObject* object) {
        const bool suits = forSound ? object->HasSound() : object->Type() != MVNodeType::SoundObject;
        return !suits || object->Has(MVObject::Locked);
    });
    return objects;
}
bool CanAddVideoEffect(const MVEditorSession& session) { return !ListObjectsForEffect(session, false).empty(); }
bool CanAddSoundEffect(const MVEditorSession& session) { return !ListObjectsForEffect(session, true).empty(); }
