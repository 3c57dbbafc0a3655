#include "effects/nodes/chain.h"

#include "effects/nodes/scaled.h"
#include "effects/nodes/video_nodes.h"
#include "effects/particles/particle_node.h"
#include "effects/records/object_effects.h"

namespace {

LMediaSourceRef MakeNode(const LMediaSourceRef& upstream, const MVEffect& effect, const MVEffectView& view) {
    switch (effect.effectId) {
        case EffectPixelate:
        case EffectBlurSharpen:
        case EffectTiles: return MakeScaledEffect(upstream, effect, view);
    }
    auto params = CreateEffectParameterSet(effect);
    if (!params) return upstream;
    if (IsParticleEffectId(effect.effectId)) return MakeParticleNode(upstream, std::move(params), view.whole);
    return CreateVideoNode(upstream, std::move(params));
}

}  // namespace

LMediaSourceRef MakeEffectChain(LMediaSourceRef source, const MVEffectList& effects, const MVEffectView& view) {
    const MVEffect* snowflakes = nullptr;
    for (const MVEffect& effect : effects.Effects()) {
        if (!effect.enabled) continue;
        if (effect.effectId != EffectSnowflakes) {
            source = MakeNode(source, effect, view);
        } else if (!snowflakes) {
            snowflakes = &effect;
        }
    }
    return snowflakes ? MakeNode(source, *snowflakes, view) : source;
}
