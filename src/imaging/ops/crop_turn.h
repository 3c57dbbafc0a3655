// Cuts a rectangle out of an image and turns it by quarter turns on the way.
#pragma once

#include "corelib/base/result.h"
#include "imaging/core/image_buffer.h"

// `area` counts in the turned image and may reach out of it: there the result is transparent, YUV types black.
// `angle`: 0, 90, 180 or 270 degrees clockwise. A target without pixels gets the area's size; one that has them must be
// of the same type, and takes what fits.
LResult CropTurnImage(LImageBuffer& to, const LImageBuffer& from, const LRectangle& area, int angle);
