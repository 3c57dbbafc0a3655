/*
 * Converts images to packed or opaque 8-bit colours, and single masked values to 8 bits.
 * ToArgbWithColorKey builds on ConvertToPacked and then removes alpha row by row. Both work in a
 * temporary image and move it to the target at the end, so a failed conversion leaves the target
 * as it was.
 */
#include "imaging/ops/argb.h"

#include <bit>

#include "corelib/base/vectorized.h"
#include "corelib/threads/parallel.h"

namespace {

L_VECTORIZED void FlattenRow(uint32_t* row, int count, uint32_t background) {
    for (int i = 0; i < count; ++i) {
        const int alpha = static_cast<int>(row[i] >> 24);
        uint32_t flat = 0xFF000000;
        for (int shift = 0; shift < 24; shift += 8) {
            const int under = background >> shift & 255, over = row[i] >> shift & 255;
            // Multiplying by 257 and shifting by 16 stands for a division by 255. The added 255
            // makes alpha 255 give exactly `over`, and 0 gives `under`. At alpha 128, 200 over 100
            // becomes 100 + 50 = 150.
            flat |= static_cast<uint32_t>((under + (((over - under) * alpha * 257 + 255) >> 16)) & 255) << shift;
        }
        row[i] = flat;
    }
}

L_VECTORIZED void MakeOpaque(uint32_t* row, int count) {
    for (int i = 0; i < count; ++i) row[i] |= 0xFF000000;
}

}  // namespace

bool ConvertToPacked(const LImageBuffer& source, LPixelType type, LImageBuffer& target) {
    LImageBuffer converted(source.GetFormat().WithType(type)), planes;  // the target may be the source
    const LImageBuffer* from = &source;
    if (source.GetType() == PixelNV12) {  // NV12 can only be converted to planar types
        planes.Create(source.GetFormat().WithType(PixelYUV420P));
        if (!planes.ConvertFrom(source)) return false;
        from = &planes;
    }
    if (!converted.ConvertFrom(*from)) return false;
    target = std::move(converted);
    return true;
}

bool ToArgbWithColorKey(const LImageBuffer& source, LImageBuffer& target, int background) {
    LImageBuffer flat;
    if (!ConvertToPacked(source, PixelBGRA32, flat)) return false;
    ParallelRows(flat.GetHeight(), [&](int first, int last) {
        for (int y = first; y < last; ++y) {
            // -1 can't be mistaken for a colour, as 0xRRGGBB is never negative.
            if (background == -1)
                MakeOpaque(flat.Row<uint32_t>(y), flat.GetWidth());
            else
                FlattenRow(flat.Row<uint32_t>(y), flat.GetWidth(), static_cast<uint32_t>(background));
        }
    });
    target = std::move(flat);
    return true;
}

uint8_t ExtractMaskedChannel(uint32_t mask, uint32_t value) {
    // Without bits the shift would be 32, which is undefined, and `most` would be a zero divisor.
    if (mask == 0) return 0;
    const int shift = std::countr_zero(mask);
    // 64 bits, because a wide channel times 255 would overflow 32.
    uint64_t channel = (value & mask) >> shift, most = mask >> shift;
    // A run of ones has no bit in common with its successor: 31 & 32 is 0, but 5 & 6 is 4.
    if ((most & (most + 1)) != 0) {  // the bits have gaps
        channel = most = 0;
        uint64_t next = 1;
        // Takes the mask's bits from the lowest up and packs them together. Mask 1010 with value
        // 1000 gives channel 2 of 3, hence 170.
        for (uint32_t bits = mask; bits != 0; bits &= bits - 1, next <<= 1) {
            if (value & bits & -bits) channel |= next;
            most |= next;
        }
    }
    // Half the divisor is added to round: 16 of 31 becomes (4080 + 15) / 31 = 132.
    return static_cast<uint8_t>((channel * 255 + most / 2) / most);
}
