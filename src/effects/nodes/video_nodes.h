// The one way from the settings of a video effect to the node that applies it.
#pragma once

#include "effects/records/params.h"
#include "media/source.h"

// Returns `upstream` itself for effects that change no image: those of sounds, and those that the renderer applies
// when it places an object.
LMediaSourceRef CreateVideoNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params);
