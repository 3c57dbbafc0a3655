// Between straight and premultiplied colour. Whole buffers: LImageBuffer::Premultiply.
#pragma once

#include <cstdint>

// value / 255, to the nearest, for products of two bytes.
constexpr uint32_t DivideBy255(uint32_t value) { return (value + 128 + ((value + 128) >> 8)) >> 8; }

constexpr uint32_t PremultiplyColor(uint32_t argb) {
    const uint32_t alpha = argb >> 24;
    return (argb & 0xFF000000) | DivideBy255((argb >> 16 & 255) * alpha) << 16 |
           DivideBy255((argb >> 8 & 255) * alpha) << 8 | DivideBy255((argb & 255) * alpha);
}

// To the nearest; what has no alpha becomes 0.
constexpr uint32_t UnpremultiplyColor(uint32_t argb) {
    const uint32_t alpha = argb >> 24;
    const float scale = 255.0f / static_cast<float>(alpha ? alpha : 1);
    const auto channel = [&](int shift) {
        // A little above a half: ties, which the quotient may miss by a hair, go up.
        const auto value = static_cast<int>(static_cast<float>(argb >> shift & 255) * scale + 0.5005f);
        return static_cast<uint32_t>(value < 255 ? value : 255) << shift;
    };
    return alpha ? (argb & 0xFF000000) | channel(16) | channel(8) | channel(0) : 0;
}

// Rows of 32-bit pixels, whichever of red and blue comes first.
void PremultiplyRow(uint32_t* pixels, int count);
void UnpremultiplyRow(uint32_t* pixels, int count);
void LimitRowToAlpha(uint32_t* pixels, int count);  // no premultiplied channel is more than its alpha
bool IsOpaqueRow(const uint32_t* pixels, int count);
