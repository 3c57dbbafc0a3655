// Applies the effects of an object, with one node for each.
#pragma once

#include "effects/nodes/effect_view.h"
#include "model/effect_list.h"

// Applies the effects that are switched on. Snowflakes come last, and only once.
LMediaSourceRef MakeEffectChain(LMediaSourceRef source, const MVEffectList& effects, const MVEffectView& view);
