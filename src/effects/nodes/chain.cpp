/*
 * Builds the chain of nodes for an object by wrapping the source in one node after another, in the
 * order of the list. If the view has a miniature, it gets the same effects in step with the
 * source.
 */
#include "effects/nodes/chain.h"

#include "effects/nodes/scaled.h"
#include "effects/nodes/video_nodes.h"
#include "effects/records/object_effects.h"

namespace {

LMediaSourceRef MakeNode(const LMediaSourceRef& upstream, const MVEffect& effect, const MVEffectView& view) {
    switch (effect.effectId) {
        case EffectPixelate:
        case EffectBlurSharpen:
        case EffectTiles: return MakeScaledEffect(upstream, effect, view);
    }
    auto params = CreateEffectParameterSet(effect);
    // An effect without a parameter set is left out: the chain goes on with the same node.
    return params ? CreateVideoNode(upstream, std::move(params), view) : upstream;
}

MVEffectView ViewOfMiniature(const MVEffectView& view) {
    const double scale = view.miniatureScale;
    return {
        .pixelScale = view.pixelScale * scale, .shorterSide = view.shorterSide * scale, .grain = view.grain * scale};
}

}  // namespace

LMediaSourceRef MakeEffectChain(LMediaSourceRef source, const MVEffectList& effects, const MVEffectView& seen) {
    const MVEffectView small = ViewOfMiniature(seen);
    MVEffectView view = seen;  // its miniature has the effects so far
    // The order matters: the node gets the miniature as it is before this effect, which matches
    // the images that the node reads. Only then does the miniature get the effect, too.
    const auto add = [&](const MVEffect& effect) {
        source = MakeNode(source, effect, view);
        if (view.miniature) view.miniature = MakeNode(view.miniature, effect, small);
    };
    const MVEffect* snowflakes = nullptr;
    for (const MVEffect& effect : effects.Effects()) {
        if (!effect.enabled) continue;
        if (effect.effectId != EffectSnowflakes) {
            add(effect);
        } else if (!snowflakes) {
            snowflakes = &effect;
        }
    }
    if (snowflakes) add(*snowflakes);
    return source;
}
