// Whole images made of others. Colours are mixed by their alpha, whatever form they have.
#pragma once

#include "imaging/core/image_buffer.h"

// Fades from `first` (0) to `second` (1). All three have the same type and size, and the target may be one of the
// others. Done for all types but indexed ones; false, and nothing changed, when they don't fit or `part` lies outside.
bool MixImages(LImageBuffer& target, const LImageBuffer& first, const LImageBuffer& second, double part);

// Blocks of one colour, their average. One of them begins at `origin`, which may lie outside of the image. The target
// has the type and size of the source, and may be it. BGRA32, BGR24 and their like with red first; false for others.
bool Pixelate(LImageBuffer& target, const LImageBuffer& source, int blockSize, LPoint origin = {});

// Puts black under what is translucent. The type stays; images without alpha don't change.
void FlattenAlpha(LImageBuffer& image);
