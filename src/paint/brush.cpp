#include "paint/brush.h"

#include <algorithm>
#include <cmath>

namespace {

std::vector<platform::Brush::Stop> NativeStops(const std::vector<LGradientStop>& stops) {
    std::vector<platform::Brush::Stop> result;
    result.reserve(stops.size());
    for (const LGradientStop& stop : stops) result.push_back({stop.position, ToNativeColor(stop.color)});
    return result;
}

}  // namespace

platform::Colour ToNativeColor(LGuiColorAlpha color) {
    constexpr float step = 1.0f / 255;
    return {static_cast<float>(color.red) * step, static_cast<float>(color.green) * step,
            static_cast<float>(color.blue) * step, static_cast<float>(color.alpha) * step};
}

LGuiColorAlpha FromNativeColor(const platform::Colour& color) {
    const auto byte = [](float value) { return static_cast<uint8_t>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
    return {byte(color.r), byte(color.g), byte(color.b), byte(color.a)};
}

LGuiBrush SolidBrush(LGuiColorAlpha color) { return LGuiBrush::solid(ToNativeColor(color)); }

LGuiBrush LinearGradientBrush(platform::Point from, platform::Point to, const std::vector<LGradientStop>& stops) {
    LGuiBrush brush;
    brush.kind = LGuiBrush::Linear;
    brush.stops = NativeStops(stops);
    brush.from = from;
    brush.to = to;
    return brush;
}

LGuiBrush RadialGradientBrush(platform::Point centre, double rx, double ry, const std::vector<LGradientStop>& stops) {
    LGuiBrush brush;
    brush.kind = LGuiBrush::Radial;
    brush.stops = NativeStops(stops);
    brush.from = centre;
    brush.rx = rx;
    brush.ry = ry;
    return brush;
}

LGuiBrush PatternBrush(const platform::Image& image, double angle) {
    LGuiBrush brush;
    brush.kind = LGuiBrush::Pattern;
    brush.colour = {0, 0, 0, 0};
    brush.image = image;
    brush.place = {std::cos(angle), std::sin(angle), -std::sin(angle), std::cos(angle), 0, 0};
    return brush;
}

LGuiBrush HatchBrush(LGuiColorAlpha color) {
    // A dot of 1.5 units on a cell of 3, drawn at twice the size so that its edges fall on pixels.
    constexpr int side = 6, dot = 3;
    uint8_t cell[side * side * 4] = {};
    for (int y = 0; y < dot; ++y) {
        for (int x = 0; x < dot; ++x) {
            uint8_t* pixel = cell + (y * side + x) * 4;
            pixel[0] = color.blue;
            pixel[1] = color.green;
            pixel[2] = color.red;
            pixel[3] = 255;
        }
    }
    LGuiBrush brush =
        PatternBrush(platform::Image({cell, side, side, side * 4, platform::PixelView::BgraPremultiplied}, 2));
    brush.colour = ToNativeColor(color);
    return brush;
}

LGuiBrush CheckerboardBrush(int cell, LGuiColor first, LGuiColor second) {
    const int side = 2 * cell;
    std::vector<uint32_t> pixels(static_cast<size_t>(side) * static_cast<size_t>(side));
    for (int y = 0; y < side; ++y) {
        for (int x = 0; x < side; ++x) {
            const LGuiColorAlpha color = (x < cell) == (y < cell) ? first : second;
            pixels[static_cast<size_t>(y * side + x)] = color.ToArgb();
        }
    }
    return PatternBrush(platform::Image({reinterpret_cast<uint8_t*>(pixels.data()), side, side, side * 4}));
}

LGuiBrush TransparencyBrush() { return CheckerboardBrush(5, {255, 255, 255}, {215, 215, 215}); }
