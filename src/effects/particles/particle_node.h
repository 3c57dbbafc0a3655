// Draws balloons, snowflakes or snow over the images.
#pragma once

#include "effects/particles/emitter.h"
#include "effects/particles/sprites.h"

// `whole`: what the particles cross, in the pixels of the images, which may show but a part of it. Empty: each
// image itself.
LMediaSourceRef MakeParticleNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params,
                                 const LRectangle& whole);
inline LMediaSourceRef MakeParticleNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params) {
    return MakeParticleNode(std::move(upstream), std::move(params), {});
}

// Onto a premultiplied BGRA32 image whose top left shows the point `origin`.
LResult PaintParticles(LTaskContext& task, LImageBuffer& image, LPoint origin, const std::vector<MVParticle>& particles,
                       const MVSpriteSet& sprites);
