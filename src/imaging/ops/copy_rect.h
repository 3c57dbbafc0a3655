// A rectangle of one image onto another, between any packed RGB types. What reaches out of either image is left
// out. Rows count as they lie in memory.
#pragma once

#include "imaging/core/image_buffer.h"

// False for other types and without pixels.
bool BlitImageRect(const LImageBuffer& source, const LRectangle& area, LImageBuffer& target, LPoint at);

// Draws it over what is there, by the source's alpha. Packed RGB types alone. In a straight target both alphas add up.
bool CopyImageRectAnyFormat(const LImageBuffer& source, const LRectangle& area, LImageBuffer& target, LPoint at);
