#include "imaging/kernels/box_blur.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "corelib/base/vectorized.h"
#include "imaging/kernels/halves.h"
#include "imaging/kernels/lines.h"
#include "imaging/kernels/rows.h"
#include "imaging/ops/premultiplied.h"

namespace {

constexpr int kMostRadius = 16000;  // larger than images

// The width of a box: an odd number of pixels, and a fraction of the next one on both sides.
struct Width {
    int whole, eighths = 0;

    int Weight() const { return 8 * whole + 2 * eighths; }  // in eighths
    double Variance() const {
        const double radius = whole / 2;
        const double inner = 8 * radius * (radius + 1) * (2 * radius + 1) / 3;
        return (inner + 2 * eighths * (radius + 1) * (radius + 1)) / Weight();
    }
};
using Widths = std::array<Width, 3>;

double VarianceOf(const Widths& widths) { return widths[0].Variance() + widths[1].Variance() + widths[2].Variance(); }

// Returns the widths whose total variance is nearest to `variance`.
Widths WidthsFor(double variance) {
    const int whole = static_cast<int>((std::sqrt(4 * variance + 1) - 1) / 2) * 2 + 1;
    Widths best = {};
    double least = HUGE_VAL;
    for (int eighths = 0; eighths <= 24; ++eighths) {  // in all three boxes together
        const Widths widths = {{{whole, eighths / 3}, {whole, (eighths + 1) / 3}, {whole, (eighths + 2) / 3}}};
        const double miss = std::abs(VarianceOf(widths) - variance);
        if (miss < least) best = widths;
        least = std::min(least, miss);
    }
    return best;
}

// A value for each of the lines that are filtered side by side.
struct Step {
    int32_t values[kLineBytes];
};

// Moves a box by a step: adds the entering values to its sums and subtracts the leaving ones. `to`: the sums in
// eighths, without `outer` eighths of the values at both ends.
template <class Value>
inline void Move(const Value* __restrict entering, int32_t* __restrict leaving, const int32_t* __restrict last,
                 int32_t outer, int32_t* __restrict sums, int32_t* __restrict to) {
    for (int i = 0; i < kLineBytes; ++i) {
        const int32_t value = entering[i], sum = sums[i] + value - leaving[i];
        leaving[i] = value;
        sums[i] = sum;
        to[i] = 8 * sum - outer * (value + last[i]);
    }
}

template <class Value>
inline void Average(const int32_t* __restrict sums, float part, Value* __restrict to) {
    for (int i = 0; i < kLineBytes; ++i)
        to[i] = static_cast<Value>(static_cast<int32_t>(static_cast<float>(sums[i]) * part + 0.5f));
}

// A box that moves along the lines.
struct Box {
    Step sums = {};            // sums of all values inside the box
    std::vector<Step> inside;  // these values; the first and the last one only count in part
    size_t first = 0;          // index of the value that leaves next
    int32_t outer = 0;         // eighths of the first and the last value that don't count

    // Fills the box with the first values of the lines. Later values will be `weight` times as large as those of the
    // lines.
    void Start(const uint8_t* values, int weight, Width width) {
        outer = 8 - width.eighths;
        inside.resize(static_cast<size_t>(width.whole) + 2);
        first = 0;
        for (int i = 0; i < kLineBytes; ++i) {
            inside[0].values[i] = values[i] * weight;
            sums.values[i] = inside[0].values[i] * static_cast<int>(inside.size());
        }
        std::fill(inside.begin() + 1, inside.end(), inside[0]);
    }
    template <class Value>
    inline __attribute__((always_inline)) void Take(const Value* entering, Step& to) {
        Step& leaving = inside[first];
        if (++first == inside.size()) first = 0;
        Move(entering, leaving.values, inside[first].values, outer, sums.values, to.values);
    }
};

// kLineBytes lines side by side. `step` is the distance between two values of a line.
template <class Value>
struct Lines {
    Value* start;
    ptrdiff_t step;

