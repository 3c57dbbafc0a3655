#include "effects/nodes/chain.h"

#include "effects/nodes/color_effects.h"
#include "effects/nodes/scaled.h"

LMediaSourceRef MakeEffectChain(LMediaSourceRef source, const MVEffectList& effects, double pixelScale) {
    LMediaSourceRef chain = std::move(source);
    for (const MVEffect& effect : effects.Effects()) {
        if (!effect.enabled) continue;
        LMediaSourceRef node = MakeScaledEffect(effect, chain, pixelScale);
        if (!node) node = MakeColorEffect(effect, chain);
        if (node) chain = node;
    }
    return chain;
}
