// Helpers for operations that mix pixels channel by channel. These need premultiplied colours, otherwise the colours of
// transparent pixels would become visible.
#pragma once

#include "imaging/core/image_buffer.h"

bool IsOpaque(const LImageBuffer& image);  // looks at the pixels of BGRA32 and RGBA32

// Returns the image if it is premultiplied or opaque, otherwise a premultiplied copy in `copy`. Null without memory.
const LImageBuffer* WithPremultipliedColors(const LImageBuffer& image, LImageBuffer& copy);

// Call it after writing pixels of the form `written` into the image. Converts them to the form of the image.
void AdoptAlpha(LImageBuffer& image, LAlpha written);

// Does the same after filters with negative weights, which can make premultiplied colours larger than alpha.
void AdoptOvershotAlpha(LImageBuffer& image);
