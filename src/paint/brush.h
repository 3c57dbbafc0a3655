// Brushes, which fill areas: plain colours, gradients and patterns.
#pragma once

#include <vector>

#include "corelib/base/color.h"
#include "platform/paint.h"

using LGuiBrush = platform::Brush;

struct LGradientStop {
    LGuiColorAlpha color;
    double position = 0;  // from 0 to 1
    bool operator==(const LGradientStop&) const = default;
};

platform::Colour ToNativeColor(LGuiColorAlpha color);
LGuiColorAlpha FromNativeColor(const platform::Colour& color);

LGuiBrush SolidBrush(LGuiColorAlpha color);
LGuiBrush LinearGradientBrush(platform::Point from, platform::Point to, const std::vector<LGradientStop>& stops);
// Position 0 lies on the edge of the ellipse, 1 in its centre.
LGuiBrush RadialGradientBrush(platform::Point centre, double rx, double ry, const std::vector<LGradientStop>& stops);
LGuiBrush PatternBrush(const platform::Image& image, double angle = 0);    // in radians
LGuiBrush HatchBrush(LGuiColorAlpha color);                                // a pattern of dots
LGuiBrush CheckerboardBrush(int cell, LGuiColor first, LGuiColor second);  // shown behind transparent images
LGuiBrush TransparencyBrush();                                             // the checkerboard that all controls use
