// For operations that mix neighbouring pixels channel by channel: only premultiplied colours may be mixed, or those of
// transparent pixels shine into their neighbours.
#pragma once

#include "imaging/core/image_buffer.h"

bool IsOpaque(const LImageBuffer& image);  // of BGRA32 and RGBA32 by their pixels

// The image itself when it is premultiplied or opaque, else a premultiplied copy in `copy`; null without memory.
const LImageBuffer* WithPremultipliedColors(const LImageBuffer& image, LImageBuffer& copy);

// Pixels of this form were written into the image: brings them into its own.
void AdoptAlpha(LImageBuffer& image, LAlpha written);

// The same for filters with negative weights: bright colours may have overshot the alpha beside them.
void AdoptOvershotAlpha(LImageBuffer& image);
