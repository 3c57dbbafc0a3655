// What grows from one of its edges, such as water in a glass, stays there on its way.
#pragma once

#include "model/object.h"

// Between two keys, its size changes evenly, but its place has automatic handles, which any other key may bend: they
// become straight. Call it after keys were added or changed. Returns false if nothing had to be done.
bool KeepFixedEdges(MVObject& object);
