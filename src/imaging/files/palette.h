// The colours that show an image best when there may be only so many, for GIF frames and effects.
#pragma once

#include <vector>

#include "corelib/base/color.h"
#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

struct LImagePalette {
    std::vector<LGuiColor> entries;
    int transparentIndex = -1;  // the entry that stands for transparent pixels, always the last one
};

enum class LPaletteMethod { MedianCut, Octree };  // exact for images of few colours; the other suits even gradients

// At most `colors` entries, the transparent one included. `ignoreTransparency`: transparent pixels are like all others.
// Says what went wrong; the palette counts only when done.
LResult GeneratePalette(LTaskContext& task, const LImageBuffer& image, int colors, LImagePalette& palette,
                        LPaletteMethod method = LPaletteMethod::MedianCut, bool ignoreTransparency = false);
