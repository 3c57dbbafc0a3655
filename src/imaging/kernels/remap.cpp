/*
 * Builds images by asking, for each target pixel, which source position it shows. RemapImage is
 * the common engine: it brings the source to premultiplied BGRA32, has a callback fill the
 * positions of a row, and samples them into a new image that replaces the target only on success.
 * The lens supplies positions from a table of factors, the panorama from a rotated camera.
 * Callbacks run on several threads at once, so they may only read what they share.
 */
#include "imaging/kernels/remap.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <vector>

#include "corelib/base/vectorized.h"
#include "corelib/threads/parallel.h"
#include "imaging/core/plane.h"
#include "imaging/ops/argb.h"
#include "imaging/ops/premultiplied.h"

namespace {

constexpr float kPi = std::numbers::pi_v<float>;

uint32_t FetchNearest(const LPlane& from, float x, float y) {
    // After this shift, cutting off the fraction rounds to the nearest pixel: 2.6 becomes 3.1 and
    // then 3.
    x += 0.5f, y += 0.5f;
    // Comes before the conversion to int, which is undefined for NaN and for values that don't
    // fit. Both fail this test.
    if (!(x >= 0 && y >= 0 && x < static_cast<float>(from.width) && y < static_cast<float>(from.height))) return 0;
    return reinterpret_cast<const uint32_t*>(from.Row(static_cast<int>(y)))[static_cast<int>(x)];
}

// The four source pixels around each position. They are read one by one, and mixed with vectors.
struct Corners {
    // The caller splits rows into pieces of at most this many pixels, so that the arrays have a
    // fixed size and need no allocation.
    static constexpr int kCount = 256;

    void Fetch(const LPlane& from, const float* xs, const float* ys, int count) {
        const auto lastX = static_cast<float>(from.width - 1), lastY = static_cast<float>(from.height - 1);
        for (int i = 0; i < count; ++i) {
            // Positions must lie between the centres of the outermost pixels. Others, and NaN, get
            // transparent corners.
            if (!(xs[i] >= 0 && ys[i] >= 0 && xs[i] <= lastX && ys[i] <= lastY)) {
                topLeft[i] = topRight[i] = bottomLeft[i] = bottomRight[i] = 0;
                right[i] = down[i] = 0;
                continue;
            }
            const int x = static_cast<int>(xs[i]), y = static_cast<int>(ys[i]);
            // In the last column there is no next pixel, so the same one is used twice. Its share
            // is 0 there anyway, but reading further would leave the row.
            const int nextX = x + (x + 1 < from.width);
            const auto* const upper = reinterpret_cast<const uint32_t*>(from.Row(y));
            const auto* const lower = reinterpret_cast<const uint32_t*>(from.Row(y + (y + 1 < from.height)));
            topLeft[i] = upper[x], topRight[i] = upper[nextX];
            bottomLeft[i] = lower[x], bottomRight[i] = lower[nextX];
            right[i] = xs[i] - static_cast<float>(x);
            down[i] = ys[i] - static_cast<float>(y);
        }
    }

    L_VECTORIZED void Mix(uint32_t* to, int count) const {
        // Parts run from 0 to 256, both included: 0.25 becomes 64, and 0.999 becomes 256.
        const auto inParts = [](float part) { return static_cast<uint32_t>(static_cast<int>(part * 256 + 0.5f)); };
        for (int i = 0; i < count; ++i) {
            const uint32_t across = inParts(right[i]);
            const uint32_t upper = MixPremultiplied(topLeft[i], topRight[i], across);
            const uint32_t lower = MixPremultiplied(bottomLeft[i], bottomRight[i], across);
            to[i] = MixPremultiplied(upper, lower, inParts(down[i]));
        }
    }

