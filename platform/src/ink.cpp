#include "platform/src/ink.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "platform/src/blend.h"

namespace platform {

namespace {

constexpr int64_t kOne = int64_t(1) << 32;  // positions count in parts of this, so that sums have no rounding
constexpr double kSmallest = 1e-6;          // length of a gradient
constexpr double kMostStart = 1 << 29, kMostPace = 1 << 13;  // keep start + pace x pixel in 64 bits

int64_t toFixed(double value, double most) {
    return std::isnan(value) ? 0 : std::llround(std::clamp(value, -most, most) * kOne);
}

uint32_t multiplied(const Colour& c, double alpha) {
    const auto part = [](double value) { return value > 0 ? std::min(value, 1.0) : 0.0; };
    const double a = part(part(c.a) * alpha) * 255;
    const auto byte = [&](float value) { return static_cast<uint32_t>(part(value) * a + 0.5); };
    return static_cast<uint32_t>(a + 0.5) << 24 | byte(c.r) << 16 | byte(c.g) << 8 | byte(c.b);
}

Colour between(const Colour& a, const Colour& b, float part, bool premultiplied) {
    const auto mix = [part](float from, float to) { return from + (to - from) * part; };
    const float alpha = mix(a.a, b.a);
    if (!premultiplied) return {mix(a.r, b.r), mix(a.g, b.g), mix(a.b, b.b), alpha};
    const float k = alpha > 0 ? 1 / alpha : 0;
    return {mix(a.r * a.a, b.r * b.a) * k, mix(a.g * a.a, b.g * b.a) * k, mix(a.b * a.a, b.b * b.a) * k, alpha};
}

class SolidInk : public Ink {
public:
    explicit SolidInk(uint32_t colour) : colour_(colour) {}

    const uint32_t* row(int, int, int count) override {
        uint32_t* colours = room(count);
        if (count > filled_) std::fill_n(colours, filled_ = count, colour_);
        return colours;
    }

private:
    uint32_t colour_;
    int filled_ = 0;
};

// The colours of a gradient from 0 to 1, in a power of two of steps.
class Ramp {
public:
    Ramp(const Brush& brush, double lengthInPixels, double alpha) {
        std::vector<Brush::Stop> stops = brush.stops;
        for (Brush::Stop& stop : stops) stop.at = stop.at > 0 ? std::min(stop.at, 1.0) : 0;
        std::stable_sort(stops.begin(), stops.end(), [](auto& a, auto& b) { return a.at < b.at; });

        const auto steps = static_cast<uint32_t>(std::clamp(lengthInPixels, 64.0, 2048.0));
        bits_ = std::bit_width(steps - 1);
        const int count = 1 << bits_;
        colours_.resize(static_cast<size_t>(count) + 2);
        colours_.front() = multiplied(stops.front().colour, alpha);
        colours_.back() = multiplied(stops.back().colour, alpha);
        size_t next = 0;
        for (int i = 0; i < count; ++i) {
            const double at = (i + 0.5) / count;
            while (next < stops.size() && stops[next].at <= at) ++next;
            const Brush::Stop& from = stops[next ? next - 1 : 0];
            const Brush::Stop& to = stops[std::min(next, stops.size() - 1)];
            const double part = to.at > from.at ? (at - from.at) / (to.at - from.at) : 0;
            const Colour colour = between(from.colour, to.colour, static_cast<float>(part), brush.premultiplied);
            colours_[static_cast<size_t>(i) + 1] = multiplied(colour, alpha);
        }
    }

    int bits() const { return bits_; }
    const uint32_t* colours() const { return colours_.data() + 1; }  // one more on each side, for what lies outside
    uint32_t before() const { return colours_.front(); }
    uint32_t after() const { return colours_.back(); }

private:
    int bits_;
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

class RadialInk : public Ink {
public:
    // toCircle: from the pixels to a space where the rim is the circle of radius 1 around 0.
    RadialInk(Ramp ramp, const Affine& toCircle) : ramp_(std::move(ramp)), toCircle_(toCircle) {}

