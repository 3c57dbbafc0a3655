/*
 * Makes the colours that shapes are filled with, one row of premultiplied pixels at a time. The
 * factories at the end look at the brush or picture and its matrix and choose the simplest Ink
 * that can draw it; cases without a usable shape fall back to a single colour. Gradients look
 * their colours up in a Ramp built beforehand, while pictures are copied, or sampled with
 * positions in fixed point. A row usually lies in the ink's own buffer, so the next call to row()
 * may overwrite it.
 */
#include "platform/src/ink.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

#include "corelib/base/vectorized.h"
#include "platform/src/blend.h"

namespace platform {

namespace {

constexpr int64_t kOne = int64_t(1) << 32;  // positions count in parts of this, so that sums have no rounding
constexpr double kSmallest = 1e-6;          // length of a gradient
// In fixed point these are 2^61 and 2^45, so for pixels up to 2^17 the sum stays below 2^61 + 2^62
// and fits 64 bits.
constexpr double kMostStart = 1 << 29, kMostPace = 1 << 13;  // keep start + pace x pixel in 64 bits

int64_t toFixed(double value, double most) {
    // Clamps before scaling, because llround has no defined result for what 64 bits cannot hold.
    // NaN would pass through the clamp and is caught first.
    return std::isnan(value) ? 0 : std::llround(std::clamp(value, -most, most) * kOne);
}

// Out-of-range values are clamped and NaN counts as 0. Since each colour is at most a before
// rounding, no byte exceeds the alpha byte, which blending relies on. Full red at alpha 0.5 gives
// 128 for both alpha and red.
uint32_t multiplied(const Colour& c, double alpha) {
    const auto part = [](double value) { return value > 0 ? std::min(value, 1.0) : 0.0; };
    const double a = part(part(c.a) * alpha) * 255;
    const auto byte = [&](float value) { return static_cast<uint32_t>(part(value) * a + 0.5); };
    return static_cast<uint32_t>(a + 0.5) << 24 | byte(c.r) << 16 | byte(c.g) << 8 | byte(c.b);
}

int within(int at, int size, bool tiled) {
    if (!tiled) return std::clamp(at, 0, size - 1);
    // The remainder takes the sign of at: -1 in a width of 10 leaves -1, which becomes 9. size
    // must be at least 1.
    const int rest = at % size;
    return rest < 0 ? rest + size : rest;
}

class SolidInk : public Ink {
public:
    explicit SolidInk(uint32_t colour) : colour_(colour) {}

    const uint32_t* row(int, int, int count) override {
        uint32_t* colours = room(count);
        // Fills only when a row is longer than those before. This needs room() to leave the
        // earlier colours in place, and nobody else to write to the buffer.
        if (count > filled_) std::fill_n(colours, filled_ = count, colour_);
        return colours;
    }

