/*
 * Wraps the source in a node per enabled effect, the last one outermost; an effect that yields no
 * node is passed over.
 */
#include "effects/nodes/chain.h"

#include "effects/nodes/scaled.h"

LMediaSourceRef MakeEffectChain(LMediaSourceRef source, const MVEffectList& effects, double pixelScale) {
    LMediaSourceRef chain = std::move(source);
    for (const MVEffect& effect : effects.Effects()) {
        if (!effect.enabled) continue;
        if (const LMediaSourceRef node = MakeScaledEffect(effect, chain, pixelScale)) chain = node;
    }
    return chain;
}
