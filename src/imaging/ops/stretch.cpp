#include "imaging/ops/stretch.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "imaging/core/pixels.h"
#include "imaging/core/plane.h"

namespace {

constexpr int kWhole = 256;  // the sum of weights

// The change of a weight for each step between two colours, by the number of steps.
constexpr std::array<uint8_t, 256> GetScaleWeightTable() {
    std::array<uint8_t, 256> table = {};
    for (int steps = 1; steps < 256; ++steps) table[steps] = static_cast<uint8_t>(255 / steps);
    return table;
}

uint32_t StepWeight(int steps) {
    static constexpr std::array<uint8_t, 256> kTable = GetScaleWeightTable();
    return steps < 256 ? kTable[steps] : 0;
}

// Mixes two channels at a time.
uint32_t MixColors(uint32_t a, uint32_t b, uint32_t weight) {
    constexpr uint32_t kPair = 0x00FF00FF;
    const uint32_t even = (a & kPair) * (kWhole - weight) + (b & kPair) * weight;
    const uint32_t odd = (a >> 8 & kPair) * (kWhole - weight) + (b >> 8 & kPair) * weight;
    return (even >> 8 & kPair) | (odd & ~kPair);
}

// Stretches a line to at least its length, starting at pixel `first`. `place(pixel, source, gap)` has to copy a source
// pixel and to fill the `gap` pixels before it. Returns the first remaining pixel: from there on the last source pixel
// repeats.
template <class Place>
int SpreadLine(int length, int sourceLength, int first, const Place& place) {
    const int steps = length - 1, sourceSteps = sourceLength - 1;
    int error = 2 * sourceSteps - steps, source = 0, gap = 0;
    for (int pixel = first; pixel < length; ++pixel, error += 2 * sourceSteps) {
        if (error < 0) {
            ++gap;
            continue;
        }
        place(pixel, ++source, gap);
        gap = 0;
        error -= 2 * steps;
    }
    return length - gap;
}

// Shrinks a line. `place(pixel, source, skipped)` gets the number of source pixels skipped before this one.
template <class Place>
void GatherLine(int length, int sourceLength, const Place& place) {
    const int steps = length - 1, sourceSteps = sourceLength - 1;
    int error = 2 * steps - sourceSteps, pixel = 0, skipped = 0;
    for (int source = 1; source < sourceLength; ++source, error += 2 * steps) {
        if (error < 0) {
            ++skipped;
            continue;
        }
        place(++pixel, source, skipped);
        skipped = 0;
        error -= 2 * sourceSteps;
    }
    if (error < 0) place(pixel, sourceSteps, skipped);  // the last source pixel was skipped
}

template <class Pixel>
void StretchRowUp(uint8_t* to, int width, const uint8_t* from, int sourceWidth) {
    constexpr int kBytes = Pixel::kBytes;
    const auto copy = [&](int x, int source) { std::memcpy(to + x * kBytes, from + source * kBytes, kBytes); };
    copy(0, 0);
    const int rest = SpreadLine(width, sourceWidth, 1, [&](int x, int source, int gap) {
        const uint8_t* const next = from + source * kBytes;
        const uint32_t a = Pixel::Read(next - kBytes), b = Pixel::Read(next), weight = StepWeight(gap + 1);
        for (int i = 1; i <= gap; ++i) Pixel::Write(to + (x - gap + i - 1) * kBytes, MixColors(a, b, i * weight));
        copy(x, source);
    });
    for (int x = rest; x < width; ++x) copy(x, sourceWidth - 1);
}

template <class Pixel>
void StretchRowDown(uint8_t* to, int width, const uint8_t* from, int sourceWidth) {
    constexpr int kBytes = Pixel::kBytes;
    std::memcpy(to, from, kBytes);
    GatherLine(width, sourceWidth, [&](int x, int source, int skipped) {
        const uint8_t* const at = from + source * kBytes;
        if (skipped == 0) {
            std::memcpy(to + x * kBytes, at, kBytes);
        } else {
            const uint32_t color = MixColors(Pixel::Read(at - kBytes), Pixel::Read(at), StepWeight(skipped + 1));
            Pixel::Write(to + x * kBytes, color);
        }
    });
}

// A row of single channels. One pixel in a gap gets the exact mean, two of them a quarter of the other side.
void ScaleRow8(uint8_t* to, int width, const uint8_t* from, int sourceWidth) {
    if (width < sourceWidth) return StretchRowDown<LPixel<PixelIndex8>>(to, width, from, sourceWidth);
    to[0] = from[0];
    const int first = 2 * (sourceWidth - 1) < width - 1 ? 0 : 1;  // the row may begin with a gap
    const int rest = SpreadLine(width, sourceWidth, first, [&](int x, int source, int gap) {
        const uint8_t a = from[source - 1], b = from[source];
        const uint32_t weight = gap == 1 ? kWhole / 2 : StepWeight(gap + 1);
        uint8_t* const between = to + x - gap;
        if (gap == 2) {
            const int half = (b - a) >> 1, quarter = (half + (b < a)) >> 1;
            between[0] = static_cast<uint8_t>(a + half - quarter);
            between[1] = static_cast<uint8_t>(a + half + quarter);
        } else {
            for (int i = 0; i < gap; ++i) between[i] = static_cast<uint8_t>(MixColors(a, b, (i + 1) * weight));
        }
        to[x] = b;
    });
    std::fill(to + rest, to + width, from[sourceWidth - 1]);
}

// Scales the rows of a plane like the pixels of a row. In mix(to, a, b, weight), `to` may be the same row as `a` or
// `b`.
template <class ScaleRow, class MixRows>
void ScaleRows(const LPlane& to, const LPlane& from, const ScaleRow& scale, const MixRows& mix) {
    uint8_t* const last = to.Row(to.height - 1);
    scale(to.Row(0), from.Row(0));
    if (to.height >= from.height) {
        const int rest = SpreadLine(to.height, from.height, 1, [&](int y, int source, int gap) {
            scale(to.Row(y), from.Row(source));
            const uint32_t weight = StepWeight(gap + 1);
            for (int i = 1; i <= gap; ++i) mix(to.Row(y - gap + i - 1), to.Row(y - gap - 1), to.Row(y), i * weight);
        });
        for (int y = rest; y < to.height; ++y) scale(to.Row(y), from.Row(from.height - 1));
        return;
    }
    GatherLine(to.height, from.height, [&](int y, int source, int skipped) {
        if (to.Row(y) == last) return;  // is used for a skipped row meanwhile
        scale(to.Row(y), from.Row(source));
        if (skipped == 0) return;
        scale(last, from.Row(source - 1));
        mix(to.Row(y), last, to.Row(y), StepWeight(skipped + 1));
    });
    scale(last, from.Row(from.height - 1));
}

void ScalePlane8(const LPlane& to, const LPlane& from) {
    const auto scale = [&](uint8_t* row, const uint8_t* source) { ScaleRow8(row, to.width, source, from.width); };
    ScaleRows(to, from, scale, [&](uint8_t* row, const uint8_t* a, const uint8_t* b, uint32_t weight) {
        if (weight == StepWeight(2)) weight = kWhole / 2;
        for (int x = 0; x < to.width; ++x)
            row[x] = static_cast<uint8_t>(a[x] + ((b[x] - a[x]) * static_cast<int>(weight) >> 8));
    });
}

bool CanStretch(const LImageBuffer& target, const LImageBuffer& source) {
    return target.HasPixels() && source.HasPixels() && target.GetType() == source.GetType() &&
           target.IsPremultiplied() == source.IsPremultiplied();
}

}  // namespace

