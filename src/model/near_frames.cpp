#include "model/near_frames.h"

#include "model/time_math.h"

// Where a look changes at once, two keys follow each other within the same frame, and keep their distance: the new look
// begins on the frame or, backwards, the old one ends there.
void PutNearKeysOnFrames(MVModelNode& part, const MVObject& object, double frameRate) {
    constexpr double kMostDistance = 2;  // a millisecond, unless the object was slowed down
    for (MVAnimationBase* parameter : CollectParameters(part)) {
        const MVKeyList keys = parameter->KeyList();
        for (size_t first = 0, end = 0; first < keys.size(); first = end) {
            do ++end;
            while (end < keys.size() && keys[end].time - keys[end - 1].time <= kMostDistance);
            const double time = static_cast<double>(object.origin) + keys[object.speed < 0 ? first : end - 1].time;
            const double way = OnNearFrame(time, frameRate) - time;
            for (size_t i = first; i < end; ++i) keys[i].time += way;
        }
    }
}
