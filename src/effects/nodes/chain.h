// The effects of an object as nodes, one after the other.
#pragma once

#include "corelib/base/geometry.h"
#include "media/source.h"
#include "model/effect_list.h"

// How an object is seen.
struct MVEffectView {
    // In 20,000 pixels of its width and height together: blurs and blocks grow with it.
    double pixelScale = 0;
    // All of it, in the pixels of its images, which may show but a part. Empty: the images themselves.
    LRectangle whole = {};
};

// Chains the effects that are on. Snowflakes, once at most, fall in front of all others.
LMediaSourceRef MakeEffectChain(LMediaSourceRef source, const MVEffectList& effects, const MVEffectView& view);
