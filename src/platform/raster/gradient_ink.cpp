#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

#include "corelib/base/vectorized.h"
#include "platform/raster/fixed.h"
#include "platform/raster/ink.h"

namespace platform {

namespace {

constexpr double kShortest = 1e-6;  // gradient

// Straight, 0 to 255.
struct Channels {
    float r, g, b, a;
};

Channels channelsOf(const Colour& c, double alpha) {
    const auto part = [](double value) { return value > 0 ? static_cast<float>(std::min(value, 1.0) * 255) : 0; };
    return {part(c.r), part(c.g), part(c.b), part(c.a * alpha)};
}

uint32_t multiplied(const Channels& c) {
    const auto byte = [](float value) { return static_cast<uint32_t>(value + 0.5f); };
    const float k = c.a / 255;
    return byte(c.a) << 24 | byte(c.r * k) << 16 | byte(c.g * k) << 8 | byte(c.b * k);
}

// `count` steps, `pace` apart, of which the first lies at `at` between the two. straight: multiply by the alpha.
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

// The colours of a gradient from 0 to 1, in a power of two of steps.
class Ramp {
public:
    Ramp(const Brush& brush, double lengthInPixels, double alpha) {
        std::vector<Brush::Stop> stops = brush.stops;
        for (Brush::Stop& stop : stops) stop.at = stop.at > 0 ? std::min(stop.at, 1.0) : 0;
        std::stable_sort(stops.begin(), stops.end(), [](auto& a, auto& b) { return a.at < b.at; });

        const auto steps =
            static_cast<uint32_t>(lengthInPixels > 64 ? std::min(lengthInPixels, 2048.0) : 64);  // or NaN
        bits_ = std::bit_width(steps - 1);
        const int count = 1 << bits_;
        colours_.resize(static_cast<size_t>(count) + 2);
        std::vector<Channels> colours;
        for (const Brush::Stop& stop : stops) colours.push_back(channelsOf(stop.colour, alpha));
        colours_.front() = multiplied(colours.front());
        colours_.back() = multiplied(colours.back());
        opaque_ = std::all_of(colours.begin(), colours.end(), [](const Channels& c) { return c.a > 254.5f; });
        for (Channels& c : colours) {
            const float k = brush.premultiplied ? c.a / 255 : 1;
            c = {c.r * k, c.g * k, c.b * k, c.a};
        }

        const auto firstStep = [&](double at) { return static_cast<int>(std::ceil(at * count - 0.5)); };
        uint32_t* const to = colours_.data() + 1;
        std::fill(to, to + firstStep(stops.front().at), colours_.front());
        std::fill(to + firstStep(stops.back().at), to + count, colours_.back());
        for (size_t i = 1; i < stops.size(); ++i) {
            const double from = stops[i - 1].at, length = stops[i].at - from;
            const int first = firstStep(from), steps = firstStep(stops[i].at) - first;
            if (steps < 1) continue;
            fillRamp(to + first, steps, static_cast<float>(((first + 0.5) / count - from) / length),
                     static_cast<float>(1 / (count * length)), colours[i - 1], colours[i], !brush.premultiplied);
        }
    }

    int bits() const { return bits_; }
    const uint32_t* colours() const { return colours_.data() + 1; }  // one more on each side, for what lies outside
    uint32_t before() const { return colours_.front(); }
    uint32_t after() const { return colours_.back(); }
    bool opaque() const { return opaque_; }

private:
    int bits_;
    bool opaque_;
    std::vector<uint32_t> colours_;
};

class LinearInk : public Ink {
public:
    // The gradient's part at a pixel's centre is dx * x + dy * y + start.
    LinearInk(Ramp ramp, double dx, double dy, double start)
        : ramp_(std::move(ramp)), dx_(toFixed(dx, kMostPace)), dy_(dy), start_(start + (dx + dy) / 2) {}

    const uint32_t* row(int x, int y, int count) override {
        uint32_t* to = room(count);
        const int64_t at = toFixed(start_ + dy_ * y, kMostStart) + dx_ * x;
        if (dx_ == 0) {
            const uint32_t colour = at < 0 ? ramp_.before() : at >= kOne ? ramp_.after() : ramp_.colours()[step(at)];
            std::fill_n(to, count, colour);
            return to;
        }
        // The row enters the ramp where it has reached one end, and leaves it at the other.
        const int enters = firstBeyond(at, dx_ > 0 ? 0 : kOne - 1, count);
        const int leaves = firstBeyond(at, dx_ > 0 ? kOne : -1, count);
        std::fill(to, to + enters, dx_ > 0 ? ramp_.before() : ramp_.after());
        std::fill(to + leaves, to + count, dx_ > 0 ? ramp_.after() : ramp_.before());
        const uint32_t* const colours = ramp_.colours();
        const int shift = 32 - ramp_.bits();
        const auto dx = static_cast<uint32_t>(dx_);
        auto inside = static_cast<uint32_t>(at + dx_ * enters);
        for (int i = enters; i < leaves; ++i, inside += dx) to[i] = colours[inside >> shift];
        return to;
    }

