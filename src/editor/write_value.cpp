#include "editor/write_value.h"

#include <algorithm>
#include <cmath>

#include "model/time_math.h"

MVKey* FindKeyInFrame(const MVSourceComposition& composition, const MVObject& object, MVAnimationBase& parameter,
                      int64_t time) {
    const double local = object.GetLocalTime(time);
    const auto frameAt = [&](double keyTime) {
        return FrameAt(static_cast<double>(object.origin) + keyTime, composition.format.frameRate);
    };
    MVKey* nearest = nullptr;
    for (MVKey& key : parameter.KeyList()) {
        if (frameAt(key.time) != frameAt(local)) continue;
        if (!nearest || std::abs(key.time - local) < std::abs(nearest->time - local)) nearest = &key;
    }
    return nearest;
}

void MoveKeyToCurrentTime(const MVSourceComposition& composition, const MVObject& object, MVAnimationBase& parameter) {
    const double time = object.GetLocalTime(composition.currentTime);
    const MVKey* const key = FindKeyInFrame(composition, object, parameter, composition.currentTime);
    if (key && !IsSame(key->time, time)) parameter.RetimeKey(*key, time);
}

bool IsOneOfSeveral(const MVObject& object) {
    const auto& composition = static_cast<const MVSourceComposition&>(*object.Parent());
    return object.selected && std::ranges::any_of(composition.Objects(), [&](const MVObject& other) {
               return other.selected && &other != &object;
           });
}
