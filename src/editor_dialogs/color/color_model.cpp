/*
 * Converts colours between their two forms and to and from text. LAdjustedColor keeps both forms:
 * setting red, green or blue computes hue, saturation and value anew, while setting one of those
 * three leaves the other two alone and computes only the colour. So a hue survives while the user
 * passes through grey or black.
 */
#include "editor_dialogs/color/color_model.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "corelib/text/format.h"
#include "corelib/text/numbers.h"
#include "corelib/text/strings.h"

namespace {

constexpr LColorChannel kHsvChannels[] = {LColorChannel::Hue, LColorChannel::Saturation, LColorChannel::Value};
constexpr size_t kHexDigits = 6;

uint8_t& ByteOf(LGuiColor& color, LColorChannel channel) {
    return channel == LColorChannel::Red ? color.red : channel == LColorChannel::Green ? color.green : color.blue;
}

// The first three enumerators serve as indexes, so their order must stay.
int& StepsOf(int (&hsv)[3], LColorChannel channel) { return hsv[static_cast<size_t>(channel)]; }

}  // namespace

LHSVColor RGBToHSV(LGuiColor color) {
    const int red = color.red, green = color.green, blue = color.blue;
    const int most = std::max({red, green, blue}), range = most - std::min({red, green, blue});
    // Greys have no hue, and the divisions below need a range above 0.
    if (range == 0) return {0, 0, most / 255.0};
    // Red, green and blue lie at 0, 2 and 4 sixths of the circle, and the other two channels shift
    // that by up to 1. For ff8000, it is 128 / 255, about 0.5 sixths or 30 degrees; for ff0080, it
    // is about -0.5, which becomes 5.5 or 330 degrees.
    const double sixths = most == red     ? static_cast<double>(green - blue) / range
                          : most == green ? static_cast<double>(blue - red) / range + 2
                                          : static_cast<double>(red - green) / range + 4;
    return {(sixths < 0 ? sixths + 6 : sixths) / 6, static_cast<double>(range) / most, most / 255.0};
}

LGuiColor HSVToRGB(const LHSVColor& color) {
    const auto channel =
        // Each channel is at its maximum for a third of the circle, and fades over a sixth on both sides.
        [&](int sector) {
            // At 30 degrees, the sums are 5.5, 3.5 and 1.5 for red, green and blue, and the shares
            // 0, 0.5 and 1: orange.
            const double distance = std::fmod(sector + color.hue * 6, 6);
            const double share = std::clamp(std::min(distance, 4 - distance), 0.0, 1.0);
            return static_cast<uint8_t>(std::clamp(color.value * (1 - color.saturation * share), 0.0, 1.0) * 255 + 0.5);
        };
    return {channel(5), channel(3), channel(1)};
}

// LAdjustedColor

void LAdjustedColor::SetColor(LGuiColor color) {
    color_ = color;
    const LHSVColor hsv = RGBToHSV(color);
    const double shares[] = {hsv.hue, hsv.saturation, hsv.value};
    for (const LColorChannel channel : kHsvChannels) {
        const double share = shares[static_cast<size_t>(channel)];
        StepsOf(hsv_, channel) = static_cast<int>(std::lround(share * MaximumOf(channel)));
    }
}

void LAdjustedColor::SetChannel(LColorChannel channel, int value) {
    value = std::clamp(value, 0, MaximumOf(channel));
    if (channel >= LColorChannel::Red) {
        LGuiColor color = color_;
        ByteOf(color, channel) = static_cast<uint8_t>(value);
        SetColor(color);
    } else {
        StepsOf(hsv_, channel) = value;
        color_ = HSVToRGB(
            {GetShare(LColorChannel::Hue), GetShare(LColorChannel::Saturation), GetShare(LColorChannel::Value)});
    }
}

int LAdjustedColor::GetChannel(LColorChannel channel) const {
    if (channel < LColorChannel::Red) return hsv_[static_cast<size_t>(channel)];
    LGuiColor color = color_;
    return ByteOf(color, channel);
}

double LAdjustedColor::GetShare(LColorChannel channel) const {
    return static_cast<double>(GetChannel(channel)) / MaximumOf(channel);
}

void LAdjustedColor::SetShare(LColorChannel channel, double share) {
    SetChannel(channel, static_cast<int>(std::lround(share * MaximumOf(channel))));
}

// Texts

std::string FormatHexColor(LGuiColor color) { return FormatString("%02x%02x%02x", color.red, color.green, color.blue); }

std::string ParseHexColor(std::string text, LGuiColor& color) {
    // Missing digits stay 0, so "ff8" gives ff8000 and an empty text gives black.
    std::array<int, kHexDigits> digits{};
    if (text.starts_with('#')) text.erase(0, 1);
    for (size_t i = 0; i < text.size(); ++i) {
        const int digit = HexDigitValue(text[i]);
        if (digit < 0) {
            // Takes a whole UTF-8 character, so that the message doesn't show a broken one.
            const std::string character = text.substr(i, Utf8CharsToBytes(text.substr(i), 1));
            return FormatString(
                "'%s' неверное шестнадцатеричное значение. Шестнадцатеричные числа включают цифры 0-9 "
                "или латинские буквы A-F.",
                character);
        }
        // Digits after the sixth are checked but not used.
        if (i < kHexDigits) digits[i] = digit;
    }
    const auto byte = [&](size_t at) { return static_cast<uint8_t>(digits[at] * 16 + digits[at + 1]); };
    color = {byte(0), byte(2), byte(4)};
    return {};
}

// Depends on the perceived brightness.
LGuiColor GetContrastColor(LGuiColor color) {
    // The weights add up to 1, so the brightness is from 0 to 255: pure blue has about 29 and gets
    // white, pure green about 150 and gets black.
    constexpr double kMiddle = 128.5;
    const bool isDark = 0.299 * color.red + 0.587 * color.green + 0.114 * color.blue < kMiddle;
    return isDark ? LGuiColor{255, 255, 255} : LGuiColor{0, 0, 0};
}
