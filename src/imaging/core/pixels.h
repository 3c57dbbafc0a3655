// Reads and writes single pixels of the packed types, for kernels that are templates on the type. Colours are
// 0xAARRGGBB words.
//
//     WithPixelType(image.GetType(), [&](auto pixel) {
//         for (int y = first; y < last; ++y) ... pixel.Read(row + x * pixel.kBytes) ...
//     });
#pragma once

#include <cstdint>
#include <cstring>

#include "imaging/core/image_format.h"

constexpr uint32_t kNoColor = 0xFFFF00FF;  // the result of reading pixels of a type without colours

constexpr uint32_t MakeArgb(uint32_t a, uint32_t r, uint32_t g, uint32_t b) { return a << 24 | r << 16 | g << 8 | b; }
constexpr uint32_t SwapRedBlue(uint32_t c) { return (c & 0xFF00FF00) | (c >> 16 & 0xFF) | (c & 0xFF) << 16; }

template <LPixelType type>
struct LPixel;

template <>
struct LPixel<PixelBGRA32> {
    static constexpr int kBytes = 4;
    static uint32_t Read(const uint8_t* at) {
        uint32_t color;
        std::memcpy(&color, at, 4);
        return color;
    }
    static void Write(uint8_t* at, uint32_t color) { std::memcpy(at, &color, 4); }
};

template <>
struct LPixel<PixelRGBA32> {
    static constexpr int kBytes = 4;
    static uint32_t Read(const uint8_t* at) { return SwapRedBlue(LPixel<PixelBGRA32>::Read(at)); }
    static void Write(uint8_t* at, uint32_t color) { LPixel<PixelBGRA32>::Write(at, SwapRedBlue(color)); }
};

template <>
struct LPixel<PixelBGR24> {
    static constexpr int kBytes = 3;
    static uint32_t Read(const uint8_t* at) { return MakeArgb(255, at[2], at[1], at[0]); }
    static void Write(uint8_t* at, uint32_t color) {
        at[0] = static_cast<uint8_t>(color);
        at[1] = static_cast<uint8_t>(color >> 8);
        at[2] = static_cast<uint8_t>(color >> 16);
    }
};

template <>
struct LPixel<PixelRGB24> {
    static constexpr int kBytes = 3;
    static uint32_t Read(const uint8_t* at) { return MakeArgb(255, at[0], at[1], at[2]); }
    static void Write(uint8_t* at, uint32_t color) { LPixel<PixelBGR24>::Write(at, SwapRedBlue(color)); }
};

// Narrow channels are widened by repeating their top bits, except green of RGB565 and blue of the 555 types, which are
// rounded to nearest.
template <>
struct LPixel<PixelRGB565> {
    static constexpr int kBytes = 2;
    static uint32_t Read(const uint8_t* at) {
        const uint32_t word = at[0] | at[1] << 8;
        const uint32_t r = word >> 11, g = word >> 5 & 63, b = word & 31;
        return MakeArgb(255, r << 3 | r >> 2, (g * 259 + 33) >> 6, b << 3 | b >> 2);
    }
    static void Write(uint8_t* at, uint32_t c) {
        const auto word = static_cast<uint16_t>((c >> 8 & 0xF800) | (c >> 5 & 0x07E0) | (c >> 3 & 0x1F));
        std::memcpy(at, &word, 2);
    }
};

template <>
struct LPixel<PixelARGB1555> {
    static constexpr int kBytes = 2;
    static uint32_t Read(const uint8_t* at) {
        const uint32_t word = at[0] | at[1] << 8;
        const uint32_t r = word >> 10 & 31, g = word >> 5 & 31, b = word & 31;
        return MakeArgb(word & 0x8000 ? 255 : 0, r << 3 | r >> 2, g << 3 | g >> 2, (b * 527 + 23) >> 6);
    }
    static void Write(uint8_t* at, uint32_t c) {
        const auto word =
            static_cast<uint16_t>((c >> 16 & 0x8000) | (c >> 9 & 0x7C00) | (c >> 6 & 0x03E0) | (c >> 3 & 0x1F));
        std::memcpy(at, &word, 2);
    }
};

template <>
struct LPixel<PixelRGB555> : LPixel<PixelARGB1555> {
    static uint32_t Read(const uint8_t* at) { return LPixel<PixelARGB1555>::Read(at) | 0xFF000000; }
};

template <>
struct LPixel<PixelIndex8> {
    static constexpr int kBytes = 1;
    static uint32_t Read(const uint8_t* at) { return *at; }
    static void Write(uint8_t* at, uint32_t color) { *at = static_cast<uint8_t>(color); }
};

// Calls `function` with the LPixel of the type. False for types that have no single pixels: YUV and 4-bit ones.
template <class Function>
bool WithPixelType(LPixelType type, Function&& function) {
    switch (type) {
        case PixelBGRA32: function(LPixel<PixelBGRA32>()); return true;
        case PixelBGR24: function(LPixel<PixelBGR24>()); return true;
        case PixelRGB565: function(LPixel<PixelRGB565>()); return true;
        case PixelARGB1555: function(LPixel<PixelARGB1555>()); return true;
        case PixelRGB555: function(LPixel<PixelRGB555>()); return true;
        case PixelRGBA32: function(LPixel<PixelRGBA32>()); return true;
        case PixelRGB24: function(LPixel<PixelRGB24>()); return true;
        case PixelIndex8: function(LPixel<PixelIndex8>()); return true;
        default: return false;
    }
}
