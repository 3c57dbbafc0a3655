// Effects for which the pixels around each one count.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

// How much each channel changes around a pixel, as an image of its own with the same alpha. BGRA32 or BGR24, and at
// least 3 x 3 pixels, else false. The target may be the source.
bool DetectEdges(LImageBuffer& target, const LImageBuffer& source);

// Each pixel takes the mean colour of the brightness that is most frequent around it, up to `radius` (3 to 21) away.
// The image becomes BGRA32; alpha stays.
LResult OilPaintImage(LTaskContext& task, LImageBuffer& image, int radius);
