// Effects that are as large as the object is seen: blur, blocks, tiles.
#pragma once

#include "effects/nodes/chain.h"

// Returns `upstream` itself for other effects, and when the parameter is missing.
LMediaSourceRef MakeScaledEffect(const LMediaSourceRef& upstream, const MVEffect& effect, const MVEffectView& view);

// How far the effects spread the pixels of the object, as the sigma of a Gauss curve in pixels.
double GetLargestBlur(const MVEffectList& effects, double time, double pixelScale);

// How many pixels beside one count for it: those of its block or tile.
double GetLargestBlock(const MVEffectList& effects, double time, double pixelScale);
