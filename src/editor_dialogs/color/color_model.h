// Colours as users adjust them: by red, green and blue, or by hue, saturation and value.
#pragma once

#include <string>

#include "corelib/base/color.h"

// All values are from 0 to 1. A hue of 1 is red, like 0; greys have a hue and a saturation of 0.
struct LHSVColor {
    double hue = 0, saturation = 0, value = 0;
};
LHSVColor RGBToHSV(LGuiColor color);
LGuiColor HSVToRGB(const LHSVColor& color);

enum class LColorChannel { Hue, Saturation, Value, Red, Green, Blue };
constexpr int MaximumOf(LColorChannel channel) {  // in degrees, percent or 8-bit values
    return channel == LColorChannel::Hue ? 360 : channel < LColorChannel::Red ? 100 : 255;
}

// One colour in both forms, as whole numbers. Hue, saturation and value are less precise, so they are kept as the user
// has set them, and never computed back from the colour.
class LAdjustedColor {
public:
    LAdjustedColor() = default;  // black
    explicit LAdjustedColor(LGuiColor color) { SetColor(color); }

    void SetColor(LGuiColor color);
    LGuiColor GetColor() const { return color_; }

    void SetChannel(LColorChannel channel, int value);  // limited to the channel's range
    int GetChannel(LColorChannel channel) const;
    double GetShare(LColorChannel channel) const;  // from 0 to 1
    void SetShare(LColorChannel channel, double share);

    bool operator==(const LAdjustedColor&) const = default;

private:
    LGuiColor color_;
    int hsv_[3] = {};
};

std::string FormatHexColor(LGuiColor color);  // "ff8000"

// Accepts incomplete texts: "f" means "f00000". Returns an error message, or "" if the text is valid.
std::string ParseHexColor(std::string text, LGuiColor& color);

LGuiColor GetContrastColor(LGuiColor color);  // black or white, for text on that colour
