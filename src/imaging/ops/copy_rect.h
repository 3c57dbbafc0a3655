// Copies a rectangle of an image to another one. Parts outside of either image are left out. Rows are numbered in the
// order of memory.
#pragma once

#include "imaging/core/image_buffer.h"

// False without a conversion between the types, and without pixels.
bool BlitImageRect(const LImageBuffer& source, const LRectangle& area, LImageBuffer& target, LPoint at);

// Blends the rectangle over the target, using the source's alpha. Only for packed RGB types. In a straight target both
// alphas are added.
bool CopyImageRectAnyFormat(const LImageBuffer& source, const LRectangle& area, LImageBuffer& target, LPoint at);
