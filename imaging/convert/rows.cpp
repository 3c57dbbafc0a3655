/*
 * Converts rows of pixels between packed RGB types, and between 32-bit words and YUV samples.
 * ConvertRow tries the direct ways first, a copy or a single pass, and otherwise goes through
 * words in chunks with UnpackRow and PackRow. Words are 0xAARRGGBB, which little-endian memory
 * holds as blue, green, red, alpha; the byte shuffles rely on that. YuvToWords leaves groups of 16
 * pixels to AVX2 where the processor has it and finishes with the same integer arithmetic.
 */
#include "imaging/convert/rows.h"

#include <algorithm>
#include <cstring>

#ifdef __x86_64__
#include <immintrin.h>
#endif

#include "imaging/core/pixels.h"
#include "imaging/core/vectorized.h"

namespace {

using Bytes = uint8_t __attribute__((vector_size(16)));

// Pixels of 3 or 4 bytes to such: four at a time, with one byte shuffle.
template <int fromBytes, int toBytes, bool swap>
L_VECTORIZED void ShuffleRow(const uint8_t* from, uint8_t* to, int count) {
    // For 3 to 4 bytes with swap, pixel 1 takes the bytes 5, 4, 3 and, as a filler, 3 again, which
    // `opaque` turns into 255. For 3-byte output the last four entries stay 0; the bytes they
    // write are overwritten by the next step or the tail.
    Bytes order = {}, opaque = {};
    for (int x = 0; x < 4; ++x)
        for (int c = 0; c < toBytes; ++c) {
            const bool addAlpha = c == 3 && fromBytes == 3;
            order[x * toBytes + c] = static_cast<uint8_t>(x * fromBytes + (c == 3 ? (addAlpha ? 0 : 3)
                                                                           : swap ? 2 - c
                                                                                  : c));
            opaque[x * toBytes + c] = addAlpha ? 255 : 0;
        }
    int x = 0;
    // Six pixels of 3 bytes are 18 bytes, enough for the 16 touched; five would be only 15. With
    // 10 pixels the steps start at 0 and 4, and the tail does the last two.
    for (; x + 6 <= count; x += 4) {  // 16 bytes are read and written, also where only 12 count
        Bytes pixels;
        std::memcpy(&pixels, from + x * fromBytes, 16);
        pixels = __builtin_shuffle(pixels, order) | opaque;
        std::memcpy(to + x * toBytes, &pixels, 16);
    }
    for (; x < count; ++x) {
        const uint8_t* p = from + x * fromBytes;
        uint8_t* q = to + x * toBytes;
        q[0] = p[swap ? 2 : 0], q[1] = p[1], q[2] = p[swap ? 0 : 2];
        if (toBytes == 4) q[3] = fromBytes == 4 ? p[3] : 255;
    }
}

// The top bits are repeated below, so that the full range is reached: 31 in five bits gives 248 |
// 7 = 255, and 16 gives 128 | 4 = 132.
L_VECTORIZED void Unpack565(const uint16_t* row, uint32_t* words, int count) {
    for (int x = 0; x < count; ++x) {
        const uint32_t w = row[x];
        const uint32_t r = w >> 11, g = w >> 5 & 63, b = w & 31;
        words[x] = MakeArgb(255, r << 3 | r >> 2, g << 2 | g >> 4, b << 3 | b >> 2);
    }
}

template <bool alpha>
L_VECTORIZED void Unpack555(const uint16_t* row, uint32_t* words, int count) {
    for (int x = 0; x < count; ++x) {
        const uint32_t w = row[x];
        const uint32_t r = w >> 10 & 31, g = w >> 5 & 31, b = w & 31;
        words[x] = MakeArgb(alpha ? (w >> 15) * 255 : 255, r << 3 | r >> 2, g << 3 | g >> 2, b << 3 | b >> 2);
    }
}

// Low bits are cut off, not rounded: red 255, green 128 and blue 64 give 0xF800 | 0x0400 | 0x0008
// = 0xFC08.
L_VECTORIZED void Pack565(const uint32_t* words, uint16_t* row, int count) {
    for (int x = 0; x < count; ++x) {
        const uint32_t c = words[x];
        row[x] = static_cast<uint16_t>((c >> 8 & 0xF800) | (c >> 5 & 0x07E0) | (c >> 3 & 0x1F));
    }
}

// With alpha, bit 15 is set from 128 upwards. Without it, the bit that the row already holds is
// kept, so the destination is read as well as written.
template <bool alpha>
L_VECTORIZED void Pack555(const uint32_t* words, uint16_t* row, int count) {
    for (int x = 0; x < count; ++x) {
        const uint32_t c = words[x];
        const uint32_t top = alpha ? c >> 16 & 0x8000 : row[x] & 0x8000;
        row[x] = static_cast<uint16_t>(top | (c >> 9 & 0x7C00) | (c >> 6 & 0x03E0) | (c >> 3 & 0x1F));
    }
}

#ifdef __x86_64__
#pragma GCC push_options
#pragma GCC target("avx2")
// Each factor must fit in a signed 16-bit half. madd multiplies the halves by neighbouring 16-bit
// values and adds the two products as 32 bits.
__m256i FactorPairs(int even, int odd) { return _mm256_set1_epi32((even & 0xFFFF) | odd << 16); }
__m128i Load8(const uint8_t* at) { return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(at)); }
__m128i Load16(const uint8_t* at) { return _mm_loadu_si128(reinterpret_cast<const __m128i*>(at)); }

