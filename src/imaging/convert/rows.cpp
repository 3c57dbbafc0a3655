/*
 * Converts single rows between packed RGB types, YUV layouts and YUV ranges. UnpackRow and PackRow
 * translate between a type and 32-bit words, and ConvertRow combines them for pairs of types that
 * have no shorter way. The YUV functions work on words or separate planes, with factors scaled by
 * 1024. YuvToPacked lets WideYuvToPacked do as much of a row as it can and finishes the rest
 * itself. No function keeps state, so different rows can be converted at the same time.
 */
#include "imaging/convert/rows.h"

#include <algorithm>
#include <cstring>

#include "corelib/base/vectorized.h"
#include "imaging/convert/wide_rows.h"
#include "imaging/core/pixels.h"

namespace {

constexpr int kPiece = 512;  // pixels that stay in the processor's nearest cache between two steps

using Bytes = uint8_t __attribute__((vector_size(16)));

// Converts between pixels of 3 and 4 bytes, four at once with a shuffle. Without alpha the fourth byte becomes 255.
template <int fromBytes, int toBytes, bool swap>
L_VECTORIZED void ShuffleRow(const uint8_t* from, uint8_t* to, int count) {
    static_assert(fromBytes == 3 || toBytes == 3);
    Bytes order = {}, opaque = {};
    for (int x = 0; x < 4; ++x) {
        // For 3 to 4 bytes without swap the order begins 0, 1, 2, 0, 3, 4, 5, 0. The fourth byte
        // is thus a copy of byte 0 until the OR with 255 makes it opaque.
        for (int c = 0; c < 3; ++c) order[x * toBytes + c] = static_cast<uint8_t>(x * fromBytes + (swap ? 2 - c : c));
        if (toBytes == 4) opaque[4 * x + 3] = 255;
    }
    int x = 0;
    // Sixteen bytes reach into a sixth pixel of 3 bytes, so six must be left although four are
    // converted. With 10 pixels, the steps at 0 and 4 do eight and the loop below does two.
    // Surplus bytes of a store are overwritten by what follows.
    for (; x + 6 <= count; x += 4) {  // reads and writes 16 bytes, of which 12 are used if a pixel has 3 bytes
        Bytes pixels;
        std::memcpy(&pixels, from + x * fromBytes, 16);
        pixels = ShuffleVector(pixels, order) | opaque;
        std::memcpy(to + x * toBytes, &pixels, 16);
    }
    for (; x < count; ++x) {
        const uint8_t* p = from + x * fromBytes;
        uint8_t* q = to + x * toBytes;
        q[0] = p[swap ? 2 : 0], q[1] = p[1], q[2] = p[swap ? 0 : 2];
        if (toBytes == 4) q[3] = 255;
    }
}

// Exchanges bytes 0 and 2 of each pixel and keeps alpha. The exchange is its own inverse, so it
// serves both directions between BGRA32 and RGBA32.
L_VECTORIZED void SwapRow(const uint32_t* from, uint32_t* to, int count) {
    using Words = uint8_t __attribute__((vector_size(32)));
    constexpr Words order = {2,  1,  0,  3,  6,  5,  4,  7,  10, 9,  8,  11, 14, 13, 12, 15,
                             18, 17, 16, 19, 22, 21, 20, 23, 26, 25, 24, 27, 30, 29, 28, 31};
    int x = 0;
    for (; x + 8 <= count; x += 8) {
        Words words;
        std::memcpy(&words, from + x, 32);
        words = ShuffleVector(words, order);
        std::memcpy(to + x, &words, 32);
    }
    for (; x < count; ++x) to[x] = SwapRedBlue(from[x]);
}

L_VECTORIZED void Widen555To565(const uint16_t* from, uint16_t* to, int count) {
    for (int x = 0; x < count; ++x) {
        const uint16_t w = from[x];
        // Red and green move up one bit, and the highest green bit is repeated in the new lowest
        // one: green 16 becomes 33, and 31 becomes 63. This equals the result of Unpack555
        // followed by Pack565.
        to[x] = static_cast<uint16_t>((w & 0x7FE0) << 1 | (w >> 4 & 0x20) | (w & 0x1F));
    }
}

L_VECTORIZED void Unpack565(const uint16_t* row, uint32_t* words, int count) {
    for (int x = 0; x < count; ++x) {
        const uint32_t w = row[x];
        const uint32_t r = w >> 11, g = w >> 5 & 63, b = w & 31;
        // The top bits are repeated below, so that the full range is reached: 31 becomes 248 + 7 =
        // 255, and 16 becomes 128 + 4 = 132.
        words[x] = MakeArgb(255, r << 3 | r >> 2, g << 2 | g >> 4, b << 3 | b >> 2);
    }
}

template <bool alpha>
L_VECTORIZED void Unpack555(const uint16_t* row, uint32_t* words, int count) {
    for (int x = 0; x < count; ++x) {
        const uint32_t w = row[x];
        const uint32_t r = w >> 10 & 31, g = w >> 5 & 31, b = w & 31;
        // Bit 15 is the whole alpha, so it can give just 0 or 255.
        words[x] = MakeArgb(alpha ? (w >> 15) * 255 : 255, r << 3 | r >> 2, g << 3 | g >> 2, b << 3 | b >> 2);
    }
}

L_VECTORIZED void Pack565(const uint32_t* words, uint16_t* row, int count) {
    for (int x = 0; x < count; ++x) {
        const uint32_t c = words[x];
        // The low bits are cut off without rounding. A value from Unpack565 therefore comes back
        // unchanged: 132 gives 16 again.
        row[x] = static_cast<uint16_t>((c >> 8 & 0xF800) | (c >> 5 & 0x07E0) | (c >> 3 & 0x1F));
    }
}

template <bool alpha>
L_VECTORIZED void Pack555(const uint32_t* words, uint16_t* row, int count) {
    for (int x = 0; x < count; ++x) {
        const uint32_t c = words[x];
        // With alpha, values from 128 set bit 15. Without it the bit is taken from the target, so
        // the row must already have defined content.
        const uint32_t top = alpha ? c >> 16 & 0x8000 : row[x] & 0x8000;
        row[x] = static_cast<uint16_t>(top | (c >> 9 & 0x7C00) | (c >> 6 & 0x03E0) | (c >> 3 & 0x1F));
    }
}

}  // namespace

