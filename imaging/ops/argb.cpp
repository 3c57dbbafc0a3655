/*
 * Turns pictures into opaque 32-bit ones, either by laying them over a background colour or by
 * just setting their alpha, and scales bit fields of a pixel to bytes.
 */
#include "imaging/ops/argb.h"

#include "corelib/base/vectorized.h"
#include "corelib/threads/parallel.h"

namespace {

L_VECTORIZED void FlattenRow(uint32_t* row, int count, uint32_t background) {
    for (int i = 0; i < count; ++i) {
        const int alpha = static_cast<int>(row[i] >> 24);
        uint32_t flat = 0xFF000000;
        for (int shift = 0; shift < 24; shift += 8) {
            const int under = background >> shift & 255, over = row[i] >> shift & 255;
            // At alpha 255 the factor is 65535, and the added 255 makes up for the missing 1: a
            // difference of 1 gives 65790 >> 16 = 1. So alpha 255 gives exactly `over`, and alpha
            // 0 exactly `under`.
            flat |= static_cast<uint32_t>((under + (((over - under) * alpha * 257 + 255) >> 16)) & 255) << shift;
        }
        row[i] = flat;
    }
}

L_VECTORIZED void MakeOpaque(uint32_t* row, int count) {
    for (int i = 0; i < count; ++i) row[i] |= 0xFF000000;
}

}  // namespace

bool ToArgbWithColorKey(const LImageBuffer& source, LImageBuffer& target, int background) {
    LImageBuffer flat(source.GetFormat().WithType(PixelBGRA32));  // the target may be the source
    if (!flat.HasPixels() || !flat.ConvertFrom(source)) return false;
    ParallelRows(flat.GetHeight(), [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            // -1 stands for no background. The top byte of a background is ignored, so white can
            // be passed as 0xFFFFFF.
            if (background == -1)
                MakeOpaque(flat.Row<uint32_t>(y), flat.GetWidth());
            else
                FlattenRow(flat.Row<uint32_t>(y), flat.GetWidth(), static_cast<uint32_t>(background));
        }
    });
    target = std::move(flat);
    return true;
}

// Packs the masked bits together, even across gaps, and scales them with rounding. Mask 0xF800
// with value 0x8000 gives 16 of 31, which is 132. With 64 bits the product fits for a full mask
// too.
uint8_t ExtractMaskedChannel(uint32_t mask, uint32_t value) {
    uint64_t channel = 0, most = 0;
    for (uint32_t bit = 1, next = 1; bit != 0; bit <<= 1) {
        if (!(mask & bit)) continue;
        if (value & bit) channel |= next;
        most |= next;
        next <<= 1;
    }
    return most == 0 ? 0 : static_cast<uint8_t>((channel * 255 + most / 2) / most);
}
