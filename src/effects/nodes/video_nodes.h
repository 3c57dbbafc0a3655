// Creates the node that applies a video effect.
#pragma once

#include "effects/nodes/effect_view.h"
#include "effects/records/params.h"
#include "media/source.h"

// Returns `upstream` itself for effects that change no image: sound effects, and those that the renderer applies when
// it places an object.
LMediaSourceRef CreateVideoNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params,
                                const MVEffectView& view = {});
