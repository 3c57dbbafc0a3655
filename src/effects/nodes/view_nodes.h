// Effects that show a part of the image, or the image turned in space. OpenGL draws them; without it the processor
// cuts and enlarges, and nothing turns.
#pragma once

#include "effects/records/params.h"
#include "imaging/gl/context_lock.h"
#include "media/source.h"

LMediaSourceRef MakeCropNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params);
LMediaSourceRef MakeZoomNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params);
LMediaSourceRef MakeRotateNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params);

// Cuts or zooms, by OpenGL or by the processor: for tests, which compare both.
LMediaSourceRef MakeCropZoomNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params,
                                 bool withOpenGL);
