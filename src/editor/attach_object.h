// Objects that are attached to others. Children follow their parent's motion at the times counted from their own
// origin, so both need the same one.
#pragma once

#include "model/composition.h"

// Gives the object another parent, or none. It stays in its place at the current time. With what is attached to it, it
// takes over the origin of its parent, unless it is a clip, whose source begins there.
void AttachObject(const MVSourceComposition& composition, MVObject& object, MVTransform* parent);

bool HasOriginOfParent(const MVSourceComposition& composition, const MVObject& object);  // false for clips
void MoveOrigin(MVObject& object, int64_t origin);  // the bar and the keys stay in place
