// The cartoon effect: few colours and dark outlines, as in drawings.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

struct LCartoon {
    int colors = 11;         // 1 to 64
    int edgeThreshold = 58;  // 0 to 255; weaker edges aren't drawn
    double blurRadius = 5;   // applied before edges are detected, to keep only large ones

    LResult Apply(LTaskContext& task, LImageBuffer& image) const;  // the image has to be straight, and becomes BGRA32
};
