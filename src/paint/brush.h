// What areas are filled with: colours, gradients, patterns.
#pragma once

#include <vector>

#include "corelib/base/color.h"
#include "platform/paint.h"

using LGuiBrush = platform::Brush;

struct LGradientStop {
    LGuiColorAlpha color;
    double position = 0;  // 0 to 1
    bool operator==(const LGradientStop&) const = default;
};

platform::Colour ToNativeColor(LGuiColorAlpha color);
LGuiColorAlpha FromNativeColor(const platform::Colour& color);

LGuiBrush SolidBrush(LGuiColorAlpha color);
LGuiBrush LinearGradientBrush(platform::Point from, platform::Point to, const std::vector<LGradientStop>& stops);
// Position 0 lies on the rim, 1 in the centre.
LGuiBrush RadialGradientBrush(platform::Point centre, double rx, double ry, const std::vector<LGradientStop>& stops);
LGuiBrush PatternBrush(const platform::Image& image, double angle = 0);    // radians
LGuiBrush HatchBrush(LGuiColorAlpha color);                                // dots in ellipses and polygons, else plain
LGuiBrush CheckerboardBrush(int cell, LGuiColor first, LGuiColor second);  // behind what is transparent
LGuiBrush TransparencyBrush();                                             // the same, as all controls show it
