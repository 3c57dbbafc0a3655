// Sets a property at the current time: writes a key if the property has keys, else its constant.
#pragma once

#include <algorithm>
#include <functional>

#include "editor/edit.h"
#include "editor/slides/slide_flags.h"
#include "model/time_math.h"
#include "model/values/parameter.h"

// The key that lies in the same frame as `time` (of the composition), the nearest one if there are several; or null.
MVKey* FindKeyInFrame(const MVSourceComposition& composition, const MVObject& object, MVAnimationBase& parameter,
                      int64_t time);

// If the current frame has a key that isn't exactly at the current time, moves it there. A change of speed leaves keys
// between two frames, and a new value would otherwise get its own key and last for only one frame. Returns the time of
// the object to which a new value belongs.
double MoveKeyToCurrentTime(const MVSourceComposition& composition, MVObject& object, MVAnimationBase& parameter);

// True if other objects are selected as well. An edit of all of them selects none of the keys that it sets: what the
// user deletes or copies next are these objects.
bool IsOneOfSeveral(const MVObject& object);

// True for what a slide doesn't share with its copies. What moves from one slide to the next may do so in between, also
// a mask with keys, but a colour or another text would be there before its slide is seen. Only effects that were copied
// along stay the same on all slides.
bool BelongsToSlide(MVObject& object, const MVAnimationBase& parameter);

// Call it before reading the old value: while slides are shown, the first change goes to the start of the slide if a
// key at the current time would divide it, and what belongs to the slide changes only there.
void StartWriting(MVEdit& edit, MVSourceComposition& composition, MVObject& object, MVAnimationBase& parameter);

// The keys of a parent on other slides that go along with its current value, as they are equal and nothing attached to
// it is seen there. Otherwise, what is only on this slide would glide away from its place.
std::vector<MVKeyId> ListUnseenPoses(const MVSourceComposition& composition, const MVObject& parent,
                                     const MVAnimationBase& parameter);

// After the edit, exactly the keys that it has set are selected, or none if it is an edit of several objects.
template <class T>
void WriteValue(MVEdit& edit, MVSourceComposition& composition, MVObject& object, MVAnimatedValue<T>& parameter,
                T value) {
    StartWriting(edit, composition, object, parameter);
    const double time = MoveKeyToCurrentTime(composition, object, parameter);
    const std::vector<MVKeyId> unseen =
        edit.IsOnSlide() ? ListUnseenPoses(composition, object, parameter) : std::vector<MVKeyId>();
    for (const MVKeyId pose : unseen) parameter.FindKey(pose)->value = value;
    if (MVKey* const key = parameter.SetValueAtTime(std::move(value), time)) {
        key->Set(MVKey::Selected, !IsOneOfSeveral(object));
        parameter.UpdateKeyHandles(*key);
    }
    for (const MVKeyId pose : unseen) parameter.UpdateKeyHandles(*parameter.FindKey(pose));
}

// True if an edit on the canvas, or from a list, changes an object that isn't there now. It gets no key, which nobody
// would see.
inline bool ChangesUnseenKeys(const MVSourceComposition& composition, const MVObject& object,
                              const MVAnimationBase& parameter) {
    return parameter.HasKeys() && !composition.IsObjectThere(object, composition.currentTime);
}

// For an edit of all selected objects. If this one isn't there now, all its keys change by the same difference.
template <class T>
void WriteValueOfSeveral(MVEdit& edit, MVSourceComposition& composition, MVObject& object,
                         MVAnimatedValue<T>& parameter, const T& value) {
    StartWriting(edit, composition, object, parameter);
    if (!ChangesUnseenKeys(composition, object, parameter)) {
        return WriteValue(edit, composition, object, parameter, value);
    }
    const T change = value - parameter.GetValueAtTime(object.GetLocalTime(composition.currentTime));
    parameter.MapValues([&](const T& before) { return before + change; }, [](const T& handle) { return handle; });
}

// For an object from a list, which may not be there now. Then it has the new value wherever it had the old one.
template <class T>
void WriteValueOfListed(MVEdit& edit, MVSourceComposition& composition, MVObject& object, MVAnimatedValue<T>& parameter,
                        const T& value) {
    StartWriting(edit, composition, object, parameter);
    if (!ChangesUnseenKeys(composition, object, parameter))
        return WriteValue(edit, composition, object, parameter, value);
    const T old = parameter.GetValueAtTime(object.GetLocalTime(composition.currentTime));
    parameter.MapValues([&](const T& each) { return each == old ? value : each; }, std::identity());
}

// The object's own time at which it begins to be seen.
inline double GetFirstSeenTime(const MVObject& object) {
    return static_cast<double>(std::max(object.inPoint, -object.origin));
}

// True if a change at `time` (object time) can be animated from the start of the object. Before its start and behind
// its end, the new value would never be reached.
inline bool CanAnimateChange(const MVObject& object, double time) {
    const auto end = static_cast<double>(object.inPoint + object.duration);
    return time > GetFirstSeenTime(object) + kTolerance && time <= end;
}

// After the constant has changed at `time` (object time): animates the change with two keys, for the old value at the
// start of the object and for the new one at `time`.
template <class T>
void AddKeysForChange(const MVObject& object, MVAnimatedValue<T>& parameter, const T& before, double time) {
    const T now = parameter.constant;
    parameter.UpdateKeyHandles(parameter.SetKeyAtTime(before, GetFirstSeenTime(object)));
    MVKey& key = parameter.SetKeyAtTime(now, time);
    parameter.UpdateKeyHandles(key);
    key.Set(MVKey::Selected, !IsOneOfSeveral(object));
}

// Between two keys that the user has eased or made straight, the new key leaves the way as it is.
MVKey& AddKeyOnWay(MVAnimationBase& parameter, double time);

// Gives the parameter a key wherever `other` has one, so that a change at one time leaves the others alone.
template <class T>
void FollowKeys(MVPointParameter& parameter, const MVAnimatedValue<T>& other) {
    const bool isAnchor = parameter.Id() == MVPropertyId::Anchor;  // each part of a drawing keeps its own one
    for (const MVKey& key : other.Keys()) {
        if (key.flags & kOtherSlide || (isAnchor && key.flags & kLeadsOn)) continue;
        AddKeyOnWay(parameter, key.time).flags |= key.flags & (kLeadsOn | kLedToDeleted);
    }
}
