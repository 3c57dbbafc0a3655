// Operations on whole images. Colours are weighted by their alpha, in both forms.
#pragma once

#include "imaging/core/image_buffer.h"

// Fades from `first` (0) to `second` (1). All three images have the same type and size, and the target may be one of
// the others. False without changes for indexed types, different types or sizes, and if `part` isn't between 0 and 1.
bool MixImages(LImageBuffer& target, const LImageBuffer& first, const LImageBuffer& second, double part);

// Replaces blocks of pixels by their average colour. One of the blocks begins at `origin`, which may be outside of the
// image. The target has the type and size of the source, and may be the same image. False for types other than those of
// 24 and 32 bits.
bool Pixelate(LImageBuffer& target, const LImageBuffer& source, double blockSize, LPoint origin = {});

// Makes the image opaque, on black. The type stays.
void FlattenAlpha(LImageBuffer& image);
