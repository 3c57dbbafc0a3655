/*
 * Scales images by two in either direction with small fixed weights. Halving mixes four rows into
 * one, then four neighbours within it, and keeps every second result. Doubling mixes the two
 * nearest rows, then each pixel with its left and its right neighbour, and interleaves both
 * results. Each band of rows has its own temporary Row buffers, and Extend must run between the
 * vertical and the horizontal step, because the latter reads beyond both ends.
 */
#include "imaging/kernels/halves.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "corelib/base/vectorized.h"
#include "corelib/os/blocks.h"
#include "imaging/kernels/rows.h"

namespace {

constexpr int kAtOnce = 32;  // values: loops over our own rows process a multiple of this

// Rounds up to a multiple of kAtOnce: 33 becomes 64, and 32 stays.
int Filled(int values) { return (values + kAtOnce - 1) / kAtOnce * kAtOnce; }

// A row with room for extra pixels at both ends.
template <class T>
class Row {
public:
    Row(int width, int channels)
        : values_(static_cast<size_t>(Filled(width * channels) + 2 * kAtOnce)), width_(width), channels_(channels) {}
    T* Start() { return values_.data() + kAtOnce; }
    void Extend() {  // repeats the first pixel once and the last one twice
        T* const start = Start();
        T* const end = start + width_ * channels_;
        std::copy_n(start, channels_, start - channels_);
        std::copy_n(end - channels_, channels_, end);
        // The second copy is needed for odd widths: with 5 pixels, the last halved pixel mixes
        // pixels 3 to 6, of which 5 and 6 don't exist.
        std::copy_n(end, channels_, end + channels_);
    }

private:
    std::vector<T> values_;
    int width_, channels_;
};

// Loops over all values. The first loop has a length that the compiler can vectorize completely.
template <class Action>
inline __attribute__((always_inline)) void ForValues(int count, Action action) {
    const int whole = count / kAtOnce * kAtOnce;
    for (int i = 0; i < whole; ++i) action(i);
    // Values past the last whole block are handled one by one, as rows of images, unlike our own,
    // needn't have room after their end.
    for (int i = whole; i < count; ++i) action(i);
}

// Weights four rows with 1, 3, 3, 1. The result is 8 times as large.
L_VECTORIZED void MixFour(const uint8_t* a, const uint8_t* b, const uint8_t* c, const uint8_t* d,
                          uint16_t* __restrict to, int count) {
    // At distances of 1.5 and 0.5 pixels from the centre, these weights have the variance (2.25 +
    // 3 * 0.25 + 3 * 0.25 + 2.25) / 8 = 0.75, which is kHalvingVariance. The largest result is 8 *
    // 255 = 2040.
    ForValues(count, [=](int i) { to[i] = static_cast<uint16_t>(a[i] + 3 * (b[i] + c[i]) + d[i]); });
}

// Weights four neighbouring pixels of a row in the same way, for the centre between two of them.
L_VECTORIZED void MixBeside(const uint16_t* __restrict values, int channels, uint8_t* __restrict to, int count) {
    // Callers pass a filled count, so this changes nothing, but it shows the compiler that no
    // single values remain.
    count = count / kAtOnce * kAtOnce;
    const uint16_t *a = values - channels, *c = values + channels, *d = c + channels;
    // Both directions together multiply by 64, so 32 rounds to the nearest level. A flat area of
    // 100 arrives as 800 and gives 6432 >> 6 = 100.
    for (int i = 0; i < count; ++i) to[i] = static_cast<uint8_t>((a[i] + 3 * (values[i] + c[i]) + d[i] + 32) >> 6);
}

// Weights `near` with 3/4 and `far` with 1/4. Values of a LFineImage have 15 bits, so their difference fits 16.
inline uint16_t Mix(uint16_t near, uint16_t far) {
    // Near 100 and far 60 give 100 + (-40 >> 2) = 90. The largest value is 255 * 128 = 32640, so
    // differences of either sign fit.
    return static_cast<uint16_t>(near + (static_cast<int16_t>(far - near) >> 2));
}

L_VECTORIZED void MixTwo(const uint16_t* near, const uint16_t* far, uint16_t* __restrict to, int count) {
    ForValues(count, [=](int i) { to[i] = Mix(near[i], far[i]); });
}

// Mixes each pixel with a neighbour. Gives bytes, or values of a LFineImage.
template <class Value>
L_VECTORIZED void MixWith(const uint16_t* __restrict values, ptrdiff_t other, Value* __restrict to, int count) {
    // Bytes drop the 7 fraction bits with rounding: 32640 becomes 255. For fine values a divisor
    // of 1 leaves the mix as it is.
    constexpr int kOne = sizeof(Value) == 1 ? LFineImage::kOne : 1;
    count = count / kAtOnce * kAtOnce;
    const uint16_t* const far = values + other;
    for (int i = 0; i < count; ++i) to[i] = static_cast<Value>((Mix(values[i], far[i]) + kOne / 2) / kOne);
}

template <int channels>
void TakeEverySecond(const uint8_t* from, uint8_t* to, int count) {
    // Result i of MixBeside lies between pixels i and i + 1, so the even ones are the centres of
    // the pairs that become one pixel.
    for (int i = 0; i < count; ++i) std::memcpy(to + i * channels, from + 2 * i * channels, channels);
}

template <int channels, class Value>
void Interleave(const Value* even, const Value* odd, Value* to, int count) {
    constexpr size_t kPixel = channels * sizeof(Value);
    for (int i = 0; i < count / 2; ++i) {
        std::memcpy(to + 2 * i * channels, even + i * channels, kPixel);
        std::memcpy(to + (2 * i + 1) * channels, odd + i * channels, kPixel);
    }
    // An odd width ends with an even pixel that has no partner: of 5 pixels, the last one is
    // even[2].
    if (count % 2) std::memcpy(to + (count - 1) * channels, even + count / 2 * channels, kPixel);
}

template <int channels>
LResult Halve(LTaskContext& task, LImageBuffer& half, const LImageBuffer& image) {
    const int width = image.GetWidth();
    return ForRows(task, half.GetHeight(), [&](LRowBand& rows) {
        Row<uint16_t> mixed(width, channels);
        Row<uint8_t> all(width, channels);
        // Repeats the first and last row for the rows that the weights need outside the image,
        // such as -1 for y = 0.
        const auto row = [&](int y) { return image.Row(std::clamp(y, 0, image.GetHeight() - 1)); };
        for (int y; rows.Next(y);) {
            MixFour(row(2 * y - 1), row(2 * y), row(2 * y + 1), row(2 * y + 2), mixed.Start(), width * channels);
            mixed.Extend();
            // Also computes the odd positions, which are then dropped, so that the loop stays
            // contiguous for vectors.
            MixBeside(mixed.Start(), channels, all.Start(), Filled(width * channels));
            TakeEverySecond<channels>(all.Start(), half.Row(y), half.GetWidth());
        }
    });
}

// rowOf(y): a row of the larger image.
template <int channels, class Value, class RowOf>
LResult Double(LTaskContext& task, LSize size, RowOf rowOf, const LFineImage& half) {
    const int width = half.size.width;
    return ForRows(task, size.height, [&](LRowBand& rows) {
        Row<uint16_t> mixed(width, channels);
        Row<Value> even(width, channels), odd(width, channels);
        for (int y; rows.Next(y);) {
            // Each row of the larger image lies a quarter of a small row off the centre of row y /
            // 2, upwards if y is even and downwards if it is odd. Row 5 takes 3/4 of row 2 and 1/4
            // of row 3.
            const int beside = std::clamp(y / 2 + (y % 2 ? 1 : -1), 0, half.size.height - 1);
            MixTwo(half.Row(y / 2), half.Row(beside), mixed.Start(), width * channels);
            mixed.Extend();
            MixWith(mixed.Start(), -channels, even.Start(), Filled(width * channels));
            MixWith(mixed.Start(), channels, odd.Start(), Filled(width * channels));
            // Writes exactly size.width pixels, so the larger image needs no padding.
            Interleave<channels>(even.Start(), odd.Start(), rowOf(y), size.width);
        }
    });
}

template <class Value, class RowOf>
LResult DoubleAny(LTaskContext& task, LSize size, RowOf rowOf, const LFineImage& half) {
    switch (half.channels) {
        case 1: return Double<1, Value>(task, size, rowOf, half);
        case 3: return Double<3, Value>(task, size, rowOf, half);
        default: return Double<4, Value>(task, size, rowOf, half);
    }
}

}  // namespace

