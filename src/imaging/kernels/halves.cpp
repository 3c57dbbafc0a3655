#include "imaging/kernels/halves.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "corelib/base/vectorized.h"
#include "imaging/kernels/rows.h"

namespace {

constexpr int kAtOnce = 32;  // values: loops over rows of ours go on to a multiple of them

int Filled(int values) { return (values + kAtOnce - 1) / kAtOnce * kAtOnce; }

// A row with room for the pixels beside it.
template <class T>
class Row {
public:
    Row(int width, int channels)
        : values_(static_cast<size_t>(Filled(width * channels) + 2 * kAtOnce)), width_(width), channels_(channels) {}
    T* Start() { return values_.data() + kAtOnce; }
    void Extend() {  // by one pixel before it and two behind it, which are like its own
        T* const start = Start();
        T* const end = start + width_ * channels_;
        std::copy_n(start, channels_, start - channels_);
        std::copy_n(end - channels_, channels_, end);
        std::copy_n(end, channels_, end + channels_);
    }

private:
    std::vector<T> values_;
    int width_, channels_;
};

// A loop over all values: the compiler makes vectors of one whose length is a multiple of theirs.
template <class Action>
inline __attribute__((always_inline)) void ForValues(int count, Action action) {
    const int whole = count / kAtOnce * kAtOnce;
    for (int i = 0; i < whole; ++i) action(i);
    for (int i = whole; i < count; ++i) action(i);
}

// Each value from the two rows nearest to it and the two beyond them, times 8.
L_VECTORIZED void MixFour(const uint8_t* a, const uint8_t* b, const uint8_t* c, const uint8_t* d,
                          uint16_t* __restrict to, int count) {
    ForValues(count, [=](int i) { to[i] = static_cast<uint16_t>(a[i] + 3 * (b[i] + c[i]) + d[i]); });
}

// The same from the pixels beside each other, for each of them and the next one.
L_VECTORIZED void MixBeside(const uint16_t* __restrict values, int channels, uint8_t* __restrict to, int count) {
    count = count / kAtOnce * kAtOnce;
    const uint16_t *a = values - channels, *c = values + channels, *d = c + channels;
    for (int i = 0; i < count; ++i) to[i] = static_cast<uint8_t>((a[i] + 3 * (values[i] + c[i]) + d[i] + 32) >> 6);
}

// Three parts of the nearer row and one of the other, times 4.
L_VECTORIZED void MixTwo(const uint8_t* near, const uint8_t* far, uint16_t* __restrict to, int count) {
    ForValues(count, [=](int i) { to[i] = static_cast<uint16_t>(3 * near[i] + far[i]); });
}

// The same with the pixel before or behind each.
L_VECTORIZED void MixWith(const uint16_t* __restrict values, ptrdiff_t other, uint8_t* __restrict to, int count) {
    count = count / kAtOnce * kAtOnce;
    const uint16_t* const far = values + other;
    for (int i = 0; i < count; ++i) to[i] = static_cast<uint8_t>((3 * values[i] + far[i] + 8) >> 4);
}

template <int channels>
void TakeEverySecond(const uint8_t* from, uint8_t* to, int count) {
    for (int i = 0; i < count; ++i) std::memcpy(to + i * channels, from + 2 * i * channels, channels);
}

template <int channels>
void Interleave(const uint8_t* even, const uint8_t* odd, uint8_t* to, int count) {
    for (int i = 0; i < count / 2; ++i) {
        std::memcpy(to + 2 * i * channels, even + i * channels, channels);
        std::memcpy(to + (2 * i + 1) * channels, odd + i * channels, channels);
    }
    if (count % 2) std::memcpy(to + (count - 1) * channels, even + count / 2 * channels, channels);
}

template <int channels>
LResult Halve(LTaskContext& task, LImageBuffer& half, const LImageBuffer& image) {
    const int width = image.GetWidth();
    return ForRows(task, half.GetHeight(), [&](LRowBand& rows) {
        Row<uint16_t> mixed(width, channels);
        Row<uint8_t> all(width, channels);
        const auto row = [&](int y) { return image.Row(std::clamp(y, 0, image.GetHeight() - 1)); };
        for (int y; rows.Next(y);) {
            MixFour(row(2 * y - 1), row(2 * y), row(2 * y + 1), row(2 * y + 2), mixed.Start(), width * channels);
            mixed.Extend();
            MixBeside(mixed.Start(), channels, all.Start(), Filled(width * channels));
            TakeEverySecond<channels>(all.Start(), half.Row(y), half.GetWidth());
        }
    });
}

template <int channels>
LResult Double(LTaskContext& task, LImageBuffer& image, const LImageBuffer& half) {
    const int width = half.GetWidth();
    return ForRows(task, image.GetHeight(), [&](LRowBand& rows) {
        Row<uint16_t> mixed(width, channels);
        Row<uint8_t> even(width, channels), odd(width, channels);
        for (int y; rows.Next(y);) {
            const int beside = std::clamp(y / 2 + (y % 2 ? 1 : -1), 0, half.GetHeight() - 1);
            MixTwo(half.Row(y / 2), half.Row(beside), mixed.Start(), width * channels);
            mixed.Extend();
            MixWith(mixed.Start(), -channels, even.Start(), Filled(width * channels));
            MixWith(mixed.Start(), channels, odd.Start(), Filled(width * channels));
            Interleave<channels>(even.Start(), odd.Start(), image.Row(y), image.GetWidth());
        }
    });
}

}  // namespace

LResult HalveImage(LTaskContext& task, LImageBuffer& half, const LImageBuffer& image) {
    if (!half.Create(LImageFormat(image.GetType(), (image.GetWidth() + 1) / 2, (image.GetHeight() + 1) / 2,
                                  LAlpha::Premultiplied)))
        return LResult::NoMemory;
    switch (BitsPerPixel(image.GetType())) {
        case 8: return Halve<1>(task, half, image);
        case 24: return Halve<3>(task, half, image);
        default: return Halve<4>(task, half, image);
    }
}

LResult DoubleImage(LTaskContext& task, LImageBuffer& image, const LImageBuffer& half) {
    switch (BitsPerPixel(image.GetType())) {
        case 8: return Double<1>(task, image, half);
        case 24: return Double<3>(task, image, half);
        default: return Double<4>(task, image, half);
    }
}
