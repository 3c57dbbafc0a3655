// Gives an object another parent, or none. It stays in its place at the current time.
#pragma once

#include "model/composition.h"

// Children follow their parent's motion at the times counted from their own origin. So the object takes over the origin
// of its parent, together with what is attached to it, unless it is a clip, whose source begins there.
void AttachObject(const MVSourceComposition& composition, MVObject& object, MVTransform* parent);
