// Images in another size by whole numbers alone, without a division: quick, and coarser than ScaleImage.
#pragma once

#include "imaging/core/image_buffer.h"

// The whole source into another image of the same type. Both have pixels, and the same form of alpha.
bool StretchImage(LImageBuffer& target, const LImageBuffer& source);      // packed RGB types from 2 x 2 pixels on
bool ScalePlanarFrame(LImageBuffer& target, const LImageBuffer& source);  // YUV with three planes, top row first
