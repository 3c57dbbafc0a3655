/*
 * Shifts an object's keys in time; the volume is recognised by its address, texts by type.
 */
#include "model/reversed_keys.h"

void LeadKeys(MVObject& object, double time) {
    for (MVAnimationBase* parameter : CollectParameters(object)) {
        const bool hasFrames = parameter != &object.GetVolume() && parameter->Type() != MVNodeType::Text;
        if (hasFrames) parameter->MapKeyTimes(time, 1);
    }
}
