/*
 * Approximates a Gaussian curve by a stack of boxes and filters lines of bytes with it. The
 * LGaussianKernel constructor chooses the radii with RadiiOf, gets the heights from HeightsOf and
 * stores normalized weights. GaussianLines turns these into factors for single values, and
 * computes each box from running sums, so a box costs one subtraction whatever its radius.
 * FilterLines and FilterAlphaLines call it for rows and columns. A kernel without boxes must be
 * handled before a GaussianLines runs, as both entry paths do.
 */
#include "imaging/kernels/gaussian.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <numeric>

#include "corelib/base/vectorized.h"
#include "imaging/kernels/lines.h"
#include "imaging/ops/premultiplied.h"

namespace {

constexpr int kMostBoxes = 50;
constexpr double kMostRadius = 32000;  // larger than images
constexpr double kLeastRadius = 0.01;  // smaller ones change nothing

// Radii that grow by the same factor up to the largest, without duplicates.
std::vector<int> RadiiOf(double radius, int count) {
    // Rounding up can make small radii equal, so the search starts again with one box fewer until
    // all differ. For radius 10 and 4 boxes the step is about 1.78, which gives 2, 4, 6, 10. A
    // radius of 1 or less always ends with the single box 1.
    for (;; --count) {
        std::vector<int> radii(static_cast<size_t>(count));
        const double step = std::pow(radius, 1.0 / count);
        double next = radius;
        for (size_t i = radii.size(); i-- > 0; next /= step) radii[i] = static_cast<int>(std::ceil(next));
        if (count == 1 || std::ranges::adjacent_find(radii) == radii.end()) return radii;
    }
}

// The heights of boxes that together approximate the curve.
std::vector<double> HeightsOf(const std::vector<int>& radii, double sigma) {
    // The product is computed in int, which is enough because kMostRadius limits x to 32000.
    const auto curve = [&](int x) { return std::exp(-x * x / (2 * sigma * sigma)); };
    std::vector<double> heights;
    // Only one side of the symmetric curve is summed, so the centre counts half, in its value and
    // in the width. Each height is first the mean of the curve between the previous radius and
    // this one.
    double sum = curve(0) / 2, width = 0.5;
    int x = 1;
    for (const int radius : radii) {
        for (; x <= radius; ++x, ++width) sum += curve(x);
        heights.push_back(sum / width);
        sum = width = 0;
    }
    // Boxes lie on top of each other, so each one adds only what rises above the next wider one.
    // Going upwards matters: heights[i + 1] must still be the full mean when it is subtracted.
    for (size_t i = 0; i + 1 < heights.size(); ++i) heights[i] -= heights[i + 1];
    return heights;
}

// A value for each of the lines that are filtered side by side. Wide registers need the alignment.
using Floats = float __attribute__((vector_size(32), aligned(32)));
struct Step {
    // 8 vectors of 8 floats: one float for each of the 64 lines.
    Floats parts[kLineBytes / 8];
};

enum class Use { Blur, Sharpen, Soften };  // Soften: like Blur, but zeros stay

// Combines the old values with the filtered ones. `amount`: the share of the change, in 1/256.
template <Use use>
inline __attribute__((always_inline)) void Apply(const float* filtered, int amount, uint8_t* values) {
    for (int i = 0; i < kLineBytes; ++i) {
        const int old = values[i], mean = static_cast<int>(filtered[i]);
        const int wanted = use == Use::Sharpen ? std::clamp(2 * old - mean, 0, 255) : mean;
        // With amount 128, old 100 and mean 60, blurring gives 100 + (-40 * 128 >> 8) = 80.
        // Sharpening aims at 140 instead and gives 120. An amount of 256 yields exactly `wanted`.
        values[i] = static_cast<uint8_t>(use == Use::Soften && old == 0 ? 0 : old + ((wanted - old) * amount >> 8));
    }
}

template <Use use>
class GaussianLines {
public:
    explicit GaussianLines(const LGaussianKernel& kernel) {
        const double part = std::abs(kernel.GetRadius()) * 256 / 6;
        // Radius 3 gives 128, half of the effect. From 6 on, and for Soften at any radius, the
        // full 256 stays.
        if (use != Use::Soften && part < 256) amount_ = static_cast<int>(part + 0.5);
        for (const auto& [radius, weight] : kernel.GetBoxes())
            boxes_.push_back({radius, weight, weight / static_cast<float>(2 * radius + 1)});
        if (boxes_.empty()) return;
        // Widths reach that of the largest box, so end - begin is always a valid index. Entry 0
        // only avoids a division by zero.
        for (int width = 0; width <= 2 * boxes_.back().radius + 1; ++width)
            shares_.push_back(1 / static_cast<float>(std::max(1, width)));
    }

