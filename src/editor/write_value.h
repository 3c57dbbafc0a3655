// What the user sets a value to at the current time: a key, once the parameter has keys, else its constant.
#pragma once

#include "editor/edit.h"
#include "model/values/parameter.h"

// The keys that the edit has set are selected after it.
template <class T>
void WriteValue(MVEdit& edit, MVSourceComposition& composition, MVObject& object, MVAnimatedValue<T>& parameter,
                T value) {
    const bool isFirst = !edit.HasChanged();
    edit.Change(object);
    if (isFirst) composition.DeselectAllKeys();
    if (MVKey* const key = parameter.SetValueAtTime(std::move(value), object.GetLocalTime(composition.currentTime))) {
        key->Set(MVKey::Selected);
        parameter.UpdateKeyHandles(*key);
    }
    composition.lastChangedParameter = parameter.Serial();
}

// The constant has changed at that time of the object: with keys for before and after it moves from one to the other.
template <class T>
void AddKeysForChange(MVAnimatedValue<T>& parameter, const T& before, double time) {
    const T now = parameter.constant;
    parameter.UpdateKeyHandles(parameter.SetKeyAtTime(before, 0));
    MVKey& key = parameter.SetKeyAtTime(now, time);
    parameter.UpdateKeyHandles(key);
    key.Set(MVKey::Selected);
}
