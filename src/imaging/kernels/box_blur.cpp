#include "imaging/kernels/box_blur.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <vector>

#include "corelib/base/vectorized.h"
#include "imaging/kernels/lines.h"
#include "imaging/ops/premultiplied.h"

namespace {

constexpr int kMostRadius = 16000;  // larger than images

// Floats of this size have no fraction, so adding it to a number rounds it. All values keep it, which doesn't change
// their differences.
constexpr float kRounding = 3 << 22;

// A value for each of some lines.
template <int lines>
struct alignas(lines) Values {
    typedef float Floats __attribute__((vector_size(lines)));
    typedef uint32_t Words __attribute__((vector_size(lines)));

    Floats parts[4];  // for the lines 0, 4, 8 ..., for the lines 1, 5, 9 ..., and so on

    [[gnu::always_inline]] void Load(const uint8_t* bytes) {
        Words all;
        std::memcpy(&all, bytes, sizeof all);
        for (int k = 0; k < 4; ++k)
            parts[k] = reinterpret_cast<Floats>((all >> 8 * k & 255) | std::bit_cast<uint32_t>(kRounding));
    }
    [[gnu::always_inline]] void Store(uint8_t* bytes) const {
        Words all = {};
        for (int k = 0; k < 4; ++k) all |= (reinterpret_cast<Words>(parts[k]) & 255) << 8 * k;
        std::memcpy(bytes, &all, sizeof all);
    }
};

// Where the lines change. All pixels before are like the first one there, and all pixels after like the last one.
struct Part {
    int before, length, after;
};

// A box that moves along the lines and averages the values in it. Outside of the image, those at the edge are repeated.
template <class Values>
class Box {
public:
    // A level of a byte is `from` in the values, and `to` in the means. `ring` has room for `width` values.
    [[gnu::always_inline]] Box(int width, const Part& part, int from, int to, Values* ring)
        : width_(width),
          factor_(static_cast<float>(to) / static_cast<float>(from * width)),
          middle_(kRounding + static_cast<float>(128 * from)),
          newMiddle_(kRounding + static_cast<float>(128 * to)),
          ring_(ring) {
        const int radius = width / 2, before = std::min(radius, part.before), after = std::min(radius, part.after);
        outside_ = radius - before;
        count_ = part.length + radius + after;
        means_ = {part.before - before, count_ - outside_, part.after - after};
        if (to == 1) middle_ += 1;  // rounds up from 129.5 / 257 on, so that projects look as in earlier versions
    }

    const Part& Means() const { return means_; }  // where the means change

    // Moves on by a value. False while the middle of the box is outside of the image.
    [[gnu::always_inline]] bool Take(const Values& value) {
        if (taken_ == count_) return true;  // the mean stays the same from here on
        if (taken_ == 0) {
            ring_[0] = value;
            for (int k = 0; k < 4; ++k) sum_.parts[k] = (value.parts[k] - middle_) * static_cast<float>(width_);
        }
        const Values& leaving = ring_[taken_ < width_ ? 0 : next_];
        for (int k = 0; k < 4; ++k) sum_.parts[k] += value.parts[k] - leaving.parts[k];
        ring_[next_] = value;
        if (++next_ == width_) next_ = 0;
        return ++taken_ > outside_;
    }

    [[gnu::always_inline]] Values Mean() const {
        Values mean;
        for (int k = 0; k < 4; ++k) mean.parts[k] = sum_.parts[k] * factor_ + newMiddle_;
        return mean;
    }

private:
    const int width_;
    const float factor_;
    float middle_, newMiddle_;
    Values* const ring_;  // the values in the box
    Values sum_ = {};     // of their differences to the middle, since those fit a float
    Part means_;
    int outside_, count_;  // steps before the first mean, and until the last one
    int taken_ = 0, next_ = 0;
};

// Blurs neighbouring lines in place, with three boxes at once.
template <int lineCount>
[[gnu::always_inline]] inline void Blur(uint8_t* lines, ptrdiff_t step, const Part& part,
                                        const std::array<int, 3>& widths, void* memory) {
    constexpr int kAhead = 24;
    const auto [a, b, c] = widths;
    // Between the boxes, a level has 257 steps, or as many as let the sums fit the 24 bits of a float.
    const int one = std::min(257, (1 << 24) / (129 * c));
    auto* const rings = static_cast<Values<lineCount>*>(memory);
    Box first(a, part, 1, one, rings);
    Box second(b, first.Means(), one, one, rings + a);
    Box third(c, second.Means(), one, 1, rings + a + b);
    uint8_t* to = lines + third.Means().before * step;
    uint8_t* const end = to + third.Means().length * step;
    const uint8_t* from = lines + part.before * step;
    const uint8_t* const last = from + (part.length - 1) * step;
    while (to != end) {
        __builtin_prefetch(from + kAhead * step, 1);
        Values<lineCount> value;
        value.Load(from);
        if (from != last) from += step;
        if (first.Take(value) && second.Take(first.Mean()) && third.Take(second.Mean())) {
            third.Mean().Store(to);
            to += step;
        }
    }
}

L_WIDE_VECTORS void BlurAll(uint8_t* lines, ptrdiff_t step, const Part& part, const std::array<int, 3>& widths,
                            void* memory) {
    Blur<kLineBytes>(lines, step, part, widths, memory);
}

L_VECTORIZED void BlurHalf(uint8_t* lines, ptrdiff_t step, const Part& part, const std::array<int, 3>& widths,
                           void* memory) {
    Blur<kLineBytes / 2>(lines, step, part, widths, memory);
}

class BoxLines {
public:
    explicit BoxLines(const std::array<int, 3>& widths) : widths_(widths) {}

    void operator()(uint8_t* lines, ptrdiff_t step, int length) {
        const auto isLikeNext = [=](int i) {
            return std::memcmp(lines + i * step, lines + (i + 1) * step, kLineBytes) == 0;
        };
        int first = 0, last = length - 1;
        while (first < last && isLikeNext(first)) ++first;
        if (first == last) return;
        while (isLikeNext(last - 1)) --last;
        const Part part = {first, last - first + 1, length - 1 - last};

        memory_.resize(static_cast<size_t>(widths_[0] + widths_[1] + widths_[2]));
        if (HasWideVectors()) {
            BlurAll(lines, step, part, widths_, memory_.data());
        } else {
            BlurHalf(lines, step, part, widths_, memory_.data());
            BlurHalf(lines + kLineBytes / 2, step, part, widths_, memory_.data());
        }
    }

private:
    std::array<int, 3> widths_;
    std::vector<Values<kLineBytes>> memory_;
};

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
    const LResult result = FilterLines(task, image, image, BoxLines(BoxSizesForGauss(sigma)), true);
    if (result == LResult::Done) AdoptAlpha(image, LAlpha::Premultiplied);
    return result;
}
