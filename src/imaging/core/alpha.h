// Converts between straight and premultiplied colours. For whole images use LImageBuffer::Premultiply.
#pragma once

#include <cstdint>

// Returns value / 255, rounded to nearest, for products of two bytes.
constexpr uint32_t DivideBy255(uint32_t value) { return (value + 128 + ((value + 128) >> 8)) >> 8; }

constexpr uint32_t PremultiplyColor(uint32_t argb) {
    const uint32_t alpha = argb >> 24;
    return (argb & 0xFF000000) | DivideBy255((argb >> 16 & 255) * alpha) << 16 |
           DivideBy255((argb >> 8 & 255) * alpha) << 8 | DivideBy255((argb & 255) * alpha);
}

// Rounds to nearest. Colours without alpha become 0.
constexpr uint32_t UnpremultiplyColor(uint32_t argb) {
    const uint32_t alpha = argb >> 24;
    const float scale = 255.0f / static_cast<float>(alpha ? alpha : 1);
    const auto channel = [&](int shift) {
        // A little more than 0.5, so that exact halves are rounded up although the quotient isn't exact.
        const auto value = static_cast<int>(static_cast<float>(argb >> shift & 255) * scale + 0.5005f);
        return static_cast<uint32_t>(value < 255 ? value : 255) << shift;
    };
    return alpha ? (argb & 0xFF000000) | channel(16) | channel(8) | channel(0) : 0;
}

// These change rows of 32-bit pixels. Either red or blue may come first.
void PremultiplyRow(uint32_t* pixels, int count);
void UnpremultiplyRow(uint32_t* pixels, int count);
void LimitRowToAlpha(uint32_t* pixels, int count);  // limits premultiplied channels to their alpha
bool IsOpaqueRow(const uint32_t* pixels, int count);
