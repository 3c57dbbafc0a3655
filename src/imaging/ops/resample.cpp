// Computes sixteen rows of the result at a time, in tiles that fit the processor's first-level cache. It adds up
// weighted source rows, transposes the tile to do the same with its columns, and transposes it back.
//
// Values are bytes times 128, times 64 after the first step and times 32 after the second one. This leaves room for the
// overshoot of bicubic weights, and enough bits for an exact result.
#include "imaging/ops/resample.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>
#include <utility>
#include <vector>

#include "corelib/base/vectorized.h"
#include "imaging/kernels/rows.h"

namespace {

constexpr int kRows = 16;  // in a tile

// Pixels in a row of a tile; a multiple of 16 values.
constexpr int ColumnsOf(int channels) { return channels == 1 ? 512 : channels == 3 ? 80 : 64; }
constexpr int kWeightOne = 1 << 14;

// The source positions for each output position, and their weights.
struct Weights {
    Weights(int source, int target);

    int taps;  // a multiple of 4
    std::vector<int> first;
    std::vector<int16_t> values;  // `taps` for each position; sum up to kWeightOne
};

double Bicubic(double x) {
    x = std::abs(x);
    if (x < 1) return (1.5 * x - 2.5) * x * x + 1;
    return x < 2 ? ((-0.5 * x + 2.5) * x - 4) * x + 2 : 0;
}

Weights::Weights(int source, int target) : first(target) {
    const double step = static_cast<double>(source) / target, reach = 2 * std::max(1.0, step);
    const int most = std::min(source, static_cast<int>(std::ceil(2 * reach)));
    taps = (most + 3) / 4 * 4;
    values.resize(static_cast<size_t>(target) * taps);
    std::vector<double> exact(most + 1);  // rounding may add a position without weight
    // Weights repeat: with 1280 positions from 1920, every second one has the same weights.
    const int common = std::gcd(source, target), shift = source / common, period = target / common;
    for (int i = 0; i < target; ++i) {
        const double center = (i + 0.5) * step - 0.5;
        const int begin = static_cast<int>(std::floor(center - reach)) + 1;  // weights at the distance `reach` are 0
        const int end = static_cast<int>(std::ceil(center + reach)) - 1;
        int16_t* const weights = &values[static_cast<size_t>(i) * taps];
        if (i >= period && begin > shift && begin < source - most && end < source - 1) {  // far from the edges
            first[i] = first[i - period] + shift;
            std::copy_n(weights - static_cast<ptrdiff_t>(period) * taps, taps, weights);
            continue;
        }
        first[i] = std::clamp(begin, 0, source - most);
        std::fill(exact.begin(), exact.end(), 0);
        double sum = 0;
        for (int j = begin; j <= end; ++j) {  // outside, the last pixel repeats
            const double weight = Bicubic((j - center) * 2 / reach);
            exact[std::clamp(j, 0, source - 1) - first[i]] += weight;
            sum += weight;
        }
        int rest = kWeightOne;
        for (int k = 0; k < most; ++k) {
            weights[k] = static_cast<int16_t>(std::lround(exact[k] / sum * kWeightOne));
            rest -= weights[k];
        }
        *std::max_element(weights, weights + most) += static_cast<int16_t>(rest);
    }
}

// value * weight / 32768, rounded. The compiler makes one instruction of this.
inline int Weigh(int16_t value, int16_t weight) { return static_cast<int16_t>(((value * weight >> 14) + 1) >> 1); }

// to = (add ? to : 0) + the sum of four rows of values, each by its weight.
template <bool add>
inline __attribute__((always_inline)) void WeighFour(int16_t* __restrict to, const int16_t* a, const int16_t* b,
                                                     const int16_t* c, const int16_t* d, const int16_t* weights,
                                                     int count) {
    const int16_t wa = weights[0], wb = weights[1], wc = weights[2], wd = weights[3];
    count = count / 16 * 16;  // always a multiple, which saves the compiler a loop for the rest
    for (int i = 0; i < count; ++i)
        to[i] = static_cast<int16_t>((add ? to[i] : 0) + Weigh(a[i], wa) + Weigh(b[i], wb) + Weigh(c[i], wc) +
                                     Weigh(d[i], wd));
}

inline void Widen(const uint8_t* __restrict bytes, int16_t* __restrict values, int count) {
    for (int i = 0; i < count; ++i) values[i] = static_cast<int16_t>(bytes[i] << 7);
}

inline void Round(const int16_t* __restrict values, uint8_t* __restrict bytes, int count) {
    for (int i = 0; i < count; ++i) {
        const int16_t rounded = static_cast<int16_t>(static_cast<int16_t>(values[i] + 16) >> 5);
        bytes[i] = static_cast<uint8_t>(std::clamp<int16_t>(rounded, 0, 255));
    }
}

using Eight = int16_t __attribute__((vector_size(16)));
using Sixteen = uint8_t __attribute__((vector_size(16)));

constexpr Eight kLow8 = {0, 8, 1, 9, 2, 10, 3, 11}, kHigh8 = {4, 12, 5, 13, 6, 14, 7, 15};
constexpr Sixteen kLow16 = {0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23};
constexpr Sixteen kHigh16 = {8, 24, 9, 25, 10, 26, 11, 27, 12, 28, 13, 29, 14, 30, 15, 31};

// Transposes a square block, by interleaving both halves of its rows several times.
template <class Row, int n>
inline __attribute__((always_inline)) void Transpose(Row (&rows)[n], Row low, Row high) {
#pragma GCC unroll 4
    for (int step = 1; step < n; step *= 2) {
        Row next[n];
#pragma GCC unroll 8
        for (int i = 0; i < n / 2; ++i) {
            next[2 * i] = ShuffleVector(rows[i], rows[i + n / 2], low);
            next[2 * i + 1] = ShuffleVector(rows[i], rows[i + n / 2], high);
        }
#pragma GCC unroll 16
        for (int i = 0; i < n; ++i) rows[i] = next[i];
    }
}

// Memory that is aligned to cache lines, so that vectors never cross two of them.
template <class T>
class Lines {
public:
    void Resize(size_t count) { lines_.resize((count * sizeof(T) + 63) / 64); }
    T* At(size_t i) { return reinterpret_cast<T*>(lines_.data()) + i; }

private:
    struct alignas(64) Line {
        uint8_t bytes[64];
    };
    std::vector<Line> lines_;
};

class Tile {
public:
    Tile(const LPlane& to, const LPlane& from, const Weights& across, const Weights& down, int channels);

