#include "editor/write_value.h"

#include <cmath>

#include "model/time_math.h"

void MoveKeyToCurrentTime(const MVSourceComposition& composition, const MVObject& object, MVAnimationBase& parameter) {
    const double time = object.GetLocalTime(composition.currentTime);
    const auto frameAt = [&](double keyTime) {
        return FrameAt(static_cast<double>(object.origin) + keyTime, composition.format.frameRate);
    };
    const MVKey* nearest = nullptr;
    for (const MVKey& key : parameter.KeyList()) {
        if (frameAt(key.time) != frameAt(time)) continue;
        if (!nearest || std::abs(key.time - time) < std::abs(nearest->time - time)) nearest = &key;
    }
    if (nearest && !IsSame(nearest->time, time)) parameter.RetimeKey(*nearest, time);
}
