// Effects whose size follows the size at which the object is shown: blur, blocks, tiles.
#pragma once

#include "effects/nodes/chain.h"

// Returns `upstream` itself for other effects, and if a parameter is missing.
LMediaSourceRef MakeScaledEffect(const LMediaSourceRef& upstream, const MVEffect& effect, const MVEffectView& view);

// How far the effects blur the object: the sigma of a Gauss curve, in pixels.
double GetLargestBlur(const MVEffectList& effects, double time, double pixelScale);

// The largest distance, in pixels, at which a pixel changes others without being blurred into them: within a block or a
// tile, and where the object is sharpened.
double GetReach(const MVEffectList& effects, double time, const MVEffectView& view);
