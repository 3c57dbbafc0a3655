// The caps, joins and dashes of lines.
#pragma once

#include <vector>

#include "platform/path.h"

struct LLineStyle {
    enum Cap { Flat, Square, Round };
    enum Join { Miter, Bevel, RoundJoin };
    enum Dash { Solid, Dashed, Dotted, DashDot, DashDotDot, Custom };

    Cap cap = Flat;
    Join join = Miter;
    Dash dash = Solid;
    bool roundDashes = false;
    std::vector<double> customDash;  // the lengths of dashes and gaps in turn, in line widths
    double miterLimit = 10;
    double dashOffset = 0;

    platform::Stroke ToStroke(double width) const;
};
