// Computes the filter that converts one sample rate to another.
#pragma once

#include <cstdint>
#include <vector>

// The distance between two output frames is `step` / `phases` input frames. An output frame can lie at `phases`
// different places between two input frames, and each place has its own row of taps. A tap of 65536 stands for 1.
struct LResampleFilterTable {
    int phases = 1;
    int step = 1;
    std::vector<int32_t> taps;  // empty if the filter can't be built

    bool IsEmpty() const { return taps.empty(); }
};

// `taps` must be odd and at least 15. For short filters, a wide margin removes more of the highest frequencies below
// the limit of the new rate.
LResampleFilterTable BuildResampleFilter(int32_t inputRate, int32_t outputRate, int taps, bool wideMargin,
                                         bool approximateRatio);
