// Blends the layers of a composition.
#pragma once

#include "corelib/base/result.h"
#include "imaging/core/image_buffer.h"

// The numbers are stored in project files.
enum class LBlendMode {
    Normal = 0,
    Dissolve = 1,         // uses the same grains each time
    DancingDissolve = 2,  // uses other grains each time
    Darken = 3,
    Multiply = 4,
    Lighten = 8,
    Screen = 9,
    Overlay = 11,
    StencilAlpha = 16,  // these four aren't visible themselves, but show or hide the layers below
    StencilLuma = 17,
    SilhouetteAlpha = 18,
    SilhouetteLuma = 19,
};

// Draws the layer over the target. Both are premultiplied BGRA32; a target without pixels becomes transparent first.
// Fails without changes if types or sizes differ, the layer has no pixels, or the mode isn't valid. If an image is
// blended in parts, `origin` is the place of the target in it, so that the grains are the same as in the whole image.
LResult BlendImages(LBlendMode mode, LImageBuffer& target, const LImageBuffer& layer, LPoint origin = {});