// One channel of 16 pixels. `even` is the luma of the pixels 0-3 and 8-11, `odd` of the others, as doubling the chroma
// leaves them.
__m256i Channel(__m256i even, __m256i odd, __m256i uv, __m256i factors) {
    // Eight chroma sums serve 16 pixels. In the lower 128-bit lane unpacklo gives the sums 0, 0,
    // 1, 1 for pixels 0-3 and unpackhi 2, 2, 3, 3 for 4-7, so the final pack, which also works by
    // lanes, leaves the pixels in order.
    const __m256i chroma = _mm256_madd_epi16(uv, factors);
    even = _mm256_add_epi32(even, _mm256_unpacklo_epi32(chroma, chroma));
    odd = _mm256_add_epi32(odd, _mm256_unpackhi_epi32(chroma, chroma));
    return _mm256_packs_epi32(_mm256_srai_epi32(even, 10), _mm256_srai_epi32(odd, 10));
}

// The plain loop of YuvToWords, 16 pixels at a time. Returns how many it did.
int YuvToWordsAvx2(const LYuvMatrix& m, const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, uint32_t* words,
                   int count) {
    const __m256i toY = FactorPairs(m.yToRgb, m.yOffset), toR = FactorPairs(0, m.crToR);
    const __m256i toG = FactorPairs(m.cbToG, m.crToG), toB = FactorPairs(m.cbToB, 0);
    const __m128i one = _mm_set1_epi8(1);  // beside luma, for the offset
    int x = 0;
    for (; x + 16 <= count; x += 16) {
        const __m256i uv = _mm256_sub_epi16(
            _mm256_cvtepu8_epi16(_mm_unpacklo_epi8(Load8(cb + x / 2), Load8(cr + x / 2))), _mm256_set1_epi16(128));
        // Swaps the middle two groups of four, giving pixels 0-3, 8-11, 4-7, 12-15, so that the
        // halves unpacked below match the lanes of the doubled chroma.
        const __m128i y = _mm_shuffle_epi32(Load16(luma + x), 0xD8);
        const __m256i even = _mm256_madd_epi16(_mm256_cvtepu8_epi16(_mm_unpacklo_epi8(y, one)), toY);
        const __m256i odd = _mm256_madd_epi16(_mm256_cvtepu8_epi16(_mm_unpackhi_epi8(y, one)), toY);

        const __m256i blueRed = _mm256_packus_epi16(Channel(even, odd, uv, toB), Channel(even, odd, uv, toR));
        const __m256i greenAlpha = _mm256_packus_epi16(Channel(even, odd, uv, toG), _mm256_set1_epi16(255));
        const __m256i blueGreen = _mm256_unpacklo_epi8(blueRed, greenAlpha);
        const __m256i redAlpha = _mm256_unpackhi_epi8(blueRed, greenAlpha);
        const __m256i low = _mm256_unpacklo_epi16(blueGreen, redAlpha);
        const __m256i high = _mm256_unpackhi_epi16(blueGreen, redAlpha);
        auto* const to = reinterpret_cast<__m256i*>(words + x);
        // `low` holds pixels 0-3 and 8-11, `high` 4-7 and 12-15; joining the lower lanes and then
        // the upper ones restores the order.
        _mm256_storeu_si256(to, _mm256_permute2x128_si256(low, high, 0x20));
        _mm256_storeu_si256(to + 1, _mm256_permute2x128_si256(low, high, 0x31));
    }
    return x;
}
#pragma GCC pop_options
#endif

int YuvToWordsFast([[maybe_unused]] const LYuvMatrix& m, [[maybe_unused]] const uint8_t* luma,
                   [[maybe_unused]] const uint8_t* cb, [[maybe_unused]] const uint8_t* cr,
                   [[maybe_unused]] uint32_t* words, [[maybe_unused]] int count) {
#ifdef __x86_64__
    // Checked at run time, since not every x86-64 processor has these instructions. Returning 0
    // leaves the whole row to the plain loop.
    if (__builtin_cpu_supports("avx2")) return YuvToWordsAvx2(m, luma, cb, cr, words, count);
#endif
    return 0;
}

}  // namespace

// Red and blue are swapped for the types that store red first, since a word has blue at its lowest
// address. A type without a case leaves the words unchanged.
void UnpackRow(LPixelType type, const uint8_t* row, uint32_t* words, int count) {
    uint8_t* const bytes = reinterpret_cast<uint8_t*>(words);
    const auto* const narrow = reinterpret_cast<const uint16_t*>(row);
    switch (type) {
        case PixelBGRA32: std::memcpy(words, row, static_cast<size_t>(count) * 4); break;
        case PixelRGBA32: ShuffleRow<4, 4, true>(row, bytes, count); break;
        case PixelBGR24: ShuffleRow<3, 4, false>(row, bytes, count); break;
        case PixelRGB24: ShuffleRow<3, 4, true>(row, bytes, count); break;
        case PixelRGB565: Unpack565(narrow, words, count); break;
        case PixelARGB1555: Unpack555<true>(narrow, words, count); break;
        case PixelRGB555: Unpack555<false>(narrow, words, count); break;
        default: break;
    }
}

