/*
 * Makes rows of premultiplied colours, one per pixel, for painting with a single colour or a
 * gradient. setBrush works out how positions in the gradient follow from pixels and has makeRamp
 * build a table of colours at even steps. row then fills in one colour, walks along this ramp for
 * a linear gradient, or looks up the distance from the centre for a radial one. Simple linear
 * gradients with two stops skip the table, and vector code computes their colours.
 */
#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <utility>

#include "corelib/base/vectorized.h"
#include "platform/raster/fixed.h"
#include "platform/raster/ink.h"
#include "platform/raster/pixels.h"

namespace platform {

namespace {

constexpr double kShortest = 1e-6;  // shorter gradients get a single colour

// The channels of a colour, from 0 to 255.
struct Channels {
    float r, g, b, a;
};

Channels channelsOf(const Colour& c, double alpha) {
    // NaN and negative values become 0, and values above 1 become 255. `alpha` scales only the
    // alpha channel; nothing is premultiplied here.
    const auto part = [](double value) { return value > 0 ? static_cast<float>(std::min(value, 1.0) * 255) : 0; };
    return {part(c.r), part(c.g), part(c.b), part(c.a * alpha)};
}

uint32_t multiplied(const Channels& c) {
    const auto byte = [](float value) { return static_cast<uint32_t>(value + 0.5f); };
    const float k = c.a / 255;
    return byte(c.a) << 24 | byte(c.r * k) << 16 | byte(c.g * k) << 8 | byte(c.b * k);
}

// Mixes `count` colours between `from` (position 0) and `with` (position 1). The first one is at the position `at`, and
// the others follow at distances of `pace`. straight: colours aren't premultiplied yet, but will be in `to`.
L_VECTORIZED void fillRamp(uint32_t* to, int count, float at, float pace, const Channels& from, const Channels& with,
                           bool straight) {
    for (int i = 0; i < count; ++i) {
        const float part = at + pace * static_cast<float>(i), rest = 1 - part;
        const float a = from.a * rest + with.a * part, k = straight ? a * (1.0f / 255) : 1;
        const auto alpha = static_cast<int>(a + 0.5f);
        const auto red = static_cast<int>((from.r * rest + with.r * part) * k + 0.5f);
        const auto green = static_cast<int>((from.g * rest + with.g * part) * k + 0.5f);
        const auto blue = static_cast<int>((from.b * rest + with.b * part) * k + 0.5f);
        to[i] = static_cast<uint32_t>(alpha << 24 | red << 16 | green << 8 | blue);
    }
}

// For pixels x, x + 1 ...: computes the positions between the rim (0) and the centre (`steps`) of a radial gradient; -1
// outside. toCircle maps the rim to the unit circle.
L_VECTORIZED void radialSteps(int* to, int x, int count, const Affine& toCircle, Point rowStart, int steps) {
    const auto u0 = static_cast<float>(rowStart.x), v0 = static_cast<float>(rowStart.y);
    const auto du = static_cast<float>(toCircle.a), dv = static_cast<float>(toCircle.b);
    const auto scale = static_cast<float>(steps);
    for (int i = 0; i < count; ++i) {
        const auto at = static_cast<float>(x + i);
        const float u = u0 + du * at, v = v0 + dv * at, inside = 1 - std::sqrt(u * u + v * v);
        // Half way to the centre with 64 steps, this is 0.5 x 64 + 1 - 1 = 32; outside, it is -1 +
        // 1 - 1 = -1. The centre itself gives `steps`, one more than the last step of the ramp.
        to[i] = static_cast<int>((inside > 0 ? inside : -1 / scale) * scale + 1) - 1;
    }
}

// Reads colours from a ramp. Positions go from 0 to 2^32; each colour covers 2^shift of them.
void takeColours(uint32_t* to, int count, const uint32_t* ramp, uint32_t at, uint32_t pace, int shift) {
#pragma GCC unroll 8
    // `at` wraps around at 2^32, so a negative pace works, too. The index always fits the ramp,
    // but pixels outside the gradient would get a wrong colour, so callers have to leave them out.
    for (int i = 0; i < count; ++i, at += pace) to[i] = ramp[at >> shift];
}

// Returns the mix with the same colours as fillRamp would make in `count` steps.
GradientInk::Mix mixOf(const Channels& from, const Channels& with, int count) {
    GradientInk::Mix mix;
    const auto set = [&](int channel, float first, float last) {
        // A step has the colour at its middle, hence half a change, and 0.5 makes the later
        // conversion round. From 0 to 255 in 64 steps, the change is 3.98; the first step is 2
        // (from 2.49) and the last one 253 (from 253.51).
        mix.change[channel] = (last - first) / static_cast<float>(count);
        mix.from[channel] = first + mix.change[channel] / 2 + 0.5f;
    };
    set(0, from.b, with.b);
    set(1, from.g, with.g);
    set(2, from.r, with.r);
    set(3, from.a, with.a);
    return mix;
}

// Does the same as takeColours for a ramp of 2^bits colours, but computes them. The first `enters` colours are
// mix.left, and those from `leaves` on mix.right. May write up to kSpare more than `count`.
template <class Vectors>
[[gnu::always_inline]] inline void mixColours(uint32_t* to, int count, const GradientInk::Mix& mix, uint32_t at,
                                              uint32_t pace, int bits, int enters, int leaves) {
    using Ints = typename Vectors::Ints;
    using Floats = typename Vectors::Floats;
    constexpr int kCount = Vectors::kCount;
    const Ints left = Ints{} + static_cast<int32_t>(mix.left), right = Ints{} + static_cast<int32_t>(mix.right);
    Floats from[4], change[4];
    for (int i = 0; i < 4; ++i) {
        from[i] = Floats{} + mix.from[i];
        change[i] = Floats{} + mix.change[i];
    }
    Ints index = {};
    for (int i = 0; i < kCount; ++i) index[i] = i;
    typename Vectors::Pixels places = at + pace * reinterpret_cast<typename Vectors::Pixels>(index);
    const int shift = 32 - bits;
    const bool hasOneAlpha = mix.change[3] == 0;  // most gradients do
    const Ints alpha = Ints{} + (static_cast<int>(mix.from[3]) << 24);
    for (int i = 0; i < count; i += kCount, places += pace * kCount, index += kCount) {
        const Floats part = __builtin_convertvector(reinterpret_cast<Ints>(places >> shift), Floats);
        const auto channel = [&](int k) __attribute__((always_inline)) {
            return __builtin_convertvector(from[k] + change[k] * part, Ints);
        };
        Ints colours = channel(0) | channel(1) << 8 | channel(2) << 16;
        if (hasOneAlpha) {
            colours |= alpha;
        } else {
            colours |= channel(3) << 24;
        }
        // Colours were computed for all lanes, even where the position has wrapped around outside
        // the gradient. Those are replaced here.
        colours = index < enters ? left : colours;
        colours = index < leaves ? colours : right;
        std::memcpy(to + i, &colours, sizeof colours);
    }
}
L_WIDE_VECTORS void mixSixteen(uint32_t* to, int count, const GradientInk::Mix& mix, uint32_t at, uint32_t pace,
                               int bits, int enters, int leaves) {
    mixColours<SixteenPixels>(to, count, mix, at, pace, bits, enters, leaves);
}
L_VECTORIZED void mixEight(uint32_t* to, int count, const GradientInk::Mix& mix, uint32_t at, uint32_t pace, int bits,
                           int enters, int leaves) {
    mixColours<EightPixels>(to, count, mix, at, pace, bits, enters, leaves);
}

}  // namespace

SolidInk::SolidInk(const Colour& colour) : SolidInk(multiplied(channelsOf(colour, 1))) {}

const uint32_t* SolidInk::row(int, int, int count) {
    uint32_t* const colours = room(count);
    // Colours of earlier rows stay in the buffer, so filling is needed only for a longer row or
    // after setColour has reset filled_.
    if (count > filled_) std::fill_n(colours, filled_ = count, colour_);
    return colours;
}

void SolidInk::setColour(const Colour& colour) {
    const uint32_t wanted = multiplied(channelsOf(colour, 1));
    if (std::exchange(colour_, wanted) != wanted) filled_ = 0;
}

void GradientInk::setBrush(const Brush& brush, const Affine& toPixels, double alpha) {
    const Affine place = brush.place * toPixels;
    // A brush squeezed to a line or a point has no inverse, and without stops there is no colour.
    // Both give transparent pixels.
    if (brush.stops.empty() || place.determinant() == 0) return setEven(0);
    const Affine back = place.inverse();
    if (brush.kind == Brush::Radial) {
        if (!(brush.rx > kShortest && brush.ry > kShortest)) {  // everything lies outside the rim
            // The ramp has to be made first, because setEven replaces the opaque_ that makeRamp
            // derives from all stops.
            makeRamp(brush, 0, alpha);
            return setEven(before());
        }
        // Goes back from pixels to the brush, then moves the centre to 0 and divides by the radii.
        // With radii of 100 pixels, toCircle_.a is 0.01, and the ramp is made for a length of 100.
        toCircle_ = back * Affine{1 / brush.rx, 0, 0, 1 / brush.ry, -brush.from.x / brush.rx, -brush.from.y / brush.ry};
        makeRamp(brush, 1 / std::max(std::hypot(toCircle_.a, toCircle_.b), std::hypot(toCircle_.c, toCircle_.d)),
                 alpha);
        kind_ = Radial;
        return;
    }
    const Point way = {brush.to.x - brush.from.x, brush.to.y - brush.from.y};
    const double square = way.x * way.x + way.y * way.y;
    if (!(square > kShortest * kShortest)) {
        makeRamp(brush, 0, alpha);
        return setEven(after());
    }
    // Projects a vector onto the gradient, whose whole length is 1. From (0, 0) to (100, 0)
    // without a transform, dx is 0.01 and start_ is 0.005, because colours are taken at the
    // centres of pixels.
    const auto along = [&](double x, double y) { return (x * way.x + y * way.y) / square; };
    const double dx = along(back.a, back.b);
    // makeRamp reads the sign of dx_, so this has to come first.
    dx_ = toFixed(dx, kMostPace);
    dy_ = along(back.c, back.d);
    start_ = along(back.tx - brush.from.x, back.ty - brush.from.y) + (dx + dy_) / 2;
    makeRamp(brush, 1 / std::hypot(dx, dy_), alpha);
    kind_ = Linear;
}

void GradientInk::setEven(uint32_t colour) {
    kind_ = Even;
    even_ = colour;
    opaque_ = colour >> 24 == 255;
}

void GradientInk::makeRamp(const Brush& brush, double lengthInPixels, double alpha) {
    stops_.assign(brush.stops.begin(), brush.stops.end());
    for (Brush::Stop& stop : stops_) stop.at = stop.at > 0 ? std::min(stop.at, 1.0) : 0;
    const auto isBefore = [](const Brush::Stop& a, const Brush::Stop& b) { return a.at < b.at; };
    if (!std::is_sorted(stops_.begin(), stops_.end(), isBefore)) {
        // A stable sort keeps the order of stops at the same position, which form a hard edge.
        std::stable_sort(stops_.begin(), stops_.end(), isBefore);
    }

    // If the length is NaN, there are 64 steps, too.
    const auto steps = static_cast<uint32_t>(lengthInPixels > 64 ? std::min(lengthInPixels, 2048.0) : 64);
    // Rounds up to a power of two, so that a shift turns a position into an index: 100 steps give
    // bit_width(99) = 7 and thus 128 colours, while 64 stay 64.
    rampBits_ = std::bit_width(steps - 1);
    const int count = 1 << rampBits_;
    // The two extra entries hold the colours beyond the first and the last stop, and the steps
    // start at entry 1. radialRow reaches the extra ones with the indexes -1 and `count`.
    ramp_.resize(static_cast<size_t>(count) + 2);
    ramp_.front() = multiplied(channelsOf(stops_.front().colour, alpha));
    ramp_.back() = multiplied(channelsOf(stops_.back().colour, alpha));
    const auto hasSameAlpha = [&](const Brush::Stop& stop) { return stop.colour.a == stops_.front().colour.a; };
    // If alphas differ, colours that aren't premultiplied have to be mixed before they are
    // multiplied. With one alpha for all stops, both orders give the same mix.
    const bool isStraight = !brush.premultiplied && !std::ranges::all_of(stops_, hasSameAlpha);
    const auto mixedPart = [&](const Brush::Stop& stop) {
        const Channels c = channelsOf(stop.colour, alpha);
        const float k = isStraight ? 1 : c.a / 255;
        return Channels{c.r * k, c.g * k, c.b * k, c.a};
    };
    // The first step whose middle is at or beyond `at`. With 64 steps, 0.5 gives ceil(31.5) = 32,
    // and 1 gives 64, the end of the ramp.
    const auto firstStep = [&](double at) { return static_cast<int>(std::ceil(at * count - 0.5)); };
    uint32_t* const to = ramp_.data() + 1;
    Channels last = mixedPart(stops_.front());
    opaque_ = last.a > 254.5f;
    // fillLine computes such gradients from mix_, so the steps of the ramp aren't written, and
    // takeColours must not read them.
    isPlain_ =
        brush.kind == Brush::Linear && stops_.size() == 2 && stops_[0].at == 0 && stops_[1].at == 1 && !isStraight;
    if (!isPlain_) {
        std::fill(to, to + firstStep(stops_.front().at), before());
        std::fill(to + firstStep(stops_.back().at), to + count, after());
    }
    for (size_t i = 1; i < stops_.size(); ++i) {
        const Channels next = mixedPart(stops_[i]);
        opaque_ &= next.a > 254.5f;
        const double from = stops_[i - 1].at, length = stops_[i].at - from;
        const int first = firstStep(from), between = firstStep(stops_[i].at) - first;
        if (isPlain_) {
            mix_ = mixOf(last, next, count);
            mix_.left = dx_ > 0 ? before() : after();
            mix_.right = dx_ > 0 ? after() : before();
        } else if (between > 0) {
            // With stops at 0.25 and 0.75 and 64 steps, `first` is 16, `between` is 32, the first
            // middle is at (16.5 / 64 - 0.25) / 0.5 = 0.0156, and the pace is 1 / 32. Stops at the
            // same position have no steps between them, so `length` isn't 0 here.
            fillRamp(to + first, between, static_cast<float>(((first + 0.5) / count - from) / length),
                     static_cast<float>(1 / (count * length)), last, next, isStraight);
        }
        last = next;
    }
}

const uint32_t* GradientInk::row(int x, int y, int count) {
    uint32_t* const to = room(count);
    switch (kind_) {
        case Even: std::fill_n(to, count, even_); break;
        // Only the position of pixel 0 is rounded. The rest is added in whole numbers, so a pixel
        // gets the same colour wherever the row begins.
        case Linear: fillLine(to, toFixed(start_ + dy_ * y, kMostStart) + dx_ * x, count); break;
        case Radial: radialRow(to, x, y, count); break;
    }
    return to;
}

// Writes the colours of neighbouring pixels. `at` is the position of the first one.
void GradientInk::fillLine(uint32_t* to, int64_t at, int count) const {
    const auto first = static_cast<uint32_t>(at), pace = static_cast<uint32_t>(dx_);
    // Bits above the lower 32 are set if an end is negative or at least kOne. Positions change
    // evenly, so the pixels between the ends are inside, too.
    const bool isInside = (at | (at + dx_ * (count - 1))) >> 32 == 0;  // both ends are between 0 and 1
    // Pixels before `enters` haven't reached the gradient yet, and those from `leaves` on have
    // passed it. If dx_ falls, the row comes from the far end, so the limits and colours swap.
    const int enters = isInside ? 0 : firstBeyond(at, dx_ > 0 ? 0 : kOne - 1, count),
              leaves = isInside ? count : firstBeyond(at, dx_ > 0 ? kOne : -1, count);
    if (isPlain_) {
        const auto mix = HasWideVectors() ? mixSixteen : mixEight;
        return mix(to, count, mix_, first, pace, rampBits_, enters, leaves);
    }
    // `first` has lost its upper bits, but the sum modulo 2^32 is right again at the first pixel
    // inside.
    takeColours(to + enters, leaves - enters, ramp_.data() + 1, first + pace * enters, pace, 32 - rampBits_);
    std::fill(to, to + enters, dx_ > 0 ? before() : after());
    std::fill(to + leaves, to + count, dx_ > 0 ? after() : before());
}

// Returns the index of the first pixel at or beyond the position `limit`, or `count` if there is none.
int GradientInk::firstBeyond(int64_t at, int64_t limit, int count) const {
    const int64_t way = dx_ > 0 ? limit - at : at - limit, pace = std::abs(dx_);
    // With a pace of 0, one of these two lines returns, so the division below is never by 0.
    if (way <= 0) return 0;
    if (way > (count - 1) * pace) return count;
    // Dividing whole numbers would take longer.
    return static_cast<int>(static_cast<double>(way + pace - 1) / static_cast<double>(pace));
}

void GradientInk::radialRow(uint32_t* to, int x, int y, int count) {
    if (steps_.size() < static_cast<size_t>(count)) steps_.resize(static_cast<size_t>(count));
    // Starts from the centre of the row's pixel 0; radialSteps adds x itself.
    radialSteps(steps_.data(), x, count, toCircle_, toCircle_.map({0.5, y + 0.5}), 1 << rampBits_);
    const uint32_t* const colours = ramp_.data() + 1;
    for (int i = 0; i < count; ++i) to[i] = colours[steps_[static_cast<size_t>(i)]];
}

}  // namespace platform
