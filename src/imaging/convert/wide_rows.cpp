/*
 * Converts YUV rows with shared chroma to packed RGB, 16 pixels at a time with AVX2. Factors
 * computes the channels as 32-bit numbers, and a writer limits them and arranges them for the
 * pixel type. WideYuvToPacked selects the writer and returns the number of pixels done, so that
 * the caller can finish the row. Where AVX2 isn't available it returns 0 and writes nothing.
 */
#include "imaging/convert/wide_rows.h"

#ifdef __x86_64__

#include <immintrin.h>

#ifdef __clang__
#pragma clang attribute push(__attribute__((target("avx2"))), apply_to = function)
#else
#pragma GCC push_options
#pragma GCC target("avx2")
#endif

namespace {

__m128i Load8(const uint8_t* at) { return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(at)); }
__m256i Load32(const void* at) { return _mm256_loadu_si256(static_cast<const __m256i*>(at)); }
void Store16(uint8_t* at, __m128i value) { _mm_storeu_si128(reinterpret_cast<__m128i*>(at), value); }
void Store32(uint8_t* at, __m256i value) { _mm256_storeu_si256(reinterpret_cast<__m256i*>(at), value); }

// Blue, green and red of eight pixels, not yet limited to 0..255.
struct Channels {
    __m256i b, g, r;
};

// The formulas for pairs of (luma, 1) and of (cb, cr).
struct Factors {
    explicit Factors(const LYuvMatrix& m)
        : y(Pairs(m.yToRgb, m.yOffset)), r(Pairs(0, m.crToR)), g(Pairs(m.cbToG, m.crToG)), b(Pairs(m.cbToB, 0)) {}
    // Puts two factors into each 32-bit lane for madd, which reads them as signed 16-bit numbers.
    // The mask keeps the sign bits of a negative even factor out of the odd one: -1 and 2 give
    // 0x0002FFFF.
    static __m256i Pairs(int even, int odd) { return _mm256_set1_epi32((even & 0xFFFF) | odd << 16); }

    Channels Eight(const uint8_t* luma, __m128i chroma) const {
        // Each lane becomes the pair (luma, 1), so a single madd yields luma * yToRgb + yOffset.
        const __m256i lumaPairs = _mm256_or_si256(_mm256_cvtepu8_epi32(Load8(luma)), _mm256_set1_epi32(1 << 16));
        // Chroma consists of eight (cb, cr) pairs of signed bytes, one pair per pixel, already
        // reduced by 128.
        const __m256i chromaPairs = _mm256_cvtepi8_epi16(chroma), base = _mm256_madd_epi16(lumaPairs, y);
        return {_mm256_srai_epi32(_mm256_add_epi32(base, _mm256_madd_epi16(chromaPairs, b)), 10),
                _mm256_srai_epi32(_mm256_add_epi32(base, _mm256_madd_epi16(chromaPairs, g)), 10),
                _mm256_srai_epi32(_mm256_add_epi32(base, _mm256_madd_epi16(chromaPairs, r)), 10)};
    }
    __m256i y, r, g, b;
};

// For types of 3 and 4 bytes. Packing gives four blue bytes, four red, four green and four alpha bytes in each half;
// a shuffle then puts them in the order of the type.
template <int bytes>
struct ByteWriter {
    explicit ByteWriter(LPixelType type) {
        const bool redFirst = type == PixelRGBA32 || type == PixelRGB24;
        const int first[4] = {redFirst ? 4 : 0, 8, redFirst ? 0 : 4, 12};
        alignas(16) char places[16] = {};
        // For BGR24 the places begin 0, 8, 4, 1, 9, 5: blue, green and red of pixel 0, then of
        // pixel 1. With 3 bytes the last four places stay 0 and yield filler.
        for (int i = 0; i < 4 * bytes; ++i) places[i] = static_cast<char>(first[i % bytes] + i / bytes);
        order = _mm256_broadcastsi128_si256(_mm_load_si128(reinterpret_cast<const __m128i*>(places)));
    }
    __m256i InOrder(const Channels& c) const {
        // The two packing steps also limit the values: first to signed 16 bits, then to 0..255.
        const __m256i greenAlpha = _mm256_packs_epi32(c.g, _mm256_set1_epi32(255));
        return _mm256_shuffle_epi8(_mm256_packus_epi16(_mm256_packs_epi32(c.b, c.r), greenAlpha), order);
    }
    void Write(const Channels& first, const Channels& second, uint8_t* row) const {
        const __m256i low = InOrder(first), high = InOrder(second);
        if constexpr (bytes == 4) {
            Store32(row, low);
            Store32(row + 32, high);
        } else {
            // Each store has 12 bytes of pixels and 4 of filler, which the next store overwrites.
            // The last one ends at byte 52, though 16 pixels take 48, so it touches two further
            // pixels.
            Store16(row, _mm256_castsi256_si128(low));
            Store16(row + 12, _mm256_extracti128_si256(low, 1));
            Store16(row + 24, _mm256_castsi256_si128(high));
            Store16(row + 36, _mm256_extracti128_si256(high, 1));
        }
    }
    static constexpr int kBytes = bytes;
    static constexpr int kPixelsBeyond = bytes == 3 ? 2 : 0;  // pixels that the last store overwrites
    __m256i order;
};