void UnpackRow(LPixelType type, const uint8_t* row, uint32_t* words, int count) {
    // Seen as bytes, a word is blue, green, red, alpha, since the lowest byte comes first in
    // memory. That is why BGRA32 can be copied.
    uint8_t* const bytes = reinterpret_cast<uint8_t*>(words);
    const auto* const narrow = reinterpret_cast<const uint16_t*>(row);
    switch (type) {
        case PixelBGRA32: std::memcpy(words, row, static_cast<size_t>(count) * 4); break;
        case PixelRGBA32: SwapRow(reinterpret_cast<const uint32_t*>(row), words, count); break;
        case PixelBGR24: ShuffleRow<3, 4, false>(row, bytes, count); break;
        case PixelRGB24: ShuffleRow<3, 4, true>(row, bytes, count); break;
        case PixelRGB565: Unpack565(narrow, words, count); break;
        case PixelARGB1555: Unpack555<true>(narrow, words, count); break;
        case PixelRGB555: Unpack555<false>(narrow, words, count); break;
        default: break;
    }
}

// The inverse of UnpackRow. Alpha is lost in types that have no place for it, and an unknown type
// leaves the row as it was.
void PackRow(LPixelType type, const uint32_t* words, uint8_t* row, int count) {
    const uint8_t* const bytes = reinterpret_cast<const uint8_t*>(words);
    auto* const narrow = reinterpret_cast<uint16_t*>(row);
    switch (type) {
        case PixelBGRA32: std::memcpy(row, words, static_cast<size_t>(count) * 4); break;
        case PixelRGBA32: SwapRow(words, reinterpret_cast<uint32_t*>(row), count); break;
        case PixelBGR24: ShuffleRow<4, 3, false>(bytes, row, count); break;
        case PixelRGB24: ShuffleRow<4, 3, true>(bytes, row, count); break;
        case PixelRGB565: Pack565(words, narrow, count); break;
        case PixelARGB1555: Pack555<true>(words, narrow, count); break;
        case PixelRGB555: Pack555<false>(words, narrow, count); break;
        default: break;
    }
}

