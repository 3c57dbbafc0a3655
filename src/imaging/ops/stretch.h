// Scales images with whole numbers and without divisions. This is quick, but coarser than ScaleImage.
#pragma once

#include "imaging/core/image_buffer.h"

// Both images have pixels of the same type, and the same form of alpha.
bool StretchImage(LImageBuffer& target, const LImageBuffer& source);      // packed RGB types; at least 2 x 2 pixels
bool ScalePlanarFrame(LImageBuffer& target, const LImageBuffer& source);  // YUV with three planes, top row first
