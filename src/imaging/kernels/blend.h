// Puts the layers of a composition together.
#pragma once

#include "corelib/base/result.h"
#include "imaging/core/image_buffer.h"

// The numbers stand in project files.
enum class LBlendMode {
    Normal = 0,
    Dissolve = 1,         // the same grains each time
    DancingDissolve = 2,  // other grains each time
    Darken = 3,
    Multiply = 4,
    Lighten = 8,
    Screen = 9,
    Overlay = 11,
    StencilAlpha = 16,  // these four keep or cut out what is under the layer, and don't show the layer itself
    StencilLuma = 17,
    SilhouetteAlpha = 18,
    SilhouetteLuma = 19,
};

// Draws the layer over the target. Both are BGRA32 and premultiplied; a target without pixels is given transparent
// ones. Fails, and changes nothing, when types or sizes differ, without a layer, and for numbers that are no mode.
// `origin`: where the target lies in an image that is blended part by part, so that the grains are those of the whole.
LResult BlendImages(LBlendMode mode, LImageBuffer& target, const LImageBuffer& layer, LPoint origin = {});
