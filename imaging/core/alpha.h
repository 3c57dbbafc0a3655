// Between straight and premultiplied colour, for single colours. Whole buffers: LImageBuffer::Premultiply.
#pragma once

#include <algorithm>
#include <cstdint>

// value / 255, to the nearest, for products of two bytes.
constexpr uint32_t DivideBy255(uint32_t value) { return (value + 128 + ((value + 128) >> 8)) >> 8; }

constexpr uint32_t PremultiplyColor(uint32_t argb) {
    const uint32_t alpha = argb >> 24;
    return (argb & 0xFF000000) | DivideBy255((argb >> 16 & 255) * alpha) << 16 |
           DivideBy255((argb >> 8 & 255) * alpha) << 8 | DivideBy255((argb & 255) * alpha);
}

constexpr uint32_t UnpremultiplyColor(uint32_t argb) {
    const uint32_t alpha = argb >> 24;
    if (alpha == 0) return 0;
    const auto channel = [&](int shift) {
        return std::min(255u, ((argb >> shift & 255) * 255 + alpha / 2) / alpha) << shift;
    };
    return (argb & 0xFF000000) | channel(16) | channel(8) | channel(0);
}
