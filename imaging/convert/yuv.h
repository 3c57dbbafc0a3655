// Luma and chroma of single colours, as the YUV pixel types hold them: BT.601 in whole numbers.
#pragma once

#include <cstdint>

// From 16 to 235 and 240. Chroma takes the channel sums of 2^k pixels.
constexpr uint8_t ComputeLuma601(int r, int g, int b) {
    return static_cast<uint8_t>((263 * r + 516 * g + 100 * b + 16896) >> 10);
}
constexpr uint8_t ComputeCb601(int r, int g, int b, int k = 0) {
    return static_cast<uint8_t>(((450 * b - 152 * r - 298 * g + (512 << k) - 1) >> (10 + k)) + 128);
}
constexpr uint8_t ComputeCr601(int r, int g, int b, int k = 0) {
    return static_cast<uint8_t>(((450 * r - 377 * g - 73 * b + (512 << k) - 1) >> (10 + k)) + 128);
}

// From 0 to 255.
constexpr uint8_t ComputeFullLuma(int r, int g, int b) {
    return static_cast<uint8_t>((306 * r + 601 * g + 117 * b + 512) >> 10);
}
constexpr uint8_t ComputeFullCb(int r, int g, int b, int k = 0) {
    return static_cast<uint8_t>(((512 * b - 173 * r - 339 * g + (512 << k) - 1) >> (10 + k)) + 128);
}
constexpr uint8_t ComputeFullCr(int r, int g, int b, int k = 0) {
    return static_cast<uint8_t>(((512 * r - 429 * g - 83 * b + (512 << k) - 1) >> (10 + k)) + 128);
}
