// Shows videos smaller than they are.
#pragma once

#include "imaging/core/image_buffer.h"

// Shrinks a YUV image with three planes to half the size or less, and converts it to BGRA32. Colours stay as sharp as
// the size allows. This takes much less time than converting the whole image first. False without memory.
bool ShrinkYuvToBgra(const LImageBuffer& source, LImageBuffer& target, LSize size);
