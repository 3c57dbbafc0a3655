// Effects that depend on the neighbours of each pixel.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

// Makes an image that shows how much each channel changes within `distance` pixels. A distance that isn't whole mixes
// the edges of two. Alpha is copied. False for types other than BGRA32 and BGR24, and for images too small to have a
// pixel with all its neighbours. The target may be the source.
bool DetectEdges(LImageBuffer& target, const LImageBuffer& source, double distance = 1);

// Gives each pixel the mean colour of the most frequent brightness within `radius` (3 to 21) pixels.
// The image becomes BGRA32; alpha stays.
LResult OilPaintImage(LTaskContext& task, LImageBuffer& image, int radius);
