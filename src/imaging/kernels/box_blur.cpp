#include "imaging/kernels/box_blur.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

#include "corelib/base/vectorized.h"
#include "imaging/kernels/halves.h"
#include "imaging/kernels/lines.h"
#include "imaging/kernels/rows.h"
#include "imaging/ops/premultiplied.h"

namespace {

constexpr int kMostRadius = 16000;  // larger than images

struct Boxes {
    std::array<int, 3> widths;  // odd numbers of pixels
    int spread = 0;             // eighths of each value that go to either neighbour, for a variance between two widths

    int Weight() const { return widths[0] * widths[1] * widths[2]; }
    int Reach() const { return (widths[0] + widths[1] + widths[2] - 3) / 2; }
    double Variance() const {
        double squares = 0;
        for (const double width : widths) squares += width * width;
        return (squares - 3) / 12 + spread / 4.0;
    }
};

Boxes BoxesFor(double variance) {
    const int width = static_cast<int>((std::sqrt(4 * variance + 1) - 1) / 2) * 2 + 1;
    Boxes boxes = {{width, width, width}}, wider = boxes;
    for (int& last : wider.widths) {
        last += 2;
        if (wider.Variance() <= variance) boxes = wider;
    }
    boxes.spread = static_cast<int>(std::lround(4 * (variance - boxes.Variance())));
    return boxes;
}

typedef uint16_t Words __attribute__((vector_size(32), aligned(32)));
typedef int32_t Sums __attribute__((vector_size(32), aligned(32)));
typedef float Means __attribute__((vector_size(32), aligned(32)));

// kLineBytes lines side by side. `step` is the distance between two values of a line.
template <class Value>
struct Lines {
    Value* start;
    ptrdiff_t step;

    Value* At(int i) const { return start + i * step; }
};

// A number for each of the lines.
struct Changes {
    Words even, odd;  // for the lines 0, 2, 4 ... and 1, 3, 5 ...
};

// When a box moves on by a pixel, its sum changes by the value that enters minus the value that leaves. If a second box
// moves over these sums, the change itself changes in this way, and with a third box, the change of the change. So
// eight values of a line tell how that one changes, and three additions lead from there to the sums, whatever the
// widths are.

// Finds the changes for the first two boxes, from four values each.
L_VECTORIZED void FindChanges(const uint8_t* values, Changes* to, int length, int width, int secondWidth) {
    const auto load = [&](Words & words, int before) __attribute__((always_inline)) {
        std::memcpy(&words, values - before * kLineBytes, sizeof words);
    };
    for (int i = 0; i < length; ++i, values += kLineBytes) {
        Words a, b, c, d;
        load(a, 0);
        load(b, width);
        load(c, secondWidth);
        load(d, width + secondWidth);
        to[i].even = (a & 255) - (b & 255) - (c & 255) + (d & 255);
        to[i].odd = (a >> 8) - (b >> 8) - (c >> 8) + (d >> 8);
    }
}

// Stores a value for each line. values[k] has those of the lines k, k + 4, k + 8 ...
[[gnu::always_inline]] inline void Store(uint8_t* to, const Sums* values) {
    const Sums all = values[0] | values[1] << 8 | values[2] << 16 | values[3] << 24;
    std::memcpy(to, &all, sizeof all);
}
[[gnu::always_inline]] inline void Store(uint16_t* to, const Sums* values) {
    const Sums left = values[0] | values[1] << 16, right = values[2] | values[3] << 16;
    const Sums all[] = {ShuffleVector(left, right, (Sums{0, 8, 1, 9, 2, 10, 3, 11})),
                        ShuffleVector(left, right, (Sums{4, 12, 5, 13, 6, 14, 7, 15}))};
    std::memcpy(to, all, sizeof all);
}

// Finds the changes for all three boxes, and adds them up. `before`: the values before the lines. `one`: the result for
// a value of 1.
template <bool isSpread, class Value>
L_VECTORIZED void AddUp(const Changes* changes, Lines<Value> to, int one, int length, const uint8_t* before,
                        const Boxes& boxes) {
    const int weight = boxes.Weight(), width = boxes.widths[2], spread = boxes.spread;
    const float part = static_cast<float>(one) / static_cast<float>(isSpread ? 8 * weight : weight);
    Sums bends[4] = {}, slopes[4] = {}, sums[4];
    for (int i = 0; i < kLineBytes; ++i) sums[i % 4][i / 4] = before[i] * weight + weight / one / 2;  // for rounding
    const auto bend = [&]() __attribute__((always_inline)) {
        const Sums even = reinterpret_cast<Sums>(changes->even - changes[-width].even),
                   odd = reinterpret_cast<Sums>(changes->odd - changes[-width].odd);
        ++changes;
        bends[0] += even << 16 >> 16;
        bends[1] += odd << 16 >> 16;
        bends[2] += even >> 16;
        bends[3] += odd >> 16;
    };
    const auto move = [&]() __attribute__((always_inline)) {
        for (int k = 0; k < 4; ++k) {
            slopes[k] += bends[k];
            sums[k] += slopes[k];
        }
    };
    for (int i = 0; i <= boxes.Reach(); ++i) {
        bend();
        move();
    }
    for (int i = 0; i < length; ++i) {
        bend();
        Sums means[4];
        for (int k = 0; k < 4; ++k) {
            const Sums sum = isSpread ? 8 * sums[k] + spread * bends[k] : sums[k];
            means[k] = __builtin_convertvector(__builtin_convertvector(sum, Means) * part, Sums);
        }
        Store(to.At(i), means);
        move();
    }
}

// Three boxes that move along the lines at once. Outside of the image, the pixels at the edge are repeated.
class BoxLines {
public:
    explicit BoxLines(const Boxes& boxes) : boxes_(boxes) {}

