// Colour curves: smooth lines through points that the user sets.
#pragma once

#include <vector>

#include "imaging/kernels/tables.h"

struct LCurvePoint {
    int x, y;  // old and new value, 0 to 255
    bool operator==(const LCurvePoint&) const = default;
};

struct LColorCurve {
    std::vector<LCurvePoint> points = {{0, 0}, {255, 255}};  // by x

    LColorTable MakeTable() const;  // changes nothing with fewer than two points
    bool operator==(const LColorCurve&) const = default;
};

// First the curve of each channel, then `master` for all of them.
LResult ApplyColorCurves(LTaskContext& task, LImageBuffer& image, const LColorCurve& master, const LColorCurve& red,
                         const LColorCurve& green, const LColorCurve& blue);