    void Make(int x0, int y0) {
        const int x1 = std::min(x0 + ColumnsOf(channels_), to_.width);
        WeighRows(across_.first[x0], y0);
        TurnRows();
        if (channels_ == 1) WeighColumns<1>(x0, x1);
        if (channels_ == 3) WeighColumns<3>(x0, x1);
        if (channels_ == 4) WeighColumns<4>(x0, x1);
        WriteRows(x0, x1, y0);
    }

private:
    static constexpr int kHeld = 32;

    void WeighRows(int begin, int y0);
    void TurnRows();
    template <int channels>
    L_VECTORIZED void WeighColumns(int x0, int x1);
    void WriteRows(int x0, int x1, int y0);

    const LPlane &to_, &from_;
    const Weights &across_, &down_;
    const int channels_;
    int span_;                // values of a source row that a tile needs, at most; a multiple of 16
    Lines<int16_t> source_;   // kHeld source rows, widened
    Lines<int16_t> rows_;     // kRows rows of the span
    Lines<int16_t> columns_;  // the same, transposed
    Lines<int16_t> result_;   // columns of the result
    Lines<uint8_t> bytes_;
};

Tile::Tile(const LPlane& to, const LPlane& from, const Weights& across, const Weights& down, int channels)
    : to_(to), from_(from), across_(across), down_(down), channels_(channels) {
    const int columns = ColumnsOf(channels);
    int widest = 0;
    for (int x = 0; x < to.width; x += columns)
        widest = std::max(widest, across.first[std::min(x + columns, to.width) - 1] - across.first[x]);
    span_ = ((widest + across.taps) * channels + 15) / 16 * 16;
    source_.Resize(kHeld * span_);
    rows_.Resize(kRows * span_);
    columns_.Resize(kRows * span_);
    result_.Resize(kRows * columns * channels);
    bytes_.Resize(kRows * columns * channels);
}

L_VECTORIZED void Tile::WeighRows(int begin, int y0) {
    const int span = span_, there = std::min(span, (from_.width - begin) * channels_);
    int held[kHeld];  // which source rows are widened already
    std::fill_n(held, kHeld, -1);
    const auto row = [&](int y) {
        y = std::min(y, from_.height - 1);
        int16_t* const wide = source_.At(y % kHeld * span);
        if (std::exchange(held[y % kHeld], y) != y) Widen(from_.Row(y) + begin * channels_, wide, there);
        return wide;
    };
    for (int i = 0; i < kRows; ++i) {
        const int y = std::min(y0 + i, to_.height - 1), first = down_.first[y];
        const int16_t* const weights = &down_.values[static_cast<size_t>(y) * down_.taps];
        int16_t* const sum = rows_.At(i * span);
        WeighFour<false>(sum, row(first), row(first + 1), row(first + 2), row(first + 3), weights, span);
        for (int k = 4; k < down_.taps; k += 4)
            WeighFour<true>(sum, row(first + k), row(first + k + 1), row(first + k + 2), row(first + k + 3),
                            weights + k, span);
    }
}

L_VECTORIZED void Tile::TurnRows() {
    const int span = span_;
    const int16_t* const rows = rows_.At(0);
    int16_t* const columns = columns_.At(0);
    for (int i = 0; i < span; i += 8)
        for (int half = 0; half < kRows; half += 8) {
            Eight block[8];
            for (int j = 0; j < 8; ++j) std::memcpy(&block[j], rows + (half + j) * span + i, sizeof(Eight));
            Transpose(block, kLow8, kHigh8);
            for (int j = 0; j < 8; ++j) std::memcpy(columns + (i + j) * kRows + half, &block[j], sizeof(Eight));
        }
}

template <int channels>
L_VECTORIZED void Tile::WeighColumns(int x0, int x1) {
    constexpr int pixel = channels * kRows;
    const int begin = across_.first[x0], taps = across_.taps;
    for (int x = x0; x < x1; ++x) {
        const int16_t* const weights = &across_.values[static_cast<size_t>(x) * taps];
        const int16_t* const from = columns_.At((across_.first[x] - begin) * pixel);
        int16_t* const sum = result_.At((x - x0) * pixel);
        WeighFour<false>(sum, from, from + pixel, from + 2 * pixel, from + 3 * pixel, weights, pixel);
        for (int k = 4; k < taps; k += 4) {
            const int16_t* const more = from + k * pixel;
            WeighFour<true>(sum, more, more + pixel, more + 2 * pixel, more + 3 * pixel, weights + k, pixel);
        }
    }
}

L_VECTORIZED void Tile::WriteRows(int x0, int x1, int y0) {
    const int values = (x1 - x0) * channels_, rows = std::min(kRows, to_.height - y0);
    Round(result_.At(0), bytes_.At(0), values * kRows);
    for (int i = 0; i < values; i += 16) {
        Sixteen block[16];
        std::memcpy(block, bytes_.At(i * kRows), sizeof block);
        Transpose(block, kLow16, kHigh16);
        const int count = std::min(16, values - i);
        for (int j = 0; j < rows; ++j) {
            uint8_t* const row = to_.Row(y0 + j) + x0 * channels_ + i;
            if (count == 16)  // a size that the compiler knows
                std::memcpy(row, &block[j], 16);
            else
                std::memcpy(row, &block[j], static_cast<size_t>(count));
        }
    }
}

LResult Resample(LTaskContext& task, const LPlane& to, const LPlane& from, int channels) {
    const Weights across(from.width, to.width), down(from.height, to.height);
    LQuietTaskContext quiet(task);
    return ForRows(
        quiet, (to.height + kRows - 1) / kRows,
        [&](LRowBand& tiles) {
            Tile tile(to, from, across, down, channels);
            for (int y; tiles.Next(y);)
                for (int x = 0; x < to.width; x += ColumnsOf(channels)) tile.Make(x, y * kRows);
        },
        1);
}

// Images shrink in several steps if a pixel would need more than 80 weights, since their rounding would be visible.
int NextSize(int from, int to) { return from / to >= 20 ? from / 8 : to; }

}  // namespace

LResult ResamplePlane(LTaskContext& task, const LPlane& to, const LPlane& from, int channels) {
    const int width = NextSize(from.width, to.width), height = NextSize(from.height, to.height);
    if (width == to.width && height == to.height) return Resample(task, to, from, channels);
    const LPixelType type = channels == 1 ? PixelIndex8 : channels == 3 ? PixelBGR24 : PixelBGRA32;
    const LImageBuffer between(type, width, height);
    if (!between.HasPixels()) return LResult::NoMemory;
    const LResult result = Resample(task, LPlane(between), from, channels);
    return result == LResult::Done ? ResamplePlane(task, to, LPlane(between), channels) : result;
}
