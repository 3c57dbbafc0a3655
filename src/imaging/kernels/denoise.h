// Takes the noise out of an image: each pixel becomes the mean of those nearby whose surroundings look alike.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

struct LDenoiseParams {
    float strength = 0;  // how much noise there is, to the range of a channel
    float spread = 1;    // how alike surroundings have to be; larger values smooth more
};

// The image becomes BGRA32, or it fails; alpha stays. Up to 11 pixels wide or high it isn't changed.
LResult DenoiseNonLocalMeans(LTaskContext& task, LImageBuffer& image, const LDenoiseParams& params);
