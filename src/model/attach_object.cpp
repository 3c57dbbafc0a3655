/*
 * Attaches objects to parents and shifts origins so that each noted distance between parent and
 * child holds again. The distances are read from the origins when MVAttachments is constructed, so
 * this must happen before any times change. Restore then walks each family from its topmost
 * member. Clips decide where a family goes, and the other members are moved to fit them.
 */
#include "model/attach_object.h"

#include <algorithm>

#include "model/effect_ids.h"
#include "model/time_math.h"

namespace {

// True for clips, and for images on which particles fall.
bool PlaysFromOrigin(const MVObject& object) {
    const auto hasParticles = [](const MVEffect& effect) {
        return effect.effectId >= EffectBalloons && effect.effectId <= EffectSnow;
    };
    return object.GetSourceDuration() > 0 || std::ranges::any_of(object.GetEffects().Effects(), hasParticles);
}

// Keys and the in point count from the origin, so they shift against it: if it goes from 1000 to
// 1500, a key at 700 becomes 200 and is still shown at 1700.
void MoveOrigin(MVObject& object, int64_t origin) {
    const int64_t way = origin - object.origin;
    for (MVAnimationBase* parameter : CollectParameters(object)) parameter->MapKeyTimes(static_cast<double>(way), 1);
    object.inPoint -= way;
    object.origin = origin;
}

}  // namespace

void AttachObject(const MVSourceComposition& composition, MVObject& object, MVTransform* parent) {
    MVTransform& transform = object.GetTransform();
    const bool isCircle = parent && (parent == &transform || parent->IsBelow(transform));
    if (isCircle || parent == transform.GetParentTransform()) return;
    transform.SetParent(nullptr, object.GetLocalTime(composition.currentTime));
    if (!parent) return;
    if (static_cast<const MVObject*>(parent->Parent())->origin != object.origin) {
        MVAttachments attachments(composition);
        attachments.Add(object);
        // Linked only while Restore runs, which finds families through child transforms. SetParent
        // below then starts from an unattached object again.
        transform.LinkParent(parent);
        attachments.Restore(composition);
        transform.LinkParent(nullptr);
    }
    // The local time is computed anew, since Restore may have moved the origin.
    transform.SetParent(parent, object.GetLocalTime(composition.currentTime));
}

MVAttachments::MVAttachments(const MVSourceComposition& composition) {
    for (const MVObject& object : composition.Objects()) {
        const MVObject* const parent = composition.FindParentObject(object);
        if (parent) delays_[object.Serial()] = object.origin - parent->origin;
    }
}

void MVAttachments::AddCopy(const MVObject& copy, const MVObject& original) {
    const auto found = delays_.find(original.Serial());
    // The value is copied before the insertion, which may rehash the map.
    if (found != delays_.end()) delays_[copy.Serial()] = int64_t{found->second};
}

void MVAttachments::ScaleSpeed(double factor) {
    for (auto& [child, delay] : delays_) delay = RoundToInteger(static_cast<double>(delay) / factor);
}

std::vector<MVObject*> MVAttachments::Restore(const MVSourceComposition& composition) const {
    std::vector<MVObject*> moved;
    const auto move = [&](MVObject& object, int64_t origin) {
        if (object.origin == origin) return;
        MoveOrigin(object, origin);
        moved.push_back(&object);
    };
    if (delays_.empty()) return moved;
    for (MVObject& first : composition.Objects()) {
        // Members with a noted parent are reached through the family of that parent.
        if (delays_.contains(first.Serial()) && composition.FindParentObject(first)) continue;
        const std::vector<Member> family = ListFamily(first);
        std::vector<Member> clips;
        std::ranges::copy_if(family, std::back_inserter(clips),
                             [](const Member& member) { return PlaysFromOrigin(*member.object); });
        // The origin that the first object needs if this member stays: a clip at 3000 with a whole
        // delay of 500 asks for 2500.
        const auto getOrigin = [](const Member& member) { return member.object->origin - member.wholeDelay; };
        const auto isWithClip = [&](const Member& member) {  // one of its own, or itself
            const MVTransform& transform = member.object->GetTransform();
            return std::ranges::any_of(clips, [&](const Member& clip) {
                const MVTransform& own = clip.object->GetTransform();
                // The clip must be the member or one of its descendants; clips in other branches
                // don't hold it.
                return getOrigin(clip) == getOrigin(member) && (&own == &transform || own.IsBelow(transform));
            });
        };
        // The list is breadth-first, so clips[0] is one of those nearest to the first object.
        if (!clips.empty() && !isWithClip(family[0])) move(first, getOrigin(clips[0]));
        for (const Member& member : family) {
            // Parents come first in the list, so their origin is already final here. A clip counts
            // as being with itself and is never moved.
            if (member.parent && !isWithClip(member)) move(*member.object, member.parent->origin + member.delay);
        }
    }
    return moved;
}

std::vector<MVAttachments::Member> MVAttachments::ListFamily(MVObject& first) const {
    std::vector<Member> family = {{&first, nullptr, 0, 0}};
    for (size_t i = 0; i < family.size(); ++i) {
        // A copy, since push_back may reallocate the vector.
        const Member parent = family[i];
        for (const MVTransform* transform : parent.object->GetTransform().GetChildTransforms()) {
            auto* const child = static_cast<MVObject*>(transform->Parent());
            if (!child || child->Parent() != first.Parent()) continue;
            const auto delay = delays_.find(child->Serial());
            // Without a noted distance, the child and what hangs from it are left out of this
            // family.
            if (delay == delays_.end()) continue;
            family.push_back({child, parent.object, delay->second, parent.wholeDelay + delay->second});
        }
    }
    return family;
}
