// Keys that were dragged or pasted replace those that lay in their frames: of two, only one could be seen.
#pragma once

#include "model/object.h"

// Removes the keys of `parameter`, except selected ones, from the frames in which `by` has selected keys. Both belong
// to the object, and may be the same.
void RemoveCoveredKeys(const MVObject& object, MVAnimationBase& parameter, MVAnimationBase& by, double frameRate);
