// Positions along a row of pixels, as whole numbers with 32 bits for the fraction. Unlike with `double`, start + pace x
// pixel is exact, so the position of a pixel doesn't depend on where the row starts.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace platform {

constexpr int64_t kOne = int64_t(1) << 32;
// Keeps start + pace x pixel within 64 bits for a hundred thousand pixels.
constexpr double kMostStart = 1 << 29, kMostPace = 1 << 13;

inline int64_t toFixed(double value, double most) {
    const double scaled = std::clamp(value, -most, most) * kOne;
    return std::isnan(value) ? 0 : static_cast<int64_t>(scaled + (scaled < 0 ? -0.5 : 0.5));  // faster than llround
}

}  // namespace platform