void ConvertRow(LPixelType toType, uint8_t* to, LPixelType fromType, const uint8_t* from, int count) {
    const int fromBytes = BitsPerPixel(fromType) / 8, toBytes = BitsPerPixel(toType) / 8;
    const bool from555 = fromType == PixelARGB1555 || fromType == PixelRGB555;
    const bool to555 = toType == PixelARGB1555 || toType == PixelRGB555;
    // Both 555 types have the same layout, so this copy replaces bit 15 of the target, whereas
    // Pack555 would keep it for RGB555.
    if (fromType == toType || (from555 && to555)) {  // bit 15 is copied, too
        std::memcpy(to, from, static_cast<size_t>(count) * static_cast<size_t>(toBytes));
        return;
    }
    // Rows of BGRA32 already are words, so one half of the conversion is enough.
    if (fromType == PixelBGRA32) return PackRow(toType, reinterpret_cast<const uint32_t*>(from), to, count);
    if (toType == PixelBGRA32) return UnpackRow(fromType, from, reinterpret_cast<uint32_t*>(to), count);
    // Equal types are done by now, so the two types of 3 bytes must differ in the order of red and
    // blue.
    if (fromBytes == 3 && toBytes == 3) return ShuffleRow<3, 3, true>(from, to, count);
    if (from555 && toType == PixelRGB565)
        return Widen555To565(reinterpret_cast<const uint16_t*>(from), reinterpret_cast<uint16_t*>(to), count);

    // The remaining pairs, such as RGBA32 to RGB24, go through words in pieces: 1000 pixels are
    // done as 512 and 488.
    uint32_t words[kPiece];
    for (int x = 0; x < count; x += kPiece) {
        const int n = std::min(kPiece, count - x);
        UnpackRow(fromType, from + x * fromBytes, words, n);
        PackRow(toType, words, to + x * toBytes, n);
    }
}

L_VECTORIZED void WordsToLuma(const LYuvMatrix& matrix, const uint32_t* words, uint8_t* luma, int count) {
    // The output bytes could overlap the matrix as far as the compiler knows. A local copy spares
    // it from reading the factors again after each store.
    const LYuvMatrix m = matrix;
    for (int x = 0; x < count; ++x) {
        const int r = words[x] >> 16 & 255, g = words[x] >> 8 & 255, b = words[x] & 255;
        luma[x] = m.Luma(r, g, b);
    }
}

L_VECTORIZED void WordsToChroma(const LYuvMatrix& matrix, const uint32_t* words0, const uint32_t* words1, uint8_t* cb,
                                uint8_t* cr, int pairs) {
    const LYuvMatrix m = matrix;
    constexpr uint32_t redBlue = 0xFF00FF;
    for (int x = 0; x < pairs; ++x) {
        const uint32_t a = words0[2 * x], b = words0[2 * x + 1], c = words1[2 * x], d = words1[2 * x + 1];
        // Red and blue are added in one word. Four times 255 is 1020, which fits in 16 bits, so
        // blue can't carry into red.
        const uint32_t rb = (a & redBlue) + (b & redBlue) + (c & redBlue) + (d & redBlue);
        const uint32_t g = (a >> 8 & 255) + (b >> 8 & 255) + (c >> 8 & 255) + (d >> 8 & 255);
        const int red = static_cast<int>(rb >> 16), green = static_cast<int>(g), blue = rb & 0xFFFF;
        // The sums of four pixels are passed on undivided, which avoids rounding twice.
        cb[x] = m.Cb(red, green, blue, 2);
        cr[x] = m.Cr(red, green, blue, 2);
    }
}

