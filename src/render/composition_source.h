// A composition as a film, frame after frame, for exports.
//
//   const std::shared_ptr<const MVProject> copy = project.MakePrivateCopy();
//   LMediaVideoFormat format(LImageFormat(PixelBGRA32, 1920, 1080), 25);
//   LMediaSourceRef film = CreateCompositionVideoSource({copy, copy->GetActiveComposition()}, format);
//
// Nothing that the editor does meanwhile changes the film: it has a renderer of its own, too. A composition of another
// shape lies in the middle of the pictures.
#pragma once

#include "media/source.h"
#include "render/manager_render.h"

// Pictures are BGRA32 and premultiplied, unless the format asks for another packed RGB type: these are straight.
LMediaSourceRef CreateCompositionVideoSource(std::shared_ptr<const MVSourceComposition> composition,
                                             const LMediaVideoFormat& format);