    uint32_t topLeft[kCount], topRight[kCount], bottomLeft[kCount], bottomRight[kCount];
    float right[kCount], down[kCount];
};

// Exact to 0.00001, and without calls or branches, so that the compiler can vectorize it.
float ArcTangent(float y, float x) {
    const float a = std::abs(x), b = std::abs(y), most = std::max(a, b);
    // The ratio is kept within 0 to 1, the range of the polynomial. If both values are 0, dividing
    // by 1 gives the angle 0.
    const float t = std::min(a, b) / (most > 0 ? most : 1), s = t * t;
    float angle = t * (0.9998660f + s * (-0.3302995f + s * (0.1801410f + s * (-0.0851330f + s * 0.0208351f))));
    // These steps undo the folding, and their order matters. For y = 1 and x = -1 the polynomial
    // gives about 0.785, the second step makes it 2.356, and the sign of y is applied last.
    angle = b > a ? kPi / 2 - angle : angle;
    angle = x < 0 ? kPi - angle : angle;
    return y < 0 ? -angle : angle;
}

// Maps pixels of a view to directions and those to places in the panorama. The picture plane is at
// distance 1 and reaches from -1 to 1 vertically, which is 45 degrees up and down. Its width
// follows the panorama's proportions, not the view's: -2 to 2 for one of 2:1. The sizes are used
// as divisors and must not be 0.
struct Camera {
    Camera(const LPanoramaView& view, LSize image, LSize panorama)
        : width(image.width),
          stepX(2 * static_cast<float>(panorama.width) / static_cast<float>(panorama.height) /
                static_cast<float>(image.width)),
          stepY(2 / static_cast<float>(image.height)),
          columns(static_cast<float>(panorama.width)),
          rows(static_cast<float>(panorama.height)) {
        const float a = static_cast<float>(view.horizontal) * kPi / 180,
                    b = static_cast<float>(view.vertical) * kPi / 180;
        sinA = std::sin(a), cosA = std::cos(a), sinB = std::sin(b), cosB = std::cos(b);
    }

    // The positions in the panorama that the pixels of a row show.
    L_VECTORIZED void PlaceRow(int y, float* toX, float* toY) const {
        const float v = stepY * static_cast<float>(y) - 1;
        for (int i = 0; i < width; ++i) {
            const float u = stepX * (static_cast<float>(i) - static_cast<float>(width) / 2);
            const float ahead = sinB * v + cosB;  // rotated up or down, then sideways
            // `up` grows downwards like the rows of an image, so a positive vertical angle makes
            // it smaller and looks up.
            const float x = cosA * u + sinA * ahead, up = cosB * v - sinB, z = cosA * ahead - sinA * u;
            // Turns -pi to pi into 0 to 1, with 0.5 straight ahead. A horizontal angle of 90 moves
            // the middle of the view to 0.75.
            const float longitude = ArcTangent(x, z) / (2 * kPi) + 0.5f;
            const float latitude = ArcTangent(up, std::sqrt(x * x + z * z)) / kPi + 0.5f;
            const float column = std::floor(longitude * columns);
            toX[i] = column < columns ? column : 0;  // continues on the left side
            // Straight down gives a latitude of 1, which would be one row too far.
            toY[i] = std::clamp(std::floor(latitude * rows), 0.0f, rows - 1);
        }
    }

    int width;
    float stepX, stepY, columns, rows;
    float sinA, cosA, sinB, cosB;
};

}  // namespace

bool RemapImage(LImageBuffer& target, const LImageBuffer& source, LSampling sampling, const LPlaceRow& place) {
    LImageBuffer colors, premultiplied;
    if (!source.HasPixels()) return false;
    if (source.GetType() != PixelBGRA32 && !ConvertToPacked(source, PixelBGRA32, colors)) return false;
    // Colours are mixed premultiplied, so that the hidden colours of transparent pixels don't leak
    // into visible ones.
    const LImageBuffer* const pixels = WithPremultipliedColors(colors.HasPixels() ? colors : source, premultiplied);
    if (!pixels) return false;

    // Only the target's format and size are used, so it needs no pixels yet.
    LImageFormat format = target.GetFormat();
    if (format.GetType() != PixelBGRA32) format = format.WithType(PixelBGRA32);
    LImageBuffer result(format);  // the target may be the source
    if (!result.HasPixels()) return false;
    const LPlane to(result), from(*pixels);
    ParallelRows(to.height, [&](int first, int last) {
        std::vector<float> x(static_cast<size_t>(to.width)), y(x.size());
        Corners corners;
        for (int row = first; row < last; ++row) {
            // Has to fill `to.width` values in both arrays.
            place(row, x.data(), y.data());
            auto* const out = reinterpret_cast<uint32_t*>(to.Row(row));
            if (sampling == LSampling::Nearest) {
                for (int i = 0; i < to.width; ++i) out[i] = FetchNearest(from, x[i], y[i]);
            } else {
                for (int i = 0; i < to.width; i += Corners::kCount) {
                    const int count = std::min(Corners::kCount, to.width - i);
                    corners.Fetch(from, &x[i], &y[i], count);
                    corners.Mix(out + i, count);
                }
            }
        }
    });
    AdoptAlpha(result, LAlpha::Premultiplied);
    target = std::move(result);
    return true;
}

