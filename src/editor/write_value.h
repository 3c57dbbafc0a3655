// What the user sets a value to at the current time: a key, once the parameter has keys, else its constant.
#pragma once

#include "editor/edit.h"
#include "model/values/parameter.h"

// The keys that the edit has set are selected after it.
template <class T>
void WriteValue(MVEdit& edit, MVSourceComposition& scene, MVObject& object, MVAnimatedValue<T>& parameter, T value) {
    const bool isFirst = !edit.HasChanged();
    edit.Change(object);
    if (isFirst) scene.DeselectAllKeys();
    if (MVKey* const key = parameter.SetValueAtTime(std::move(value), object.GetLocalTime(scene.currentTime))) {
        key->Set(MVKey::Selected);
        parameter.UpdateKeyHandles(*key);
    }
    scene.lastChangedParameter = parameter.Serial();
}
