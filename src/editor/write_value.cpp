/*
 * Decides where a new value of a property goes: to a key that already lies in the current frame,
 * or to a time of its own. Writing starts with the preparation of the edit, which may go to the
 * start of the slide; only then is the key looked up, as the lookup depends on the current time.
 * The other functions find parent keys that should change along with the current one, and add keys
 * between existing ones.
 */
#include "editor/write_value.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "editor/slides/slide_list.h"
#include "model/time_math.h"

namespace {

// Keys of text, volume, effects and masks make none.
bool MakesSlides(MVObject& object, const MVAnimationBase& parameter) {
    // Compares addresses: the parameter must be the very one that the object has for this look,
    // not one with an equal value.
    return std::ranges::any_of(kSlideLooks,
                               [&](const MVSlideLook& look) { return FindLook(object, look.id) == &parameter; });
}

}  // namespace

MVKey* FindKeyInFrame(const MVSourceComposition& composition, const MVObject& object, MVAnimationBase& parameter,
                      int64_t time) {
    const double local = object.GetLocalTime(time);
    const auto frameAt = [&](double keyTime) {
        // Keys are stored relative to the origin of the object, but frames are counted from the
        // start of the composition.
        return FrameAt(static_cast<double>(object.origin) + keyTime, composition.format.frameRate);
    };
    // A change of speed can put two keys into a frame: one that hides a word until then, and one that shows it.
    const auto getWay = [&](const MVKey& key) {
        // False sorts before true, so a key at or after the time wins over any earlier one,
        // however near. With the time 100 and keys at 99 and 103 in one frame, the pairs are
        // (true, 1) and (false, 3), and the key at 103 is taken.
        const bool isBefore = key.time < local && !IsSame(key.time, local);
        return std::pair(isBefore, std::abs(key.time - local));
    };
    MVKey* nearest = nullptr;
    for (MVKey& key : parameter.KeyList()) {
        if (frameAt(key.time) != frameAt(local)) continue;
        if (!nearest || getWay(key) < getWay(*nearest)) nearest = &key;
    }
    return nearest;
}

// The result is the time of the key itself if that key stays where it is. For a parameter that
// makes slides and the time 1000, a key at 998.5 stays and 998.5 is returned, while one at 997 in
// the same frame moves to 1000.
double MoveKeyToCurrentTime(const MVSourceComposition& composition, MVObject& object, MVAnimationBase& parameter) {
    const double time = object.GetLocalTime(composition.currentTime);
    const MVKey* const key = FindKeyInFrame(composition, object, parameter, composition.currentTime);
    if (!key || IsSame(key->time, time)) return time;
    // A slide may begin there, with the keys of other objects. The current time can be a rounded one on it.
    if (key->time < time && key->time > time - 2 && MakesSlides(object, parameter)) return key->time;
    parameter.RetimeKey(*key, time);
    return time;
}

bool BelongsToSlide(MVObject& object, const MVAnimationBase& parameter) {
    for (const MVSlideLook& look : kSlideLooks) {
        if (FindLook(object, look.id) == &parameter) return !look.isState && look.id != MVPropertyId::Anchor;
    }
    // Text belongs to the slide even with keys; other parameters that aren't looks do so only
    // without them. Volume and the parameters of effects never do.
    const bool glides = parameter.HasKeys() && parameter.Id() != MVPropertyId::Text;
    return !glides && parameter.Id() != MVPropertyId::Volume && !object.GetEffects().FindBySerial(parameter.Serial());
}

void StartWriting(MVEdit& edit, MVSourceComposition& composition, MVObject& object, MVAnimationBase& parameter) {
    // Read before the calls below, which may themselves count as changes.
    const bool isFirst = !edit.HasChanged();
    const auto dividesSlide = [&] {
        return parameter.HasKeys() && !FindKeyInFrame(composition, object, parameter, composition.currentTime) &&
               MakesSlides(object, parameter);
    };
    if (isFirst && dividesSlide()) edit.GoToStartOfSlide(object);
    if (BelongsToSlide(object, parameter)) edit.KeepOnSlide(object);
    edit.Change(object);
    if (isFirst) composition.DeselectAllKeys();
}

std::vector<MVKeyId> ListUnseenPoses(const MVSourceComposition& composition, const MVObject& parent,
                                     const MVAnimationBase& parameter) {
    // An empty list means that only the current key changes.
    if (parent.Type() != MVNodeType::NullObject || !(parent.flags & kHasPoses)) return {};
    const std::vector<MVObject*> attached = composition.CollectDescendants(parent);
    const auto origin = static_cast<double>(parent.origin), now = parent.GetLocalTime(composition.currentTime);
    return VisitParameter(parameter, [&](const auto& value) {
        const auto current = value.GetValueAtTime(now);
        std::vector<MVKeyId> unseen;
        for (const auto& key : value.Keys()) {
            // A key counts until the next one, and the last key without end. With equal keys at 0,
            // 1000 and 2000, the current time 500 and a child seen only from 0 to 1000, the keys
            // at 1000 and 2000 are listed.
            const double next = &key == &value.Keys().back() ? HUGE_VAL : (&key)[1].time;
            const bool isSeen = std::ranges::any_of(attached, [&](const MVObject* object) {
                return !IsNeverSeen(*object) &&
                       GetSharedTime(GetTimeSpan(*object), {origin + key.time, origin + next}) > 1;
            });
            const bool isNow = key.time <= now && now < next;
            // If nothing attached is seen at the current key either, it isn't set apart from the
            // others, and none of them follows it.
            if (isNow && !isSeen) return std::vector<MVKeyId>();
            if (!isNow && !isSeen && key.value == current) unseen.push_back(key.id);
        }
        return unseen;
    });
}

MVKey& AddKeyOnWay(MVAnimationBase& parameter, double time) {
    return *VisitParameter(parameter, [=](auto& value) -> MVKey* {
        const auto keys = value.Keys();
        // Needs keys in order of time. For keys at 0 and 1000 and the time 400, this is the key at
        // 1000, and next[-1] the one at 0. One automatic neighbour is enough to rule out adding
        // the key on the curve.
        const auto next = std::ranges::lower_bound(keys, time, {}, &MVKey::time);
        const bool isBetween = next != keys.begin() && next != keys.end();
        const bool isSet = isBetween && !next[-1].Has(MVKey::Automatic) && !next->Has(MVKey::Automatic);
        return isSet ? &value.AddKeyOnCurve(time) : &value.AddKeyAtTime(time);
    });
}

bool IsOneOfSeveral(const MVObject& object) {
    // The object must lie directly in a composition, as the cast isn't checked.
    const auto& composition = static_cast<const MVSourceComposition&>(*object.Parent());
    return object.selected && std::ranges::any_of(composition.Objects(), [&](const MVObject& other) {
               return other.selected && &other != &object;
           });
}
