// Converts between LImageBuffer and platform::PixelView without copying pixels.
#pragma once

#include "imaging/core/image_buffer.h"
#include "platform/image.h"

// Don't write to the view if the image is const. The view has no data for types other than BGRA32 and BGR24: convert
// the image first.
platform::PixelView ViewPixels(const LImageBuffer& image);

// The buffer uses the pixels of the view, which have to outlive it.
LImageBuffer WrapPixels(const platform::PixelView& view);
