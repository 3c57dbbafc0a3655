#pragma once

#include <span>

#include "model/composition.h"

// Moves the objects in front of the anchor or behind it, with all that is below them in the list: a whole character
// comes in front of another or behind it. The anchor must not be one of them.
void MoveObjects(MVSourceComposition& composition, std::span<const MVObject* const> objects, const MVObject& anchor,
                 bool behind);
