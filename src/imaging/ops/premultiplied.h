// For operations that mix pixels channel by channel. They need premultiplied colours, otherwise those of transparent
// pixels would show.
#pragma once

#include "imaging/core/image_buffer.h"

bool IsOpaque(const LImageBuffer& image);  // looks at the pixels of BGRA32 and RGBA32

// Returns the image if it is premultiplied or opaque, otherwise a premultiplied copy in `copy`. Null without memory.
const LImageBuffer* WithPremultipliedColors(const LImageBuffer& image, LImageBuffer& copy);

// Call it after pixels of this form were written into the image. Converts them to the form of the image.
void AdoptAlpha(LImageBuffer& image, LAlpha written);

// The same after filters with negative weights, whose premultiplied colours may be larger than alpha.
void AdoptOvershotAlpha(LImageBuffer& image);
