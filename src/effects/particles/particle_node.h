// Draws balloons, snowflakes or snow over the images.
#pragma once

#include "effects/particles/emitter.h"
#include "effects/particles/sprites.h"

// `whole`: the area that the particles cross, in pixels of the images, which may show only a part of it. Empty: the
// images show all of it.
LMediaSourceRef MakeParticleNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params,
                                 const LRectangle& whole);

// The image is premultiplied BGRA32; its top left pixel is the point `origin` of the whole area.
LResult PaintParticles(LTaskContext& task, LImageBuffer& image, LPoint origin, const std::vector<MVParticle>& particles,
                       const MVSpriteSet& sprites);