// For the types of 2 bytes. The constructor turns the differences between them into masks and
// shifts, so that Write needs no branches. Green keeps 6 bits for RGB565 and 5 for the others,
// where red also sits one bit lower.
struct Writer16 {
    explicit Writer16(LPixelType type)
        : greenMask(_mm256_set1_epi16(type == PixelRGB565 ? 0xFC : 0xF8)),
          greenShift(_mm_cvtsi32_si128(type == PixelRGB565 ? 3 : 2)),
          redShift(_mm_cvtsi32_si128(type == PixelRGB565 ? 8 : 7)),
          alpha(_mm256_set1_epi16(type == PixelARGB1555 ? INT16_MIN : 0)),
          keptInRow(_mm256_set1_epi16(type == PixelRGB555 ? INT16_MIN : 0)) {}

    static __m256i Clamped(__m256i first, __m256i second) {
        // Packing turns negative values into 0. The signed minimum is right because sums of 16-bit
        // products shifted by 10 stay well below 32768.
        return _mm256_min_epi16(_mm256_packus_epi32(first, second), _mm256_set1_epi16(255));
    }
    void Write(const Channels& first, const Channels& second, uint8_t* row) const {
        const __m256i b = _mm256_srli_epi16(Clamped(first.b, second.b), 3);
        const __m256i g = _mm256_sll_epi16(_mm256_and_si256(Clamped(first.g, second.g), greenMask), greenShift);
        const __m256i r =
            _mm256_sll_epi16(_mm256_and_si256(Clamped(first.r, second.r), _mm256_set1_epi16(0xF8)), redShift);
        // Packing works within halves and leaves pixels 0-3, 8-11, 4-7, 12-15. The permutation
        // swaps the middle quarters.
        const __m256i color = _mm256_permute4x64_epi64(_mm256_or_si256(_mm256_or_si256(b, g), r), 0xD8);
        // Bit 15 is set for ARGB1555, kept from the row for RGB555 and left to red for RGB565.
        const __m256i top = _mm256_or_si256(alpha, _mm256_and_si256(Load32(row), keptInRow));
        Store32(row, _mm256_or_si256(color, top));
    }
    static constexpr int kBytes = 2, kPixelsBeyond = 0;
    __m256i greenMask;
    __m128i greenShift, redShift;
    __m256i alpha, keptInRow;
};

template <class Writer>
int YuvToPacked(const LYuvMatrix& matrix, const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, LPixelType type,
                uint8_t* row, int count) {
    const Factors factors(matrix);
    const Writer writer(type);
    int x = 0;
    // For 3 bytes, 18 pixels must be left, so that the last store stays inside the row. Of 40
    // pixels, 32 are done here.
    for (; x + 16 + Writer::kPixelsBeyond <= count; x += 16) {
        // Flipping the top bit subtracts 128 and gives signed bytes: 0 becomes -128, 128 becomes 0
        // and 255 becomes 127.
        const __m128i uv = _mm_xor_si128(_mm_unpacklo_epi8(Load8(cb + x / 2), Load8(cr + x / 2)), _mm_set1_epi8(-128));
        // Unpacking uv with itself doubles each chroma pair for its two pixels; the low half
        // serves pixels 0 to 7, the high half 8 to 15.
        writer.Write(factors.Eight(luma + x, _mm_unpacklo_epi16(uv, uv)),
                     factors.Eight(luma + x + 8, _mm_unpackhi_epi16(uv, uv)), row + x * Writer::kBytes);
    }
    return x;
}

}  // namespace

#ifdef __clang__
#pragma clang attribute pop
#else
#pragma GCC pop_options
#endif

int WideYuvToPacked(const LYuvMatrix& matrix, const uint8_t* luma, const uint8_t* cb, const uint8_t* cr,
                    LPixelType type, uint8_t* row, int count) {
    // This function is outside the region compiled for AVX2, so the test itself can run on
    // processors without it.
    if (!__builtin_cpu_supports("avx2")) return 0;
    const auto convert = BitsPerPixel(type) == 32   ? YuvToPacked<ByteWriter<4>>
                         : BitsPerPixel(type) == 24 ? YuvToPacked<ByteWriter<3>>
                                                    : YuvToPacked<Writer16>;
    return convert(matrix, luma, cb, cr, type, row, count);
}

#else

int WideYuvToPacked(const LYuvMatrix&, const uint8_t*, const uint8_t*, const uint8_t*, LPixelType, uint8_t*, int) {
    return 0;
}

#endif
