// Chooses a limited number of colours for an image, for GIF frames and effects.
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

enum class LPaletteMethod { MedianCut, Octree };  // MedianCut keeps the colours of images that have few

// Makes at most `colors` entries, or 8 if that is more, including the transparent one. `ignoreTransparency`: treats
// transparent pixels like all others. The palette is only valid if the result is Done.
LResult GeneratePalette(LTaskContext& task, const LImageBuffer& image, int colors, LImagePalette& palette,
                        LPaletteMethod method = LPaletteMethod::MedianCut, bool ignoreTransparency = false);
