// Applies the effects of an object, with one node for each.
#pragma once

#include "corelib/base/geometry.h"
#include "media/source.h"
#include "model/effect_list.h"

// How an object is seen.
struct MVEffectView {
    // The sum of its width and height in pixels, divided by 20,000. Blurs and blocks grow with it.
    double pixelScale = 0;
    // The area of the whole object, in pixels of its images, which may show only a part of it. Empty: they show all.
    LRectangle whole = {};
};

// Applies the effects that are switched on. Snowflakes come last, and only once.
LMediaSourceRef MakeEffectChain(LMediaSourceRef source, const MVEffectList& effects, const MVEffectView& view);
