// Covers an image with raised tiles, each in the mean colour of the pixels below it.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

enum class LTileLayout { Bricks = 0, Hexagons = 1 };

struct LTileRelief {
    double count = 20;    // tiles in the height of the image
    double relief = 0.1;  // the width of their round edges, relative to their height
    LTileLayout layout = LTileLayout::Bricks;
    LPoint origin = {};  // the place of one tile; may be outside of the image
};

// The image becomes BGRA32; alpha stays. Also fails if the count isn't positive, or tiles are much larger than the
// image.
LResult RenderTileRelief(LTaskContext& task, LImageBuffer& image, const LTileRelief& tiles);
