// Most edges are short lines: curves are replaced by them, and letters have short sides. They are turned into steps
// eight at a time.
#pragma once

#include <cmath>
#include <cstdint>

#include "platform/geometry.h"
#include "platform/raster/strip.h"

namespace platform {

// Collects short lines. Their ends are in 1/256 of a pixel.
class ShortLines {
public:
    static constexpr int kMost = 512;

    static bool isShort(Point way) {                         // false for NaN
        constexpr double kLongest = 8 - 2.0 / Strip::kUnit;  // leaves room for rounding the ends
        return std::abs(way.x) < kLongest && std::abs(way.y) < kLongest;
    }

    int count = 0;
    int32_t fromX[kMost], fromY[kMost], toX[kMost], toY[kMost];

    void addTo(const Strip& strip);  // adds the lines to the steps, and removes them here
};

}  // namespace platform
