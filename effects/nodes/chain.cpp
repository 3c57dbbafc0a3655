#include "effects/nodes/chain.h"

LMediaSourceRef MakeEffectChain(LMediaSourceRef source, const MVEffectList&, double) { return source; }