void PackRow(LPixelType type, const uint32_t* words, uint8_t* row, int count) {
    const uint8_t* const bytes = reinterpret_cast<const uint8_t*>(words);
    auto* const narrow = reinterpret_cast<uint16_t*>(row);
    switch (type) {
        case PixelBGRA32: std::memcpy(row, words, static_cast<size_t>(count) * 4); break;
        case PixelRGBA32: ShuffleRow<4, 4, true>(bytes, row, count); break;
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
    if (fromType == PixelBGRA32) return PackRow(toType, reinterpret_cast<const uint32_t*>(from), to, count);
    if (toType == PixelBGRA32) return UnpackRow(fromType, from, reinterpret_cast<uint32_t*>(to), count);
    const bool bothAre555 =
        (fromType == PixelARGB1555 || fromType == PixelRGB555) && (toType == PixelARGB1555 || toType == PixelRGB555);
    if (fromType == toType || bothAre555) {  // bit 15 goes along
        std::memcpy(to, from, static_cast<size_t>(count) * static_cast<size_t>(toBytes));
        return;
    }
    // Equal types have been copied above, so these two differ in their order of red and blue.
    if (fromBytes == 3 && toBytes == 3) return ShuffleRow<3, 3, true>(from, to, count);

    constexpr int kChunk = 512;
    uint32_t words[kChunk];
    for (int x = 0; x < count; x += kChunk) {
        const int n = std::min(kChunk, count - x);
        UnpackRow(fromType, from + x * fromBytes, words, n);
        PackRow(toType, words, to + x * toBytes, n);
    }
}

L_VECTORIZED void WordsToLuma(const LYuvMatrix& matrix, const uint32_t* words, uint8_t* luma, int count) {
    // A store through uint8_t may alias any object; the local copy spares reading the factors
    // again after each one.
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
        // Red and blue are added in one word: four channels reach at most 1020, so blue can't
        // carry into red at bit 16. The sums aren't divided; the 2 passed below tells that they
        // cover 2^2 pixels.
        const uint32_t rb = (a & redBlue) + (b & redBlue) + (c & redBlue) + (d & redBlue);
        const uint32_t g = (a >> 8 & 255) + (b >> 8 & 255) + (c >> 8 & 255) + (d >> 8 & 255);
        const int red = static_cast<int>(rb >> 16), green = static_cast<int>(g), blue = rb & 0xFFFF;
        cb[x] = m.Cb(red, green, blue, 2);
        cr[x] = m.Cr(red, green, blue, 2);
    }
}

void YuvToWords(const LYuvMatrix& m, const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, uint32_t* words,
                int count) {
    const auto channel = [](int value) { return static_cast<uint32_t>(std::clamp(value >> 10, 0, 255)); };
    // For 37 pixels with AVX2, 32 are done already and x starts there, still even, so x / 2 goes
    // on with the right chroma. An odd last pixel needs a chroma sample of its own.
    for (int x = YuvToWordsFast(m, luma, cb, cr, words, count); x < count; ++x) {
        const int y = luma[x] * m.yToRgb + m.yOffset, u = cb[x / 2] - 128, v = cr[x / 2] - 128;
        words[x] =
            MakeArgb(255, channel(y + m.crToR * v), channel(y + m.cbToG * u + m.crToG * v), channel(y + m.cbToB * u));
    }
}

L_VECTORIZED void SplitYuyv(const uint8_t* row, uint8_t* luma, uint8_t* cb, uint8_t* cr, int pairs) {
    for (int x = 0; x < pairs; ++x) {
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
    // Luma 16 gives (19968 >> 10) - 19 = 0, and 235 gives 274 - 19 = 255; chroma 128 stays 128.
    // Luma outside 16 to 235 is what the clamp catches.
    const int scale = chroma ? 1161 : 1192, half = chroma ? 384 : 896, offset = chroma ? 17 : 19;
    for (int x = 0; x < count; ++x)
        to[x] = static_cast<uint8_t>(std::clamp(((scale * from[x] + half) >> 10) - offset, 0, 255));
}

L_VECTORIZED void ToVideoRange(const uint8_t* from, uint8_t* to, int count, bool chroma) {
    // Luma 0 gives 16 and 255 gives 235. Chroma 0 comes to 15 and needs the max; 255 gives 240, so
    // there is no upper clamp.
    const int scale = chroma ? 903 : 879, offset = chroma ? 16000 : 16896;
    for (int x = 0; x < count; ++x) to[x] = static_cast<uint8_t>(std::max(16, (scale * from[x] + offset) >> 10));
}
