// Adds grains like those of photographic film.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

struct LNoise {
    double strength = 0.25;  // opacity of the grains; 0 to 1, like the other values
    double colors = 0;       // 0: all grains are grey
    double coverage = 1;     // share of the image with grains
    int64_t time = 0;        // the time of the frame; a frame always gets the same grains
    double size = 1;         // of a grain, in pixels
    LPoint origin = {};      // the grains belong to this point, which may be outside of the image

    LResult Apply(LTaskContext& task, LImageBuffer& image) const;  // for the same images as the functions in color.h
};
