// Conversions to plain 8-bit colours.
#pragma once

#include <cstdint>

#include "imaging/core/image_buffer.h"

// Converts an image of any type to a packed RGB type, straight. False without a conversion or memory.
bool ConvertToPacked(const LImageBuffer& source, LPixelType type, LImageBuffer& target);

// Makes an opaque BGRA32 image: over `background` (0xRRGGBB), or with -1 by ignoring alpha.
bool ToArgbWithColorKey(const LImageBuffer& source, LImageBuffer& target, int background = -1);

// Extracts the bits of `value` in `mask`, without gaps, and scales them to 0..255.
uint8_t ExtractMaskedChannel(uint32_t mask, uint32_t value);
