// Blends the layers of a composition.
#pragma once

#include "corelib/base/result.h"
#include "imaging/core/image_buffer.h"

// The numbers are stored in project files.
enum class LBlendMode {
    Normal = 0,
    Dissolve = 1,         // the same grains each time
    DancingDissolve = 2,  // other grains each time
    Darken = 3,
    Multiply = 4,
    Lighten = 8,
    Screen = 9,
    Overlay = 11,
    StencilAlpha = 16,  // these four show or hide what is below the layer, and not the layer itself
    StencilLuma = 17,
    SilhouetteAlpha = 18,
    SilhouetteLuma = 19,
};

// Draws the layer over the target. Both are premultiplied BGRA32; a target without pixels becomes transparent first.
// Fails without changes if types or sizes differ, the layer has no pixels, or the mode isn't valid. `origin`: the place
// of the target in an image that is blended in parts, for the same grains as in the whole image.
LResult BlendImages(LBlendMode mode, LImageBuffer& target, const LImageBuffer& layer, LPoint origin = {});