    bool opaque() const override { return colour_ >> 24 == 255; }

private:
    uint32_t colour_;
    int filled_ = 0;
};

// A colour on its way from one stop to the next.
struct Channels {
    float r, g, b, a;
};

// `count` steps, `pace` apart, of which the first lies at `at` between the two. straight: multiply by the alpha.
L_VECTORIZED void fillRamp(uint32_t* to, int count, float at, float pace, const Channels& from, const Channels& with,
                           bool straight) {
    // Halfway from opaque red to transparent blue, straight mixing gives alpha 128 with red 64 and
    // blue 64. With colours multiplied beforehand it gives red 128 and no blue.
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
    // Needs at least one stop, since front() and back() are read. Stops may come unsorted or
    // outside 0 to 1.
    Ramp(const Brush& brush, double lengthInPixels, double alpha) {
        std::vector<Brush::Stop> stops = brush.stops;
        for (Brush::Stop& stop : stops) stop.at = stop.at > 0 ? std::min(stop.at, 1.0) : 0;
        // A stable sort keeps stops at the same place in their given order, which decides the
        // colours on the two sides of a hard edge.
        std::stable_sort(stops.begin(), stops.end(), [](auto& a, auto& b) { return a.at < b.at; });

        const auto steps = static_cast<uint32_t>(std::clamp(lengthInPixels, 64.0, 2048.0));
        // Rounds up to a power of two, so that a shift can find the step: a length of 100 gives
        // bit_width(99) = 7, which makes 128 steps.
        bits_ = std::bit_width(steps - 1);
        const int count = 1 << bits_;
        // The two extra entries are the colours before 0 and after 1. The pointer from colours()
        // starts behind the first, so the indices -1 and count are valid.
        colours_.resize(static_cast<size_t>(count) + 2);
        colours_.front() = multiplied(stops.front().colour, alpha);
        colours_.back() = multiplied(stops.back().colour, alpha);
        // Colours between opaque stops are opaque too, so checking the stops is enough.
        opaque_ =
            std::all_of(stops.begin(), stops.end(), [&](auto& s) { return multiplied(s.colour, alpha) >> 24 == 255; });

        const auto channels = [&](const Colour& c) {
            const auto part = [](double value) { return value > 0 ? std::min(value, 1.0) : 0.0; };
            const double a = part(part(c.a) * alpha), k = brush.premultiplied ? a : 1;
            const auto scaled = [](double value) { return static_cast<float>(value * 255); };
            return Channels{scaled(part(c.r) * k), scaled(part(c.g) * k), scaled(part(c.b) * k), scaled(a)};
        };
        // The first step whose centre lies at or behind the place. With 64 steps, 0.5 gives
        // ceil(31.5) = 32; 0 gives 0 and 1 gives 64, so the fills stay inside the ramp.
        const auto firstStep = [&](double at) { return static_cast<int>(std::ceil(at * count - 0.5)); };
        uint32_t* const to = colours_.data() + 1;
        std::fill(to, to + firstStep(stops.front().at), colours_.front());
        std::fill(to + firstStep(stops.back().at), to + count, colours_.back());
        for (size_t i = 1; i < stops.size(); ++i) {
            const double from = stops[i - 1].at, length = stops[i].at - from;
            const int first = firstStep(from), steps = firstStep(stops[i].at) - first;
            // Stops at the same place have no steps between them, so this also keeps the divisions
            // by length away from zero.
            if (steps < 1) continue;
            fillRamp(to + first, steps, static_cast<float>(((first + 0.5) / count - from) / length),
                     static_cast<float>(1 / (count * length)), channels(stops[i - 1].colour), channels(stops[i].colour),
                     !brush.premultiplied);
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
        // The colour does not change along the row. firstBeyond() would divide by zero here.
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
        // Between enters and leaves the position is within 0 to kOne - 1, so its low 32 bits are
        // all of it. Unsigned wrapping makes a negative pace work as well.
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
        // Divides rounding up: from -10 at a pace of 4 the way is 10, and (10 + 3) / 4 = 3 is the
        // first pixel at or past 0, at 2.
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
        // Outside, and for NaN, the product is exactly -1, as scale is a power of two, and the
        // result is -1. With 128 steps, a quarter of the radius from the centre gives 0.75 * 128 =
        // 96.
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
        // Both ends of the index range are used: -1 outside the rim reads the colour before the
        // ramp, and the exact centre gives the step count, which reads the colour behind it.
        for (int i = 0; i < count; ++i) to[i] = colours[steps_[static_cast<size_t>(i)]];
        return to;
    }
    bool opaque() const override { return ramp_.opaque(); }

private:
    Ramp ramp_;
    Affine toCircle_;
    std::vector<int> steps_;
};

// Draws a picture shifted by whole pixels, so no colours are mixed. Only a view is held: the
// pixels must stay valid for as long as the ink and its rows are used.
class MovedPictureInk : public Ink {
public:
    MovedPictureInk(const PixelView& picture, int dx, int dy, bool tiled)
        : picture_(picture), dx_(dx), dy_(dy), tiled_(tiled) {}

    const uint32_t* row(int x, int y, int count) override {
        const int width = picture_.width, pixelBytes = picture_.layout == PixelView::Bgr ? 3 : 4;
        const uint8_t* const line = picture_.data + within(y + dy_, picture_.height, tiled_) * picture_.stride;
        const int first = x + dx_;
        if (first >= 0 && first + count <= width) {
            const uint8_t* const from = line + first * pixelBytes;
            if (picture_.layout == PixelView::BgraPremultiplied && reinterpret_cast<uintptr_t>(from) % 4 == 0) {
                // Hands out the picture's own memory without copying. This needs finished 32-bit
                // pixels at an aligned address.
                return reinterpret_cast<const uint32_t*>(from);
            }
            loadRow(room(count), from, count, picture_.layout);
            return room(count);
        }
        uint32_t* const to = room(count);
        // Where a row crosses the picture's border, pixels are fetched singly, each repeated from
        // the edge or wrapped around.
        for (int i = 0; i < count; ++i) {
            loadRow(to + i, line + within(first + i, width, tiled_) * pixelBytes, 1, picture_.layout);
        }
        return to;
    }
    // loadRow() sets alpha to 255 for these two layouts.
    bool opaque() const override { return picture_.layout == PixelView::Bgrx || picture_.layout == PixelView::Bgr; }

private:
    PixelView picture_;
    int dx_, dy_;
    bool tiled_;
};

// Samples a picture through any invertible matrix. Rows are read directly as 32-bit words and
// never go through loadRow(), so the picture has to be premultiplied and aligned already.
class PictureInk : public Ink {
public:
    PictureInk(const PixelView& picture, const Affine& toPicture, bool tiled, bool smooth)
        : picture_(picture), toPicture_(toPicture), tiled_(tiled), smooth_(smooth) {}

    const uint32_t* row(int x, int y, int count) override {
        const Point start = toPicture_ * Point{0.5, y + 0.5};
        // After this shift the whole part names the left or upper pixel of a pair, and the
        // fraction says how far to go to the next. Position 3.5, the centre of pixel 3, becomes
        // 3.0 and gives that pixel alone; 4.0 becomes 3.5 and mixes 3 and 4 equally.
        const double half = smooth_ ? 0.5 : 0;  // colours are mixed between the centres of pixels
        const int64_t du = toFixed(toPicture_.a, kMostPace), dv = toFixed(toPicture_.b, kMostPace);
        int64_t u = toFixed(start.x - half, kMostStart) + du * x;
        int64_t v = toFixed(start.y - half, kMostStart) + dv * x;
        uint32_t* const to = room(count);
        // Chunks keep the helper arrays small enough for the stack and let the border test be made
        // for 64 pixels at once.
        for (int i = 0; i < count; i += kChunk) {
            const int length = std::min(kChunk, count - i);
            if (!smooth_) {
                for (int k = 0; k < length; ++k) to[i + k] = line(whole(v + dv * k))[column(whole(u + du * k))];
            } else if (dv == 0) {
                mixAlong(to + i, u, du, v, length);
            } else {
                mixAcross(to + i, u, du, v, dv, length);
            }
            u += du * length;
            v += dv * length;
        }
        return to;
    }

private:
    static constexpr int kChunk = 64;

    // The shift rounds down for negative positions too: -0.25 becomes -1, with a part of 192 of
    // 256.
    static int whole(int64_t fixed) { return static_cast<int>(fixed >> 32); }
    static uint32_t part(int64_t fixed) { return static_cast<uint32_t>(fixed >> 24) & 255; }

    int column(int x) const { return within(x, picture_.width, tiled_); }
    const uint32_t* line(int y) const {
        const auto* const from = picture_.data + within(y, picture_.height, tiled_) * picture_.stride;
        return reinterpret_cast<const uint32_t*>(from);
    }
    // Each position also reads its right or lower neighbour, so the last one must leave room for
    // one more.
    bool holds(int first, int last, int size) const { return first >= 0 && last + 1 < size; }

    // Along a line of the picture, or rather between two: they are mixed first.
    void mixAlong(uint32_t* to, int64_t u, int64_t du, int64_t v, int count) {
        const auto [first, last] = std::minmax({whole(u), whole(u + du * (count - 1))});
        const int length = last - first + 2;
        const auto size = static_cast<size_t>(length);
        // The four buffers grow together, so the size of one speaks for them all.
        if (mixed_.size() < size) {
            for (auto* row : {&mixed_, &upper_, &lower_, &parts_}) row->resize(size);
        }
        const uint32_t *upper = line(whole(v)), *lower = line(whole(v) + 1);
        // Only columns need this test, because line() has already brought both lines into the
        // picture.
        if (holds(first, last, picture_.width)) {
            upper += first;
            lower += first;
        } else {
            for (int i = 0; i < length; ++i) {
                upper_[static_cast<size_t>(i)] = upper[column(first + i)];
                lower_[static_cast<size_t>(i)] = lower[column(first + i)];
            }
            upper = upper_.data();
            lower = lower_.data();
        }
        std::fill_n(parts_.begin(), size, part(v));
        mixRows(mixed_.data(), upper, lower, parts_.data(), length);

        uint32_t left[kChunk], right[kChunk], parts[kChunk];
        // mixed_ starts at column first, so positions are counted from there.
        u -= int64_t(first) << 32;
        for (int i = 0; i < count; ++i, u += du) {
            const uint32_t* const pair = mixed_.data() + whole(u);
            left[i] = pair[0];
            right[i] = pair[1];
            parts[i] = part(u);
        }
        mixRows(to, left, right, parts, count);
    }

    void mixAcross(uint32_t* to, int64_t u, int64_t du, int64_t v, int64_t dv, int count) const {
        uint32_t corners[4][kChunk], across[kChunk], down[kChunk];
        // Positions change evenly, so the two ends of the chunk bound those between, and one test
        // allows the direct reads below.
        const auto [left, right] = std::minmax({whole(u), whole(u + du * (count - 1))});
        const auto [top, bottom] = std::minmax({whole(v), whole(v + dv * (count - 1))});
        const bool inside = holds(left, right, picture_.width) && holds(top, bottom, picture_.height);
        for (int i = 0; i < count; ++i, u += du, v += dv) {
            const int x = whole(u), y = whole(v);
            if (inside) {
                const uint8_t* const from = picture_.data + y * picture_.stride + x * 4;
                std::memcpy(&corners[0][i], from, 4);
                std::memcpy(&corners[1][i], from + 4, 4);
                std::memcpy(&corners[2][i], from + picture_.stride, 4);
                std::memcpy(&corners[3][i], from + picture_.stride + 4, 4);
            } else {
                // Corners are numbered left to right, then down: k % 2 steps right and k / 2 steps
                // down.
                for (int k = 0; k < 4; ++k) corners[k][i] = line(y + k / 2)[column(x + k % 2)];
            }
            across[i] = part(u);
            down[i] = part(v);
        }
        // Each pair is mixed into its own left corner, so mixRows() has to allow a target that is
        // also its first source.
        mixRows(corners[0], corners[0], corners[1], across, count);
        mixRows(corners[2], corners[2], corners[3], across, count);
        mixRows(to, corners[0], corners[2], down, count);
    }

    PixelView picture_;
    Affine toPicture_;
    bool tiled_, smooth_;
    std::vector<uint32_t> mixed_, upper_, lower_, parts_;
};

}  // namespace

std::unique_ptr<Ink> solidInk(Colour colour) { return std::make_unique<SolidInk>(multiplied(colour, 1)); }

std::unique_ptr<Ink> gradientInk(const Brush& brush, const Affine& toPixels, double alpha) {
    // A matrix without an inverse squeezes the shape to nothing, so a transparent colour is
    // enough. The test also keeps inverted() from dividing by zero.
    if (brush.stops.empty() || toPixels.determinant() == 0) return std::make_unique<SolidInk>(0);
    const Affine back = toPixels.inverted();
    if (brush.kind == Brush::Radial) {
        // Written with the negation so that NaN radii land here too.
        if (!(brush.rx > kSmallest && brush.ry > kSmallest)) {  // all of it lies outside the rim
            return std::make_unique<SolidInk>(Ramp(brush, 0, alpha).before());
        }
        const Affine toCircle =
            Affine{1 / brush.rx, 0, 0, 1 / brush.ry, -brush.from.x / brush.rx, -brush.from.y / brush.ry} * back;
        // A step of one pixel moves this far in the unit circle, so the inverse is a radius in
        // pixels. A radius of 100 without scaling gives 100, and so a ramp of 128 steps.
        const double pixels = 1 / std::max(std::hypot(toCircle.a, toCircle.b), std::hypot(toCircle.c, toCircle.d));
        return std::make_unique<RadialInk>(Ramp(brush, pixels, alpha), toCircle);
    }
    const Point way = {brush.to.x - brush.from.x, brush.to.y - brush.from.y};
    const double square = way.x * way.x + way.y * way.y;
    // Start and end coincide, so the whole plane counts as lying behind the end.
    if (!(square > kSmallest * kSmallest)) return std::make_unique<SolidInk>(Ramp(brush, 0, alpha).after());
    // Projects onto the gradient's direction, with 0 at from and 1 at to. From (0, 0) to (200, 0)
    // without scaling, dx is 200 / 40000 = 0.005, and 1 / 0.005 = 200 pixels give 256 steps.
    const auto along = [&](double x, double y) { return (x * way.x + y * way.y) / square; };
    const double dx = along(back.a, back.b), dy = along(back.c, back.d);
    return std::make_unique<LinearInk>(Ramp(brush, 1 / std::hypot(dx, dy), alpha), dx, dy,
                                       along(back.tx - brush.from.x, back.ty - brush.from.y));
}

std::unique_ptr<Ink> pictureInk(const PixelView& picture, const Affine& toPixels, bool tiled, bool smooth) {
    if (picture.width < 1 || picture.height < 1 || toPixels.determinant() == 0) return std::make_unique<SolidInk>(0);
    // For whole shifts smooth makes no difference: pixel centres fall on pixel centres.
    if (isMove(toPixels)) {
        return std::make_unique<MovedPictureInk>(picture, -static_cast<int>(toPixels.tx),
                                                 -static_cast<int>(toPixels.ty), tiled);
    }
    return std::make_unique<PictureInk>(picture, toPixels.inverted(), tiled, smooth);
}

bool isMove(const Affine& m) {
    // The limit keeps the later cast to int in range and also rejects infinity, which equals its
    // own floor.
    const auto isWhole = [](double value) { return value == std::floor(value) && std::abs(value) < 1e9; };
    return m.a == 1 && m.b == 0 && m.c == 0 && m.d == 1 && isWhole(m.tx) && isWhole(m.ty);
}

}  // namespace platform
