// Crops an image and rotates it by a multiple of 90 degrees.
#pragma once

#include "corelib/base/result.h"
#include "imaging/core/image_buffer.h"

// `area`: a rectangle of the rotated image. Outside of the image the result is transparent, or black for YUV types.
// `angle`: 0, 90, 180 or 270 degrees clockwise. A target without pixels gets the size of the area. Otherwise it has to
// be of the same type, and gets as much as fits.
LResult CropTurnImage(LImageBuffer& to, const LImageBuffer& from, const LRectangle& area, int angle);
