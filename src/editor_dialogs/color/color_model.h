// Colours as people adjust them: by red, green and blue, or by hue, saturation and value.
#pragma once

#include <string>

#include "corelib/base/color.h"

// Shares from 0 to 1. A hue of 1 is red again, as one of 0; greys have neither hue nor saturation.
struct LHSVColor {
    double hue = 0, saturation = 0, value = 0;
};
LHSVColor RGBToHSV(LGuiColor color);
LGuiColor HSVToRGB(const LHSVColor& color);

enum class LColorChannel { Hue, Saturation, Value, Red, Green, Blue };
constexpr int MaximumOf(LColorChannel channel) {  // degrees, per cent, bytes
    return channel == LColorChannel::Hue ? 360 : channel < LColorChannel::Red ? 100 : 255;
}

// One colour in both forms, in whole steps. Those of hue, saturation and value are coarser: each form changes only when
// the user adjusts the colour by the other one.
class LAdjustedColor {
public:
    LAdjustedColor() = default;  // black
    explicit LAdjustedColor(LGuiColor color) { SetColor(color); }

    void SetColor(LGuiColor color);
    LGuiColor GetColor() const { return color_; }

    void SetChannel(LColorChannel channel, int value);  // cut to its range
    int GetChannel(LColorChannel channel) const;
    double GetShare(LColorChannel channel) const;  // 0 to 1
    void SetShare(LColorChannel channel, double share);

    bool operator==(const LAdjustedColor&) const = default;

private:
    LGuiColor color_;
    int hsv_[3] = {};
};

std::string FormatHexColor(LGuiColor color);  // "ff8000"

// As far as it has been typed: "f" is "f00000". The answer is what is wrong with the text; empty: nothing.
std::string ParseHexColor(const std::string& text, LGuiColor& color);

LGuiColor GetContrastColor(LGuiColor color);  // black or white, for a text on it
