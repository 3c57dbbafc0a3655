// The way between image buffers and the desktop's views of pixels, without copying.
#pragma once

#include "imaging/core/image_buffer.h"
#include "platform/image.h"

// To read only when the buffer is const. No data when the type has no counterpart: convert to BGRA32 first.
platform::PixelView ViewPixels(const LImageBuffer& image);

// The buffer shows the view's pixels, which have to outlive it.
LImageBuffer WrapPixels(const platform::PixelView& view);
