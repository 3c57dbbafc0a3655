// The filter between two sample rates.
#pragma once

#include <cstdint>
#include <vector>

// Between two frames of the output lie `step` / `phases` frames of the input. Each place that an output frame may have
// between two input frames has its row of taps, with 65536 for 1.
struct LResampleFilterTable {
    int phases = 1;
    int step = 1;
    std::vector<int32_t> taps;  // empty when the filter can't be built

    bool IsEmpty() const { return taps.empty(); }
};

// `taps` is odd and at least 15. A wide margin cuts more below the new rate's highest tone, for short filters.
LResampleFilterTable BuildResampleFilter(int32_t inputRate, int32_t outputRate, int taps, bool wideMargin,
                                         bool approximateRatio);
