// Effects that are as large as the object is seen: blur, blocks, tiles.
#pragma once

#include "media/source.h"
#include "model/effect_list.h"

// `pixelScale` as in MVEffectView. `upstream` itself for other effects, and when the parameter is missing.
LMediaSourceRef MakeScaledEffect(const LMediaSourceRef& upstream, const MVEffect& effect, double pixelScale);

// How far the effects spread the pixels of the object, as the sigma of a Gauss curve in pixels.
double GetLargestBlur(const MVEffectList& effects, double time, double pixelScale);
