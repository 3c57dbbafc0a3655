// Removes noise: each pixel becomes the mean of nearby pixels with similar surroundings.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

struct LDenoiseParams {
    float strength = 0;  // the noise, relative to the range of a channel
    float spread = 1;    // tolerance for different surroundings; larger values smooth more
};

// The image becomes BGRA32; alpha stays. Images up to 11 pixels wide or high aren't changed.
LResult DenoiseNonLocalMeans(LTaskContext& task, LImageBuffer& image, const LDenoiseParams& params);
