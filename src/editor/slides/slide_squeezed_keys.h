// On a slide that gets too short for them, the keys of letters, masks and effects come closer to each other. They
// remember their times, and have them again when the slide is long enough, also after the project was closed.
#pragma once

#include "model/object.h"

void KeepKeyTimes(MVObject& object);  // before it is placed on a page that may have another length
void ReturnKeyTimes(MVObject& object, double lengthBefore);  // afterwards
