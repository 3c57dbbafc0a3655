// After keys were moved by whole milliseconds, they may lie just beside the start of their frame, and behind it they
// would be seen a frame late.
#pragma once

#include "model/object.h"

// Puts such keys on their frames. `part` is the object itself, or an effect or a mask for it.
void PutNearKeysOnFrames(MVModelNode& part, const MVObject& object, double frameRate);
