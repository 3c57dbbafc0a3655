// Converts between RGB and the YUV types with integers. Images with fewer pixels than 1280 x 720 use the colour matrix
// of BT.601, larger ones that of BT.709. Encoders are told so, and decoders assume the same.
#pragma once

#include <cstdint>

#include "imaging/core/image_format.h"

bool UsesBt709(LSize size);

// All factors are scaled by 1024.
struct LYuvMatrix {
    struct Weights {
        int r, g, b;
        constexpr int Of(int red, int green, int blue) const { return r * red + g * green + b * blue; }
    };
    Weights luma, cb, cr;
    int lumaOffset;  // includes 0.5 for rounding

    int yToRgb, yOffset;  // these convert back to RGB
    int crToR, cbToG, crToG, cbToB;

    constexpr uint8_t Luma(int r, int g, int b) const {
        return static_cast<uint8_t>((luma.Of(r, g, b) + lumaOffset) >> 10);
    }
    // `r`, `g` and `b` are sums of the channels over 2^k pixels.
    constexpr uint8_t Cb(int r, int g, int b, int k = 0) const { return Chroma(cb.Of(r, g, b), k); }
    constexpr uint8_t Cr(int r, int g, int b, int k = 0) const { return Chroma(cr.Of(r, g, b), k); }

    static constexpr uint8_t Chroma(int sum, int k) {
        return static_cast<uint8_t>(((sum + (512 << k) - 1) >> (10 + k)) + 128);
    }
};

// Video range: luma 16 to 235, chroma 16 to 240.
constexpr LYuvMatrix kBt601 = {
    {263, 516, 100}, {-152, -298, 450}, {450, -377, -73}, 16896, 1192, -18560, 1634, -401, -832, 2066};
constexpr LYuvMatrix kBt709 = {
    {187, 629, 63}, {-103, -347, 450}, {450, -409, -41}, 16896, 1192, -18560, 1836, -218, -546, 2163};
// Full range: 0 to 255.
constexpr LYuvMatrix kFullBt601 = {
    {306, 601, 117}, {-173, -339, 512}, {512, -429, -83}, 512, 1024, 512, 1436, -352, -731, 1815};
constexpr LYuvMatrix kFullBt709 = {
    {218, 732, 74}, {-117, -395, 512}, {512, -465, -47}, 512, 1024, 512, 1613, -192, -479, 1900};

const LYuvMatrix& YuvMatrixOf(const LImageFormat& format);