    const uint32_t* row(int x, int y, int count) override {
        constexpr int kChunk = 16;
        uint32_t* to = room((count + kChunk - 1) / kChunk * kChunk);
        const Point start = toCircle_ * Point{0.5, y + 0.5};
        const auto steps = static_cast<float>(1 << ramp_.bits());
        const auto u0 = static_cast<float>(start.x), v0 = static_cast<float>(start.y);
        const auto du = static_cast<float>(toCircle_.a), dv = static_cast<float>(toCircle_.b);
        const uint32_t* const colours = ramp_.colours();
        for (int i = 0; i < count; i += kChunk) {
            int step[kChunk];
            for (int k = 0; k < kChunk; ++k) {
                const auto at = static_cast<float>(x + i + k);
                const float u = u0 + du * at, v = v0 + dv * at;
                const float inside = 1 - std::sqrt(u * u + v * v);
                step[k] = static_cast<int>(std::max(inside, -1.0f) * steps + 1) - 1;
            }
            for (int k = 0; k < kChunk; ++k) to[i + k] = colours[std::max(step[k], -1)];
        }
        return to;
    }

private:
    Ramp ramp_;
    Affine toCircle_;
};

class PictureInk : public Ink {
public:
    PictureInk(const PixelView& picture, const Affine& toPicture, bool tiled, bool smooth)
        : picture_(picture), toPicture_(toPicture), tiled_(tiled), smooth_(smooth) {
        const auto isWhole = [](double value) { return value == std::floor(value) && std::abs(value) < 1e9; };
        const Affine& m = toPicture;
        plain_ = m.a == 1 && m.b == 0 && m.c == 0 && m.d == 1 && isWhole(m.tx) && isWhole(m.ty);
    }

    const uint32_t* row(int x, int y, int count) override {
        if (plain_) return plainRow(x + static_cast<int>(toPicture_.tx), y + static_cast<int>(toPicture_.ty), count);
        const Point start = toPicture_ * Point{0.5, y + 0.5};
        const double half = smooth_ ? 0.5 : 0;
        const int64_t du = toFixed(toPicture_.a, kMostPace), dv = toFixed(toPicture_.b, kMostPace);
        const int64_t u = toFixed(start.x - half, kMostStart) + du * x;
        const int64_t v = toFixed(start.y - half, kMostStart) + dv * x;
        uint32_t* to = room(count);
        if (!smooth_) {
            for (int i = 0; i < count; ++i) to[i] = line(whole(v + dv * i))[column(whole(u + du * i))];
        } else if (dv == 0) {
            straightRow(to, u, du, v, count);
        } else {
            for (int i = 0; i < count; ++i) {
                const int64_t uAt = u + du * i, vAt = v + dv * i;
                const uint32_t* const upper = line(whole(vAt));
                const uint32_t* const lower = line(whole(vAt) + 1);
                const int left = column(whole(uAt)), right = column(whole(uAt) + 1);
                to[i] = mixed(mixed(upper[left], upper[right], part(uAt)), mixed(lower[left], lower[right], part(uAt)),
                              part(vAt));
            }
        }
        return to;
    }

private:
    static int whole(int64_t fixed) { return static_cast<int>(fixed >> 32); }
    static uint32_t part(int64_t fixed) { return static_cast<uint32_t>(fixed >> 24) & 255; }
    static uint32_t mixed(uint32_t a, uint32_t b, uint32_t part) {
        const uint32_t rest = 256 - part;
        const uint32_t even = ((a & 0xFF00FF) * rest + (b & 0xFF00FF) * part + 0x800080) >> 8 & 0xFF00FF;
        const uint32_t odd = ((a >> 8 & 0xFF00FF) * rest + (b >> 8 & 0xFF00FF) * part + 0x800080) & 0xFF00FF00;
        return even | odd;
    }