    void operator()(uint8_t* lines, int length) {
        const bool isEven = std::memcmp(lines, lines + kLineBytes, static_cast<size_t>(length - 1) * kLineBytes) == 0;
        if (!isEven) Blur<uint8_t>({lines, kLineBytes}, {lines, kLineBytes}, 1, length);
    }

    // `one` is the result for a source value of 1.
    template <class Value>
    void Blur(Lines<const uint8_t> from, Lines<Value> to, int one, int length) {
        const auto [a, b, c] = boxes_.widths;
        const int before = a + b + c, count = before + length + boxes_.Reach() + 1;
        values_.resize(static_cast<size_t>(count) * kLineBytes);
        changes_.resize(static_cast<size_t>(count - a - b));
        uint8_t* value = values_.data();
        const auto append = [&](const uint8_t* first, ptrdiff_t step, int steps) {
            for (int i = 0; i < steps; ++i, value += kLineBytes, first += step) std::memcpy(value, first, kLineBytes);
        };
        append(from.start, 0, before);
        append(from.start, from.step, length);
        append(from.At(length - 1), 0, count - before - length);
        FindChanges(values_.data() + (a + b) * kLineBytes, changes_.data(), count - a - b, a, b);
        const auto addUp = boxes_.spread == 0 ? AddUp<false, Value> : AddUp<true, Value>;
        addUp(changes_.data() + c, to, one, length, values_.data(), boxes_);
    }

private:
    Boxes boxes_;
    std::vector<uint8_t> values_;  // of the lines, with those at the edges repeated
    std::vector<Changes> changes_;
};

constexpr double kWide = 290;     // variance from which an image of half the size is exact enough
constexpr double kWidest = 2000;  // variance from which it is halved again; the sums of boxes have to fit 32 bits

// Blurs an image that HalveImage made: its rows in place, then its columns.
LResult BlurHalf(LTaskContext& task, LFineImage& to, LImageBuffer& half, const Boxes& boxes) {
    const LResult result = FilterRows(task, half, BoxLines(boxes));
    if (result != LResult::Done) return result;
    const auto blurColumns = [&](LRowBand& strips) {
        BoxLines lines(boxes);
        for (int i; strips.Next(i);) {
            lines.Blur<uint16_t>({half.Row(0) + i * kLineBytes, static_cast<ptrdiff_t>(half.GetStride())},
                                 {to.Row(0) + i * kLineBytes, to.stride}, LFineImage::kOne, half.GetHeight());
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
    result = rest >= kWidest ? BlurWide(task, blurred, half, rest) : BlurHalf(task, blurred, half, BoxesFor(rest));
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
    const Boxes boxes = {BoxSizesForGauss(sigma)};
    const double variance = boxes.Variance();
    if (variance < kWide) return FilterLines(task, image, image, BoxLines(boxes));
    LImageBuffer copy;
    const LImageBuffer* const colors = WithPremultipliedColors(image, copy);
    if (!colors) return LResult::NoMemory;
    const LResult result = BlurWide(task, image, *colors, variance);
    if (result == LResult::Done) AdoptAlpha(image, LAlpha::Premultiplied);
    return result;
}
