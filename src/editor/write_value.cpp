#include "editor/write_value.h"

#include <cmath>

#include "model/time_math.h"

MVKey* FindKeyInCurrentFrame(const MVSourceComposition& composition, const MVObject& object,
                             MVAnimationBase& parameter) {
    const double time = object.GetLocalTime(composition.currentTime);
    const auto frameAt = [&](double keyTime) {
        return FrameAt(static_cast<double>(object.origin) + keyTime, composition.format.frameRate);
    };
    MVKey* nearest = nullptr;
    for (MVKey& key : parameter.KeyList()) {
        if (frameAt(key.time) != frameAt(time)) continue;
        if (!nearest || std::abs(key.time - time) < std::abs(nearest->time - time)) nearest = &key;
    }
    return nearest;
}

void MoveKeyToCurrentTime(const MVSourceComposition& composition, const MVObject& object, MVAnimationBase& parameter) {
    const double time = object.GetLocalTime(composition.currentTime);
    const MVKey* const key = FindKeyInCurrentFrame(composition, object, parameter);
    if (key && !IsSame(key->time, time)) parameter.RetimeKey(*key, time);
}
