// Backwards, a frame shows how it began forwards. So after an object was turned around, its keys have to come earlier,
// by up to a frame.
#pragma once

#include "model/object.h"

// Leaves out the keys of texts, which last until the next key, and of the volume, which has no frames.
void LeadKeys(MVObject& object, double time);
