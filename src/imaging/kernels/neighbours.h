// Effects that depend on the neighbours of each pixel.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

// Makes an image that shows how much each channel changes around a pixel. Alpha is copied. False for types other than
// BGRA32 and BGR24, and for images smaller than 3 x 3 pixels. The target may be the source.
bool DetectEdges(LImageBuffer& target, const LImageBuffer& source);

// Gives each pixel the mean colour of the most frequent brightness within `radius` (3 to 21) pixels.
// The image becomes BGRA32; alpha stays.
LResult OilPaintImage(LTaskContext& task, LImageBuffer& image, int radius);
