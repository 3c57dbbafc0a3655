// Images and single values to plain 8-bit colours.
#pragma once

#include <cstdint>

#include "imaging/core/image_buffer.h"

// The image in a packed RGB type, straight, whichever type it had. False without memory or a way to convert it.
bool ConvertToPacked(const LImageBuffer& source, LPixelType type, LImageBuffer& target);

// An opaque BGRA32 image: over `background` (0xRRGGBB), or with -1 its colours as they are under any transparency.
bool ToArgbWithColorKey(const LImageBuffer& source, LImageBuffer& target, int background = -1);

// The bits of `value` that `mask` selects, closed up and scaled to 0..255.
uint8_t ExtractMaskedChannel(uint32_t mask, uint32_t value);
