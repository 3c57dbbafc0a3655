// Helpers for the tests of all formats.
#pragma once

#include <random>
#include <string>

#include "imaging/core/image_buffer.h"

// Rows of BGRA32 pixels, as ImageMagick writes them to "bgra:-".
inline std::string Pixels(const LImageBuffer& image) {
    // Copies row by row, so gaps between rows are left out. The image must have 4 bytes per pixel.
    std::string pixels;
    for (int y = 0; y < image.GetHeight(); ++y)
        pixels.append(image.Row<char>(y), static_cast<size_t>(image.GetWidth()) * 4);
    return pixels;
}

enum class Content { Flat, Stripes, Noise, GreyNoise };

inline LImageBuffer MakeTestImage(int width, int height, Content content, bool alpha) {
    LImageBuffer image(PixelBGRA32, width, height);
    // The fixed seed makes equal calls give equal images, so tests can call again for the expected
    // pixels.
    std::mt19937 random(5);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            uint32_t color = 0x205080;
            // Red is 3 * y and reaches 255 at row 85. Further rows would carry into the alpha
            // bits.
            if (content == Content::Stripes) color = x / 5 % 2 ? 0xC00000 : static_cast<uint32_t>(y) * 0x030201;
            if (content == Content::Noise) color = random() & 0xFFFFFF;
            if (content == Content::GreyNoise) color = (random() & 255) * 0x010101;
            // Alpha is one of 3, 39 and so on to 7 * 36 + 3 = 255, so no pixel loses its colour to
            // full transparency.
            image.Row<uint32_t>(y)[x] = color | (alpha ? random() % 8 * 36 + 3 : 255) << 24;
        }
    return image;
}
