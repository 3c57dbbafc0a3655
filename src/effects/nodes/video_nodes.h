// The one way from the settings of a video effect to the node that applies it.
#pragma once

#include "effects/records/params.h"
#include "media/source.h"

// `upstream` itself for what changes no picture: sounds, and what the renderer does when it places an object.
LMediaSourceRef CreateVideoNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params);
