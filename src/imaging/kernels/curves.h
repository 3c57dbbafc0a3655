// Colour curves: smooth lines through points that the user sets.
#pragma once

#include <vector>

#include "imaging/kernels/tables.h"

struct LCurvePoint {
    int x, y;  // old and new value, 0 to 255
    bool operator==(const LCurvePoint&) const = default;
};

struct LColorCurve {
    std::vector<LCurvePoint> points = {{0, 0}, {255, 255}};  // sorted by x

    LColorTable MakeTable() const;  // with fewer than two points, the table changes nothing
    bool operator==(const LColorCurve&) const = default;
};

// Applies the curve of each channel first, and then `master` to all channels.
LResult ApplyColorCurves(LTaskContext& task, LImageBuffer& image, const LColorCurve& master, const LColorCurve& red,
                         const LColorCurve& green, const LColorCurve& blue);
