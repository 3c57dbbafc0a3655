// Helpers for operations that mix pixels channel by channel. These need premultiplied colours, otherwise the colours of
// transparent pixels would become visible.
#pragma once

#include "imaging/core/image_buffer.h"

// Mixes two colours, two channels at a time. `part`: the share of the second one in 1/256.
inline uint32_t MixPremultiplied(uint32_t from, uint32_t to, uint32_t part) {
    constexpr uint32_t kPair = 0x00FF00FF, kHalf = 0x00800080;
    const uint32_t even = (from & kPair) * (256 - part) + (to & kPair) * part + kHalf;
    const uint32_t odd = (from >> 8 & kPair) * (256 - part) + (to >> 8 & kPair) * part + kHalf;
    return (even >> 8 & kPair) | (odd & ~kPair);
}

bool IsOpaque(const LImageBuffer& image);  // looks at the pixels of BGRA32 and RGBA32

// Returns the image if it is premultiplied or opaque, otherwise a premultiplied copy in `copy`. Null without memory.
const LImageBuffer* WithPremultipliedColors(const LImageBuffer& image, LImageBuffer& copy);

// Call it after writing pixels of the form `written` into the image. Converts them to the form of the image.
void AdoptAlpha(LImageBuffer& image, LAlpha written);

// Does the same after filters with negative weights, which can make premultiplied colours larger than alpha.
void AdoptOvershotAlpha(LImageBuffer& image);