bool StretchImage(LImageBuffer& target, const LImageBuffer& source) {
    const LPlane to(target), from(source);
    if (!CanStretch(target, source) || !IsPackedRgb(source.GetType()) ||
        std::min({to.width, to.height, from.width, from.height}) < 2)
        return false;
    return WithPixelType(source.GetType(), [&](auto pixel) {
        using Pixel = decltype(pixel);
        const auto stretch = to.width < from.width ? StretchRowDown<Pixel> : StretchRowUp<Pixel>;
        const auto scale = [&](uint8_t* row, const uint8_t* other) { stretch(row, to.width, other, from.width); };
        ScaleRows(to, from, scale, [&](uint8_t* row, const uint8_t* a, const uint8_t* b, uint32_t weight) {
            for (int i = 0; i < to.width * Pixel::kBytes; i += Pixel::kBytes)
                Pixel::Write(row + i, MixColors(Pixel::Read(a + i), Pixel::Read(b + i), weight));
        });
    });
}

bool ScalePlanarFrame(LImageBuffer& target, const LImageBuffer& source) {
    if (!CanStretch(target, source) || !IsPlanarYuv(source.GetType()) || target.GetFormat().IsBottomUp() ||
        source.GetFormat().IsBottomUp())
        return false;
    for (int plane = 0; plane < source.GetFormat().PlaneCount(); ++plane)
        ScalePlane8(LPlane(target, plane), LPlane(source, plane));
    return true;
}
