// Images to try kernels on.
#pragma once

#include <functional>
#include <random>

#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

// One context shared by all tests that include this header; inline keeps it a single object.
inline LPlainTaskContext plainTask;

// Makes an image of random bytes, which is opaque by default.
inline LImageBuffer Noise(LPixelType type, int width, int height, bool opaque = true) {
    LImageBuffer image(type, width, height);
    // The fixed seed makes every run, and each image of equal format, the same.
    std::mt19937 random(5);
    for (int plane = 0; plane < image.GetFormat().PlaneCount(); ++plane)
        for (int y = 0; y < image.GetFormat().PlaneHeight(plane); ++y)
            for (size_t i = 0; i < image.GetFormat().PlaneRowBytes(plane); ++i)
                image.Row(y, plane)[i] = opaque && HasAlpha(type) && i % 4 == 3 ? 255 : static_cast<uint8_t>(random());
    return image;
}

// Stores what color returns as it is, with alpha in the highest byte and no premultiplying.
inline LImageBuffer MakeTestImage(int width, int height, const std::function<uint32_t(int x, int y)>& color) {
    LImageBuffer image(PixelBGRA32, width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) image.Row<uint32_t>(y)[x] = color(x, y);
    return image;
}

// Suits 32-bit images alone, since x counts whole uint32_t values.
inline uint32_t PixelAt(const LImageBuffer& image, int x, int y) { return image.Row<uint32_t>(y)[x]; }
// A shift of 0 gives blue, 8 green, 16 red and 24 alpha.
inline int Channel(uint32_t color, int shift) { return static_cast<int>(color >> shift & 255); }
