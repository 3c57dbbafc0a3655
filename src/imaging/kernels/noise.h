// Grains like those of a film.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

struct LNoise {
    double strength = 0.25;  // of a grain over the image, 0 to 1 as the others
    double colors = 0;       // 0: all grains are grey
    double coverage = 1;     // of the image
    int64_t time = 0;        // of the frame: each has grains of its own, the same ones whenever it is drawn

    LResult Apply(LTaskContext& task, LImageBuffer& image) const;  // as the kernels of color.h
};