LFineImage::LFineImage(LSize pixels, int perPixel)
    : size(pixels),
      channels(perPixel),
      stride(Filled(pixels.width * perPixel)),
      values_(NewBlock(sizeof(uint16_t) * static_cast<size_t>(stride) * static_cast<size_t>(pixels.height))) {}

LResult HalveImage(LTaskContext& task, LImageBuffer& half, const LImageBuffer& image) {
    // Rounding up keeps the last column and row of odd sizes, and gives at least 1 for a size of
    // 1.
    LImageFormat format(image.GetType(), (image.GetWidth() + 1) / 2, (image.GetHeight() + 1) / 2,
                        LAlpha::Premultiplied);
    format.AlignStrides(kAtOnce);
    if (!half.Create(format)) return LResult::NoMemory;
    switch (BitsPerPixel(image.GetType())) {
        case 8: return Halve<1>(task, half, image);
        case 24: return Halve<3>(task, half, image);
        default: return Halve<4>(task, half, image);
    }
}

LResult DoubleImage(LTaskContext& task, LImageBuffer& image, const LFineImage& half) {
    return DoubleAny<uint8_t>(
        task, image.GetSize(), [&](int y) { return image.Row(y); }, half);
}

LResult DoubleImage(LTaskContext& task, LFineImage& image, const LFineImage& half) {
    return DoubleAny<uint16_t>(
        task, image.size, [&](int y) { return image.Row(y); }, half);
}
