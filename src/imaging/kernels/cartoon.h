// Few colours and dark outlines, as in drawings.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

struct LCartoon {
    int colors = 11;         // 1 to 64
    int edgeThreshold = 58;  // weaker edges, of 0 to 255, aren't drawn
    double blurRadius = 5;   // before the edges are looked for: only large ones stay

    LResult Apply(LTaskContext& task, LImageBuffer& image) const;  // straight; it becomes BGRA32
};
