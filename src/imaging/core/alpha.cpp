/*
 * Changes rows of pixels in place between the straight and premultiplied forms, treating the three
 * colour channels alike, so their order doesn't matter.
 */
#include "imaging/core/alpha.h"

#include <algorithm>

#include "corelib/base/vectorized.h"

L_VECTORIZED void PremultiplyRow(uint32_t* pixels, int count) {
    // With alpha 255 both conversions leave a colour as it is, so skipping the row changes no
    // result.
    if (IsOpaqueRow(pixels, count)) return;  // as most rows are
    for (int i = 0; i < count; ++i) pixels[i] = PremultiplyColor(pixels[i]);
}

L_VECTORIZED void UnpremultiplyRow(uint32_t* pixels, int count) {
    if (IsOpaqueRow(pixels, count)) return;
    for (int i = 0; i < count; ++i) pixels[i] = UnpremultiplyColor(pixels[i]);
}

L_VECTORIZED void LimitRowToAlpha(uint32_t* pixels, int count) {
    for (int i = 0; i < count; ++i) {
        const uint32_t alpha = pixels[i] >> 24;
        const auto channel = [&](int shift) { return std::min(pixels[i] >> shift & 255, alpha) << shift; };
        pixels[i] = alpha << 24 | channel(16) | channel(8) | channel(0);
    }
}

L_VECTORIZED bool IsOpaqueRow(const uint32_t* pixels, int count) {
    // The top byte stays 255 only if each alpha is 255. An empty row counts as opaque.
    uint32_t all = 0xFF000000;
    for (int i = 0; i < count; ++i) all &= pixels[i];
    return all >= 0xFF000000;
}
