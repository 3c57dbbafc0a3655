// Images of half the size, and back: the first and the last step of a wide blur. Both soften the image as a Gauss
// curve with kHalvingVariance would, in pixels of the larger one.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

constexpr double kHalvingVariance = 0.75;

// Pixels of 1, 3 or 4 bytes. Their channels are independent: colours have to be premultiplied or opaque.
LResult HalveImage(LTaskContext& task, LImageBuffer& half, const LImageBuffer& image);  // odd sides are rounded up
LResult DoubleImage(LTaskContext& task, LImageBuffer& image,
                    const LImageBuffer& half);  // of the size that HalveImage had
