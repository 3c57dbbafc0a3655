// The types of values in a composition. Lengths are in composition units: a composition has height 1, and (0, 0) is its
// centre.
#pragma once

#include <cstdint>
#include <vector>

#include "corelib/base/color.h"
#include "corelib/text/formatted_text.h"
#include "platform/geometry.h"

using MVPoint = platform::Point;
using MVRectangle = platform::Bounds;

// The corners of a transformed rectangle: left top, left bottom, right bottom, right top.
struct MVQuad {
    MVPoint corners[4];

    MVQuad() = default;
    MVQuad(MVPoint a, MVPoint b, MVPoint c, MVPoint d) : corners{a, b, c, d} {}
    explicit MVQuad(const MVRectangle& r)
        : corners{{r.left, r.top}, {r.left, r.bottom}, {r.right, r.bottom}, {r.right, r.top}} {}
};

// Channels from 0 to 1. Interpolated values may exceed these limits.
struct MVColor {
    double red = 0, green = 0, blue = 0;

    MVColor operator+(const MVColor& other) const { return {red + other.red, green + other.green, blue + other.blue}; }
    MVColor operator-(const MVColor& other) const { return {red - other.red, green - other.green, blue - other.blue}; }
    MVColor operator-() const { return {-red, -green, -blue}; }
    MVColor operator*(double factor) const { return {red * factor, green * factor, blue * factor}; }
    MVColor operator/(double divisor) const { return {red / divisor, green / divisor, blue / divisor}; }
    bool operator==(const MVColor&) const = default;

    LGuiColor ToGuiColor() const;  // rounded and cut to 8 bits a channel
    static MVColor FromGuiColor(LGuiColor color);
};

using MVString = LFormattedText;

// A corner of an outline with its Bezier control points; without handles both lie on the point.
struct MVPathVertex {
    MVPoint before, point, after;

    MVPathVertex operator+(const MVPathVertex& other) const {
        return {before + other.before, point + other.point, after + other.after};
    }
    MVPathVertex operator-(const MVPathVertex& other) const {
        return {before - other.before, point - other.point, after - other.after};
    }
    MVPathVertex operator*(double factor) const { return {before * factor, point * factor, after * factor}; }
    MVPathVertex operator/(double divisor) const { return {before / divisor, point / divisor, after / divisor}; }
    bool operator==(const MVPathVertex&) const = default;
};
using MVVertices = std::vector<MVPathVertex>;
inline MVPathVertex MakeCorner(MVPoint point) { return {point, point, point}; }

struct MVGradientStopColor {
    MVColor color;
    float position = 0;  // 0 to 1
    float opacity = 1;   // less only in imported gradients

    LGuiColorAlpha ToGuiColor() const;
    bool operator==(const MVGradientStopColor&) const = default;
};

// Its points are relative to the rectangle that is filled: (0, 0) is the left top corner, (1, 1) the right bottom one.
struct MVGradient {
    std::vector<MVGradientStopColor> stops = BlackToWhite();  // not sorted by position
    float fromX = 0, fromY = 0.5f;                            // of a radial gradient: the centre
    float toX = 1, toY = 0.5f;
    int32_t type = 0;  // 0: linear, otherwise radial
    // Of imported radial gradients: the way from the centre to the rim at the side. 0, 0: as far as to the other point.
    float sideX = 0, sideY = 0;

    bool operator==(const MVGradient&) const = default;

    static std::vector<MVGradientStopColor> BlackToWhite();
};