    int inside(int at, int size) const {
        if (!tiled_) return std::clamp(at, 0, size - 1);
        const int rest = at % size;
        return rest < 0 ? rest + size : rest;
    }
    int column(int x) const { return inside(x, picture_.width); }
    const uint32_t* line(int y) const {
        return reinterpret_cast<const uint32_t*>(picture_.data + inside(y, picture_.height) * picture_.stride);
    }

    const uint32_t* plainRow(int x, int y, int count) {
        const uint32_t* const from = line(y);
        if (x >= 0 && x + count <= picture_.width) return from + x;
        uint32_t* to = room(count);
        for (int i = 0; i < count; ++i) to[i] = from[column(x + i)];
        return to;
    }

    // A row that doesn't slope in the picture: its two lines are mixed once, then read along.
    void straightRow(uint32_t* to, int64_t u, int64_t du, int64_t v, int count) {
        const auto [first, last] = std::minmax({whole(u), whole(u + du * (count - 1))});
        const int length = last - first + 2;
        if (mixed_.size() < static_cast<size_t>(length) * 3) mixed_.resize(static_cast<size_t>(length) * 3);
        const uint32_t *upper = line(whole(v)), *lower = line(whole(v) + 1);
        if (first >= 0 && first + length <= picture_.width) {
            upper += first;
            lower += first;
        } else {
            uint32_t* const copies = mixed_.data() + length;
            for (int i = 0; i < length; ++i) {
                copies[i] = upper[column(first + i)];
                copies[length + i] = lower[column(first + i)];
            }
            upper = copies;
            lower = copies + length;
        }
        mixRows(mixed_.data(), upper, lower, length, part(v));
        u -= int64_t(first) << 32;
        for (int i = 0; i < count; ++i, u += du) {
            const uint32_t* const pair = mixed_.data() + whole(u);
            to[i] = mixed(pair[0], pair[1], part(u));
        }
    }

    PixelView picture_;
    Affine toPicture_;
    bool tiled_, smooth_, plain_;
    std::vector<uint32_t> mixed_;
};

}  // namespace

std::unique_ptr<Ink> solidInk(Colour colour) { return std::make_unique<SolidInk>(multiplied(colour, 1)); }

std::unique_ptr<Ink> gradientInk(const Brush& brush, const Affine& toPixels, double alpha) {
    if (brush.stops.empty() || toPixels.determinant() == 0) return std::make_unique<SolidInk>(0);
    const Affine back = toPixels.inverted();
    if (brush.kind == Brush::Radial) {
        if (!(brush.rx > kSmallest && brush.ry > kSmallest)) {  // all of it lies outside the rim
            return std::make_unique<SolidInk>(Ramp(brush, 0, alpha).before());
        }
        const Affine toCircle =
            Affine{1 / brush.rx, 0, 0, 1 / brush.ry, -brush.from.x / brush.rx, -brush.from.y / brush.ry} * back;
        const double pixels = 1 / std::max(std::hypot(toCircle.a, toCircle.b), std::hypot(toCircle.c, toCircle.d));
        return std::make_unique<RadialInk>(Ramp(brush, pixels, alpha), toCircle);
    }
    const Point way = {brush.to.x - brush.from.x, brush.to.y - brush.from.y};
    const double square = way.x * way.x + way.y * way.y;
    if (!(square > kSmallest * kSmallest)) return std::make_unique<SolidInk>(Ramp(brush, 0, alpha).after());
    const auto along = [&](double x, double y) { return (x * way.x + y * way.y) / square; };
    const double dx = along(back.a, back.b), dy = along(back.c, back.d);
    return std::make_unique<LinearInk>(Ramp(brush, 1 / std::hypot(dx, dy), alpha), dx, dy,
                                       along(back.tx - brush.from.x, back.ty - brush.from.y));
}

std::unique_ptr<Ink> pictureInk(const PixelView& picture, const Affine& toPixels, bool tiled, bool smooth) {
    if (picture.width < 1 || picture.height < 1 || toPixels.determinant() == 0) return std::make_unique<SolidInk>(0);
    return std::make_unique<PictureInk>(picture, toPixels.inverted(), tiled, smooth);
}

}  // namespace platform