void YuvToPacked(const LYuvMatrix& m, const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, LPixelType type,
                 uint8_t* row, int count) {
    const auto channel = [](int value) { return static_cast<uint32_t>(std::clamp(value >> 10, 0, 255)); };
    const int bytes = BitsPerPixel(type) / 8;
    // The wide version returns how many pixels it has done, 0 if it can't run. That number is
    // even, so the chroma index stays right for the rest.
    for (int x = WideYuvToPacked(m, luma, cb, cr, type, row, count); x < count; x += kPiece) {
        const int n = std::min(kPiece, count - x);
        uint32_t words[kPiece];
        for (int i = 0; i < n; ++i) {
            // Chroma is stored with 128 as zero. The offset is part of y, so it enters each
            // channel once before the shift by 10.
            const int y = luma[x + i] * m.yToRgb + m.yOffset, u = cb[(x + i) / 2] - 128, v = cr[(x + i) / 2] - 128;
            words[i] = MakeArgb(255, channel(y + m.crToR * v), channel(y + m.cbToG * u + m.crToG * v),
                                channel(y + m.cbToB * u));
        }
        PackRow(type, words, row + x * bytes, n);
    }
}

// Uses the formula of YuvToPacked, but takes chroma at x instead of x / 2 and leaves the result as
// opaque words.
L_VECTORIZED void FullYuvToWords(const LYuvMatrix& matrix, const uint8_t* luma, const uint8_t* cb, const uint8_t* cr,
                                 uint32_t* words, int count) {
    const LYuvMatrix m = matrix;
    const auto channel = [](int value) { return static_cast<uint32_t>(std::clamp(value >> 10, 0, 255)); };
    for (int x = 0; x < count; ++x) {
        const int y = luma[x] * m.yToRgb + m.yOffset, u = cb[x] - 128, v = cr[x] - 128;
        words[x] = 0xFF000000 | channel(y + m.crToR * v) << 16 | channel(y + m.cbToG * u + m.crToG * v) << 8 |
                   channel(y + m.cbToB * u);
    }
}

L_VECTORIZED void SplitYuyv(const uint8_t* row, uint8_t* luma, uint8_t* cb, uint8_t* cr, int pairs) {
    for (int x = 0; x < pairs; ++x) {
        // The four bytes of a pair are luma, cb, luma, cr. Luma is written for 2 * pairs pixels,
        // so its buffer must have room for an even number.
        luma[2 * x] = row[4 * x], luma[2 * x + 1] = row[4 * x + 2];
        cb[x] = row[4 * x + 1], cr[x] = row[4 * x + 3];
    }
}

L_VECTORIZED void JoinYuyv(const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, uint8_t* row, int pairs) {
    for (int x = 0; x < pairs; ++x) {
        row[4 * x] = luma[2 * x], row[4 * x + 1] = cb[x];
        row[4 * x + 2] = luma[2 * x + 1], row[4 * x + 3] = cr[x];
    }
}

L_VECTORIZED void SplitPairs(const uint8_t* row, uint8_t* first, uint8_t* second, int pairs) {
    for (int x = 0; x < pairs; ++x) first[x] = row[2 * x], second[x] = row[2 * x + 1];
}

L_VECTORIZED void ToFullRange(const uint8_t* from, uint8_t* to, int count, bool chroma) {
    // Luma 16 gives 19 - 19 = 0 and 235 gives 274 - 19 = 255; chroma 128 stays 128. Input outside
    // the video range, such as luma 15 or 255, is limited by the clamp.
    const int scale = chroma ? 1161 : 1192, half = chroma ? 384 : 896, offset = chroma ? 17 : 19;
    for (int x = 0; x < count; ++x)
        to[x] = static_cast<uint8_t>(std::clamp(((scale * from[x] + half) >> 10) - offset, 0, 255));
}

L_VECTORIZED void ToVideoRange(const uint8_t* from, uint8_t* to, int count, bool chroma) {
    // Luma 0 gives 16 and 255 gives 235; chroma 128 stays 128 and 255 gives 240. The lower limit
    // is needed for chroma 0, which would give 15; an upper one isn't, since the factors can't
    // exceed these ends.
    const int scale = chroma ? 903 : 879, offset = chroma ? 16000 : 16896;
    for (int x = 0; x < count; ++x) to[x] = static_cast<uint8_t>(std::max(16, (scale * from[x] + offset) >> 10));
}