bool LLensDistortion::Apply(LImageBuffer& target, const LImageBuffer& source) const {
    const auto isNothing = [](double value) { return std::abs(value) <= std::numeric_limits<float>::epsilon(); };
    LImageBuffer result;
    // Gives the result the source's size, which RemapImage reads from it later.
    result.Reformat(source.GetFormat().WithType(PixelBGRA32));
    if (isNothing(strength)) {
        const bool copied = source.HasPixels() && result.Create(result.GetFormat()) && result.ConvertFrom(source);
        if (copied) target = std::move(result);
        return copied;
    }
    const int width = source.GetWidth(), height = source.GetHeight(), middleX = width / 2, middleY = height / 2;
    // Carries the sign of `strength`. It comes close to 0 if the strength is huge, and is 0 for an
    // empty source.
    const double size = std::hypot(width, height) / strength;
    if (isNothing(size)) return false;

    // The factor by which source pixels are nearer to the centre, for squared distances at even steps.
    constexpr int kSteps = 4096;
    const double most = static_cast<double>(middleX) * middleX + static_cast<double>(middleY) * middleY;
    // Pixels reach step 4096 at most, in the corner, and interpolation reads the entry after it,
    // hence two more than the steps.
    std::vector<float> nearer(kSteps + 2, 1);
    for (int i = 0; i < kSteps + 2; ++i) {
        const double corner = std::sqrt(most) / size;
        // Half of the squared distance is used, so the root for negative strengths below never
        // gets a negative number. At strength 1 the corner has a radius of about 0.354 and a
        // factor of about 0.96.
        double radius = std::sqrt(most * i / kSteps * 0.5) / size;
        // Here `corner` is negative. In the centre the radius has its full size, so the factor is
        // smallest and the centre is magnified; towards the corners it returns almost to 1.
        if (strength < 0) radius = (corner - std::sqrt(corner * corner - radius * radius)) * 0.5 + std::abs(radius);
        // The factor tends to 1 at a radius of 0, which is the value already there.
        if (radius != 0) nearer[i] = static_cast<float>(std::atan(radius) / radius);
    }
    const float toStep = most > 0 ? static_cast<float>(kSteps / most) : 0;

    const auto place = [&](int y, float* toX, float* toY) {
        const auto dy = static_cast<float>(y - middleY);
        for (int x = 0; x < width; ++x) {
            const auto dx = static_cast<float>(x - middleX);
            // Looking up the squared distance saves a square root for each pixel.
            const float at = (dx * dx + dy * dy) * toStep;
            const int step = static_cast<int>(at);
            const float part = nearer[step] + (nearer[step + 1] - nearer[step]) * (at - static_cast<float>(step));
            toX[x] = dx * part * scale + static_cast<float>(middleX);
            toY[x] = dy * part * scale + static_cast<float>(middleY);
        }
    };
    if (!RemapImage(result, source, sampling, place)) return false;
    target = std::move(result);
    return true;
}

bool MapPanoramaView(LImageBuffer& target, const LImageBuffer& source, const LPanoramaView& view) {
    // Checked here because Camera divides by these sizes before RemapImage could reject them.
    if (!source.HasPixels() || target.GetWidth() <= 0 || target.GetHeight() <= 0) return false;
    const Camera camera(view, target.GetSize(), source.GetSize());
    // PlaceRow returns whole positions, so there is nothing to interpolate.
    return RemapImage(target, source, LSampling::Nearest,
                      [&](int y, float* toX, float* toY) { camera.PlaceRow(y, toX, toY); });
}
