// The effects of an object as nodes, one after the other.
#pragma once

#include "media/source.h"
#include "model/effect_list.h"

// Those that are on. `pixelScale`: how large the object is seen, in 20,000 pixels of width and height together; blurs
// and blocks grow with it. What gives no node is left out.
LMediaSourceRef MakeEffectChain(LMediaSourceRef source, const MVEffectList& effects, double pixelScale);