    bool opaque() const override { return ramp_.opaque(); }

private:
    int64_t step(int64_t at) const { return at >> (32 - ramp_.bits()); }

    // The first pixel whose position has reached `limit` on the way.
    int firstBeyond(int64_t at, int64_t limit, int count) const {
        const int64_t way = dx_ > 0 ? limit - at : at - limit, pace = std::abs(dx_);
        return way <= 0 ? 0 : static_cast<int>(std::min<int64_t>(count, (way + pace - 1) / pace));
    }

    Ramp ramp_;
    int64_t dx_;
    double dy_, start_;
};

// Where pixels x, x + 1 ... lie between the rim (0) and the centre (`steps`), when the rim is the circle of radius 1
// around 0. Outside: -1.
L_VECTORIZED void radialSteps(int* to, int x, int count, const Affine& toCircle, Point rowStart, int steps) {
    const auto u0 = static_cast<float>(rowStart.x), v0 = static_cast<float>(rowStart.y);
    const auto du = static_cast<float>(toCircle.a), dv = static_cast<float>(toCircle.b);
    const auto scale = static_cast<float>(steps);
    for (int i = 0; i < count; ++i) {
        const auto at = static_cast<float>(x + i);
        const float u = u0 + du * at, v = v0 + dv * at, inside = 1 - std::sqrt(u * u + v * v);
        to[i] = static_cast<int>((inside > 0 ? inside : -1 / scale) * scale + 1) - 1;
    }
}

class RadialInk : public Ink {
public:
    RadialInk(Ramp ramp, const Affine& toCircle) : ramp_(std::move(ramp)), toCircle_(toCircle) {}

    const uint32_t* row(int x, int y, int count) override {
        if (steps_.size() < static_cast<size_t>(count)) steps_.resize(static_cast<size_t>(count));
        radialSteps(steps_.data(), x, count, toCircle_, toCircle_ * Point{0.5, y + 0.5}, 1 << ramp_.bits());
        uint32_t* const to = room(count);
        const uint32_t* const colours = ramp_.colours();
        for (int i = 0; i < count; ++i) to[i] = colours[steps_[static_cast<size_t>(i)]];
        return to;
    }
    bool opaque() const override { return ramp_.opaque(); }

private:
    Ramp ramp_;
    Affine toCircle_;
    std::vector<int> steps_;
};

}  // namespace

SolidInk::SolidInk(const Colour& colour) : SolidInk(multiplied(channelsOf(colour, 1))) {}

const uint32_t* SolidInk::row(int, int, int count) {
    uint32_t* const colours = room(count);
    if (count > filled_) std::fill_n(colours, filled_ = count, colour_);
    return colours;
}

void SolidInk::setColour(const Colour& colour) {
    const uint32_t wanted = multiplied(channelsOf(colour, 1));
    if (std::exchange(colour_, wanted) != wanted) filled_ = 0;
}

std::unique_ptr<Ink> gradientInk(const Brush& brush, const Affine& toPixels, double alpha) {
    if (brush.stops.empty() || toPixels.determinant() == 0) return std::make_unique<SolidInk>(0);
    const Affine back = toPixels.inverted();
    if (brush.kind == Brush::Radial) {
        if (!(brush.rx > kShortest && brush.ry > kShortest)) {  // all of it lies outside the rim
            return std::make_unique<SolidInk>(Ramp(brush, 0, alpha).before());
        }
        const Affine toCircle =
            Affine{1 / brush.rx, 0, 0, 1 / brush.ry, -brush.from.x / brush.rx, -brush.from.y / brush.ry} * back;
        const double pixels = 1 / std::max(std::hypot(toCircle.a, toCircle.b), std::hypot(toCircle.c, toCircle.d));
        return std::make_unique<RadialInk>(Ramp(brush, pixels, alpha), toCircle);
    }
    const Point way = {brush.to.x - brush.from.x, brush.to.y - brush.from.y};
    const double square = way.x * way.x + way.y * way.y;
    if (!(square > kShortest * kShortest)) return std::make_unique<SolidInk>(Ramp(brush, 0, alpha).after());
    const auto along = [&](double x, double y) { return (x * way.x + y * way.y) / square; };
    const double dx = along(back.a, back.b), dy = along(back.c, back.d);
    return std::make_unique<LinearInk>(Ramp(brush, 1 / std::hypot(dx, dy), alpha), dx, dy,
                                       along(back.tx - brush.from.x, back.ty - brush.from.y));
}

}  // namespace platform