    Value* At(int i) const { return start + i * step; }
};

// Applies three boxes at once; each processes the sums of the previous one. Outside of the image, the pixels at the
// edge are repeated. `one` is the result for a source value of 1.
template <class Value>
L_VECTORIZED void Blur(Lines<const uint8_t> from, Lines<Value> to, int one, int length, const Widths& widths,
                       std::array<Box, 3>& boxes) {
    int reach = 0, weight = 1;
    for (size_t i = 0; i < boxes.size(); ++i) {
        boxes[i].Start(from.start, weight, widths[i]);
        weight *= widths[i].Weight();
        reach += widths[i].whole / 2 + 1;
    }
    const float part = static_cast<float>(one) / static_cast<float>(weight);
    Step a, b, c;
    for (int i = 0; i < length + reach; ++i) {
        boxes[0].Take(from.At(std::min(i, length - 1)), a);
        boxes[1].Take(a.values, b);
        boxes[2].Take(b.values, c);
        if (i >= reach) Average(c.values, part, to.At(i - reach));
    }
}

class BoxLines {
public:
    explicit BoxLines(const Widths& widths) : widths_(widths) {}
    void operator()(uint8_t* lines, int length) {
        Blur<uint8_t>({lines, kLineBytes}, {lines, kLineBytes}, 1, length, widths_, boxes_);
    }

private:
    Widths widths_;
    std::array<Box, 3> boxes_;
};

constexpr double kWide = 37.5;   // variance from which an image of half the size is exact enough
constexpr double kWidest = 150;  // variance up to which the sums of three boxes fit 32 bits

// Blurs an image that HalveImage made: its rows in place, then its columns.
LResult BlurHalf(LTaskContext& task, LFineImage& to, LImageBuffer& half, const Widths& widths) {
    const LResult result = FilterRows(task, half, BoxLines(widths));
    if (result != LResult::Done) return result;
    const auto blurColumns = [&](LRowBand& strips) {
        std::array<Box, 3> boxes;
        for (int i; strips.Next(i);) {
            Blur<uint16_t>({half.Row(0) + i * kLineBytes, static_cast<ptrdiff_t>(half.GetStride())},
                           {to.Row(0) + i * kLineBytes, to.stride}, LFineImage::kOne, half.GetHeight(), widths, boxes);
        }
    };
    return ForRows(task, static_cast<int>(to.stride / kLineBytes), blurColumns, 1);
}

// For premultiplied or opaque pixels. `to`: a LImageBuffer or a LFineImage of the same size.
template <class Image>
LResult BlurWide(LTaskContext& task, Image& to, const LImageBuffer& from, double variance) {
    LImageBuffer half;
    LResult result = HalveImage(task, half, from);
    if (result != LResult::Done) return result;
    LFineImage blurred(half.GetSize(), BitsPerPixel(half.GetType()) / 8);
    if (!blurred.HasPixels()) return LResult::NoMemory;
    const double rest = (variance - 2 * kHalvingVariance) / 4;
    result = rest >= kWidest ? BlurWide(task, blurred, half, rest) : BlurHalf(task, blurred, half, WidthsFor(rest));
    return result == LResult::Done ? DoubleImage(task, to, blurred) : result;
}

}  // namespace

std::array<int, 3> BoxSizesForGauss(double sigma) {
    const double spread = 12 * std::pow(std::min(std::abs(sigma), double{kMostRadius}), 2);
    const int widest = static_cast<int>(std::sqrt(spread / 3 + 1)), small = widest - (widest % 2 == 0);
    const double smallOnes = std::round((spread - 3.0 * small * small - 12.0 * small - 9) / (-4.0 * small - 4));
    std::array<int, 3> sizes;
    for (int i = 0; i < 3; ++i) sizes[i] = i < smallOnes ? small : small + 2;
    return sizes;
}

LResult BoxBlur(LTaskContext& task, LImageBuffer& image, double sigma) {
    const LPixelType type = image.GetType();
    if (!image.HasPixels() || (type != PixelBGRA32 && type != PixelBGR24 && type != PixelIndex8))
        return LResult::Failed;
    const std::array<int, 3> sizes = BoxSizesForGauss(sigma);
    const Widths widths = {{{sizes[0]}, {sizes[1]}, {sizes[2]}}};
    const double variance = VarianceOf(widths);
    if (variance < kWide) return FilterLines(task, image, image, BoxLines(widths));
    LImageBuffer copy;
    const LImageBuffer* const colors = WithPremultipliedColors(image, copy);
    if (!colors) return LResult::NoMemory;
    const LResult result = BlurWide(task, image, *colors, variance);
    if (result == LResult::Done) AdoptAlpha(image, LAlpha::Premultiplied);
    return result;
}