    L_VECTORIZED void operator()(uint8_t* lines, ptrdiff_t step, int length) {
        // sums_[i]: the sum of all values before i. The sum of a box is the difference of two of these.
        sums_.resize(static_cast<size_t>(length) + 1);
        // sums_[0] is zero from the first resize and is never written, so the buffer can be reused
        // for the next strip. The floats hold whole numbers exactly up to 2^24, enough for 65793
        // values of 255.
        for (int i = 0; i < length; ++i) {
            const auto* const last = reinterpret_cast<const float*>(&sums_[i]);
            auto* const next = reinterpret_cast<float*>(&sums_[i + 1]);
            for (int j = 0; j < kLineBytes; ++j) next[j] = last[j] + lines[i * step + j];
        }
        const int widest = boxes_.back().radius;
        for (int i = 0; i < length; ++i) {
            Step sum;
            for (Floats& part : sum.parts) part = Floats{};
            // Here even the widest box fits into the line, so all boxes can use their precomputed
            // factor.
            if (i >= widest && i + widest < length) {
                for (const Box& box : boxes_)
                    AddBox(sum, sums_[i - box.radius], sums_[i + box.radius + 1], box.valueWeight);
            } else {
                for (const Box& box : boxes_) {  // the edge of the image cuts off some boxes
                    const int begin = std::max(0, i - box.radius), end = std::min(length, i + box.radius + 1);
                    // The average covers just the values inside the image, so edges don't darken.
                    // For radius 2 at i = 0 these are values 0 to 2, with the share 1/3.
                    AddBox(sum, sums_[begin], sums_[end], box.weight * shares_[end - begin]);
                }
            }
            // Writing in place is possible because the boxes read only sums_, which is complete by
            // now.
            Apply<use>(reinterpret_cast<const float*>(&sum), amount_, lines + i * step);
        }
    }

private:
    struct Box {
        int radius;
        float weight, valueWeight;  // of the average, and of each value in it
    };

    static inline __attribute__((always_inline)) void AddBox(Step& sum, const Step& begin, const Step& end,
                                                             float weight) {
        for (size_t i = 0; i < std::size(sum.parts); ++i) sum.parts[i] += (end.parts[i] - begin.parts[i]) * weight;
    }

    std::vector<Box> boxes_;
    std::vector<float> shares_;  // 1 / n, by the number of values in a box
    std::vector<Step> sums_;
    int amount_ = 256;
};

LResult FilterGaussian(LTaskContext& task, LPixelType type, LImageBuffer& target, const LImageBuffer& source,
                       const LGaussianKernel& kernel) {
    if (!source.HasPixels() || source.GetType() != type) return LResult::Failed;
    // A format that the caller has set in an empty target takes precedence; the checks below then
    // reject it if type or size differ.
    if (!target.HasPixels()) target.Create(target.GetFormat().IsValid() ? target.GetFormat() : source.GetFormat());
    if (!target.HasPixels() || target.GetType() != type || target.GetSize() != source.GetSize()) return LResult::Failed;
    if (kernel.GetBoxes().empty()) return target.CopyPixels(source) ? LResult::Done : LResult::Failed;

    const LResult result = FilterLines(task, target, source,
                                       kernel.GetRadius() < 0 ? LLineFilter(GaussianLines<Use::Blur>(kernel))
                                                              : LLineFilter(GaussianLines<Use::Sharpen>(kernel)));
    // Runs only after both passes are complete, since FilterLines leaves premultiplied colours in
    // the target.
    if (result == LResult::Done) AdoptOvershotAlpha(target);
    return result;
}

}  // namespace

LGaussianKernel::LGaussianKernel(double radius, bool exact) : radius_(radius) {
    const double size = std::min(std::abs(radius), kMostRadius);
    // Written as a negation so that NaN also ends here, without boxes.
    if (!(size > kLeastRadius)) return;
    // The quick variant uses 4 boxes up to radius 32, and 16 for radius 1000. RadiiOf may return
    // fewer.
    const int count = exact ? kMostBoxes : std::max(4, static_cast<int>(std::ceil(std::pow(size, 0.4))));
    const std::vector<int> radii = RadiiOf(size, count);
    const std::vector<double> heights = HeightsOf(radii, size / 3);
    const double sum = std::accumulate(heights.begin(), heights.end(), 0.0);
    double weight = 0;
    for (size_t i = 0; i < radii.size(); ++i) {
        weight += heights[i] / sum;
        if (weight < 1.0 / 512) continue;  // wouldn't be visible, so it is merged with the next one
        // The factor keeps the total just below 1, so rounding errors can't lift a result above
        // 255: white becomes 254.996, which is cut to 254.
        boxes_.push_back({radii[i], static_cast<float>(weight * 65535 / 65536)});
        weight = 0;
    }
}

LResult FilterGaussian32(LTaskContext& task, LImageBuffer& target, const LImageBuffer& source,
                         const LGaussianKernel& kernel) {
    return FilterGaussian(task, PixelBGRA32, target, source, kernel);
}

LResult FilterGaussian24(LTaskContext& task, LImageBuffer& target, const LImageBuffer& source,
                         const LGaussianKernel& kernel) {
    return FilterGaussian(task, PixelBGR24, target, source, kernel);
}

LResult BlurAlphaChannel(LTaskContext& task, LImageBuffer& target, const LImageBuffer& source,
                         const LGaussianKernel& kernel) {
    assert(!source.IsPremultiplied() && !target.IsPremultiplied());
    if (source.GetType() != PixelBGRA32 || !target.CopyPixels(source)) return LResult::Failed;
    if (kernel.GetBoxes().empty()) return LResult::Done;
    // Works on the copy in the target, so only its alpha changes.
    return FilterAlphaLines(task, target, GaussianLines<Use::Soften>(kernel));
}
