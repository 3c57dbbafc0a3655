#include "imaging/kernels/box_blur.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "corelib/base/vectorized.h"
#include "imaging/kernels/lines.h"
#include "imaging/ops/premultiplied.h"
#include "imaging/ops/resample.h"

namespace {

constexpr int kMostRadius = 16000;  // larger than pictures; the sums of a box fit 32 bits

// A value for each of the lines that are filtered side by side: with 16 bits, so that three blurs leave no steps.
struct Step {
    uint16_t values[kLineBytes];
};

L_VECTORIZED void Widen(const uint8_t* bytes, Step* to, int length) {
    auto* const values = reinterpret_cast<uint16_t*>(to);
    for (int i = 0; i < length * kLineBytes; ++i) values[i] = static_cast<uint16_t>(bytes[i] * 257);
}

L_VECTORIZED void Narrow(const Step* from, uint8_t* bytes, int length) {
    const auto* const values = reinterpret_cast<const uint16_t*>(from);
    for (int i = 0; i < length * kLineBytes; ++i) bytes[i] = static_cast<uint8_t>((values[i] + 128u) * 255 >> 16);
}

inline void AverageAndMove(int32_t* __restrict sums, float part, const uint16_t* __restrict entering,
                           const uint16_t* __restrict leaving, uint16_t* __restrict to) {
    for (int i = 0; i < kLineBytes; ++i) {
        to[i] = static_cast<uint16_t>(static_cast<int32_t>(static_cast<float>(sums[i]) * part + 0.5f));
        sums[i] += entering[i] - leaving[i];
    }
}

// Averages over a box; what would lie outside is like the edge.
L_VECTORIZED void Average(const Step* from, Step* to, int length, int radius) {
    const int reach = std::min(radius, length - 1);
    const float part = 1 / (2 * static_cast<float>(radius) + 1);
    int32_t sums[kLineBytes] = {};
    for (int i = -reach; i <= reach; ++i)
        for (int j = 0; j < kLineBytes; ++j) sums[j] += from[std::max(0, i)].values[j];
    for (int i = 0; i < length; ++i)
        AverageAndMove(sums, part, from[std::min(length - 1, i + reach + 1)].values,
                       from[std::max(0, i - reach)].values, to[i].values);
}

class BoxLines {
public:
    explicit BoxLines(const std::array<int, 3>& widths) : widths_(widths) {}

    void operator()(uint8_t* lines, int length) {
        steps_.resize(static_cast<size_t>(length));
        blurred_.resize(steps_.size());
        Widen(lines, steps_.data(), length);
        for (const int width : widths_) {
            Average(steps_.data(), blurred_.data(), length, std::min(width / 2, kMostRadius));
            steps_.swap(blurred_);
        }
        Narrow(steps_.data(), lines, length);
    }

private:
    std::array<int, 3> widths_;
    std::vector<Step> steps_, blurred_;
};

constexpr int kLeastReduced = 7;         // width of a box in a reduced picture
constexpr double kLeastReduction = 1.5;  // a smaller one gains nothing

double SigmaOf(const std::array<int, 3>& widths) {
    double spread = 0;
    for (const int width : widths) spread += (width * width - 1) / 12.0;
    return std::sqrt(spread);
}

// Wide blurs leave nothing that a smaller picture can't hold.
LResult BlurReduced(LTaskContext& task, LImageBuffer& image, const std::array<int, 3>& widths, double reduction) {
    const auto reduced = [&](int side) { return std::max(1, static_cast<int>(std::lround(side / reduction))); };
    LImageBuffer copy,
        small(image.GetType(), reduced(image.GetWidth()), reduced(image.GetHeight()), LAlpha::Premultiplied);
    const LImageBuffer* const colors = WithPremultipliedColors(image, copy);
    const int channels = BitsPerPixel(image.GetType()) / 8;
    if (!colors || !small.HasPixels()) return LResult::NoMemory;
    LResult result = ResamplePlane(task, LPlane(small), LPlane(*colors), channels);
    if (result == LResult::Done) result = FilterLines(task, small, small, BoxLines(widths));
    if (result == LResult::Done) result = ResamplePlane(task, LPlane(image), LPlane(small), channels);
    if (result == LResult::Done) AdoptOvershotAlpha(image);
    return result;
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
    const std::array<int, 3> widths = BoxSizesForGauss(sigma);
    // Three boxes alike, whose sigma is known exactly, and up to four pixels in each direction that become one.
    const int reduced = std::max(kLeastReduced, static_cast<int>(SigmaOf(widths) / 2) | 1);
    const double reduction = SigmaOf(widths) / SigmaOf({reduced, reduced, reduced});
    if (reduction >= kLeastReduction) return BlurReduced(task, image, {reduced, reduced, reduced}, reduction);
    return FilterLines(task, image, image, BoxLines(widths));
}
