// Covers an image with raised tiles, each in the mean colour of what lies under it.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

enum class LTileLayout { Bricks = 0, Hexagons = 1 };

struct LTileRelief {
    double count = 20;    // tiles fit so many times into the height
    double relief = 0.1;  // the width of their round edges, to their height
    LTileLayout layout = LTileLayout::Bricks;
    LPoint origin = {};  // where the first one lies, also outside of the image
};

// The image becomes BGRA32; alpha stays. Failed: also without a positive count, and for tiles far beyond its size.
LResult RenderTileRelief(LTaskContext& task, LImageBuffer& image, const LTileRelief& tiles);
