// Effects that show a part of the image, or turn it in space. They use OpenGL. Without it the processor cuts and zooms,
// but nothing is turned.
#pragma once

#include "effects/records/params.h"
#include "imaging/gl/context_lock.h"
#include "media/source.h"

LMediaSourceRef MakeCropNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params);
LMediaSourceRef MakeZoomNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params);
LMediaSourceRef MakeRotateNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params);

// Cuts or zooms with OpenGL or the processor, so that tests can compare them.
LMediaSourceRef MakeCropZoomNode(LMediaSourceRef upstream, std::unique_ptr<const MVEffectParams> params,
                                 bool withOpenGL);
