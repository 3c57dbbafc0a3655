// Phones film with a high dynamic range, in which white is no longer the brightest colour. On usual screens, such
// videos look pale unless they are converted.
#pragma once

#include "imaging/core/image_buffer.h"
#include "media/ffmpeg/library.h"

bool HasHighRange(const AVFrame& frame);

// Converts an image of type PixelBGRA32 that was made from the frame.
void ConvertToUsualRange(LImageBuffer& image, const AVFrame& frame);
