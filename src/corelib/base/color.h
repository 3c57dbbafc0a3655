// Colours with 8 bits for each channel, as the model, the controls and stored texts use them.
#pragma once

#include <cstdint>

struct LGuiColor {
    uint8_t red = 0, green = 0, blue = 0;

    static constexpr LGuiColor FromRGB(uint32_t bgr) {  // 0x00BBGGRR
        return {static_cast<uint8_t>(bgr), static_cast<uint8_t>(bgr >> 8), static_cast<uint8_t>(bgr >> 16)};
    }
    constexpr uint32_t ToColorRef() const {  // 0x00BBGGRR
        return static_cast<uint32_t>(red | green << 8 | blue << 16);
    }
    bool operator==(const LGuiColor&) const = default;
};

struct LGuiColorAlpha : LGuiColor {
    uint8_t alpha = 255;  // 255 is opaque; the colour isn't premultiplied

    constexpr LGuiColorAlpha() = default;
    constexpr LGuiColorAlpha(LGuiColor color, uint8_t alphaValue = 255) : LGuiColor(color), alpha(alphaValue) {}
    constexpr LGuiColorAlpha(uint8_t r, uint8_t g, uint8_t b, uint8_t a = 255) : LGuiColor{r, g, b}, alpha(a) {}

    constexpr uint32_t ToArgb() const {  // 0xAARRGGBB, as in pixels
        return static_cast<uint32_t>(alpha) << 24 | static_cast<uint32_t>(red << 16 | green << 8 | blue);
    }
    bool operator==(const LGuiColorAlpha&) const = default;
};
