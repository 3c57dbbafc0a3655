// A composition as a video, for exports.
//
//   const std::shared_ptr<const MVProject> copy = project.MakePrivateCopy();
//   LMediaVideoFormat format(LImageFormat(PixelBGRA32, 1920, 1080), 25);
//   LMediaSourceRef video = CreateCompositionVideoSource({copy, copy->GetActiveComposition()}, format);
//
// The video has its own renderer, and doesn't change with the editor's project. A composition with another aspect ratio
// is centred in the images.
#pragma once

#include "media/source.h"
#include "render/manager_render.h"

// Images are premultiplied BGRA32, or straight if the format asks for another packed RGB type.
LMediaSourceRef CreateCompositionVideoSource(std::shared_ptr<const MVSourceComposition> composition,
                                             const LMediaVideoFormat& format);
