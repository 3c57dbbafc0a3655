/*
 * Checks the lens distortion and the panorama view against the same geometry in double precision.
 * For each target pixel, the tests compute the place in the source it should show, then compare
 * colours there. The lens test uses smooth waves and interpolates, while the panorama test writes
 * the column and row into the colours, so that a target pixel tells which source pixel it came
 * from.
 */
#include "imaging/kernels/remap.h"

#include <cmath>
#include <numbers>

#include <gtest/gtest.h>

#include "tests/imaging/kernels/images.h"

namespace {

LImageBuffer Waves(int width, int height) {
    return MakeTestImage(width, height, [](int x, int y) {
        const auto wave = [&](double phase) {
            // Values stay within 27.5 and 227.5, so the cast can't overflow, and slow changes keep
            // small errors of position within the tolerance.
            return static_cast<uint32_t>(127.5 + 100 * std::sin(x * 0.11 + phase) * std::cos(y * 0.07 - phase));
        };
        return 0xFF000000 | wave(0) << 16 | wave(1) << 8 | wave(2);
    });
}

}  // namespace

TEST(Lens, AsInDoublePrecision) {
    const struct {
        float strength, scale;
        LSize size;
    } cases[] = {
        {1, 1, {161, 90}}, {-1.5f, 1, {90, 161}}, {0.3f, 2, {64, 64}}, {-3, 1.7f, {200, 11}}, {8, 0.5f, {5, 5}}};
    for (const auto& c : cases) {
        const auto [width, height] = c.size;
        const LImageBuffer source = Waves(width, height);
        LImageBuffer target;
        // The second pair of parentheses is needed: the macro would split its argument at the
        // comma between the braces.
        ASSERT_TRUE((LLensDistortion{c.strength, c.scale}.Apply(target, source)));
        const int cx = width / 2, cy = height / 2;
        // Both values are negative for a negative strength. The sign drops out later, as atan(r) /
        // r is the same for r and -r.
        const double d = std::hypot(width, height) / c.strength, corner = std::hypot(cx, cy) / d;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                const double dx = x - cx, dy = y - cy;
                double r = std::sqrt((dx * dx + dy * dy) / 2) / d;
                if (c.strength < 0) r = (corner - std::sqrt(corner * corner - r * r)) / 2 + std::abs(r);
                // The middle would give 0 / 0, hence the 1. For strength 1 at 161 x 90, the pixel
                // 80 left of the middle has r = 0.307 and part = 0.970, so it shows column 80 -
                // 77.6 = 2.4.
                const double part = r == 0 ? 1 : std::atan(r) / r * 1, sx = dx * part * c.scale + cx,
                             sy = dy * part * c.scale + cy;
                const int x0 = static_cast<int>(std::floor(sx)), y0 = static_cast<int>(std::floor(sy));
                // Distance to the nearest edge of the source, negative outside, where the target
                // has to be fully transparent.
                const double slack = std::min({sx, sy, width - 1 - sx, height - 1 - sy});
                if (std::abs(slack) < 0.01) continue;  // exactly at the edge both answers are right
                if (slack < 0) {
                    ASSERT_EQ(PixelAt(target, x, y), 0u) << c.strength << ": " << x << ", " << y;
                    continue;
                }
                const double right = sx - x0, down = sy - y0;
                const auto at = [&](int i, int j) {
                    return Channel(PixelAt(source, std::min(x0 + i, width - 1), std::min(y0 + j, height - 1)), 8);
                };
                const double green = (at(0, 0) * (1 - right) + at(1, 0) * right) * (1 - down) +
                                     (at(0, 1) * (1 - right) + at(1, 1) * right) * down;
                ASSERT_NEAR(Channel(PixelAt(target, x, y), 8), green, 1.5) << c.strength << ": " << x << ", " << y;
            }
    }
}

TEST(Lens, OtherImages) {
    LImageBuffer target, yuv(PixelYUV420P, 6, 4);
    yuv.Fill(0xFFFFFFFF);
    ASSERT_TRUE((LLensDistortion{1, 1}.Apply(target, yuv)));
    EXPECT_EQ(PixelAt(target, 3, 2), 0xFFFFFFFF);
    // With a strength this close to 0 the scale is ignored too: a scale of 5 would move the corner
    // to (0 - 3) * 5 + 3 = -12, outside the image.
    ASSERT_TRUE((LLensDistortion{1e-8f, 5}.Apply(yuv, yuv))) << "a copy";
    EXPECT_EQ(PixelAt(yuv, 0, 0), 0xFFFFFFFF);
    EXPECT_FALSE((LLensDistortion{1, 1}.Apply(target, LImageBuffer())));
    EXPECT_FALSE((LLensDistortion{1e30f, 1}.Apply(target, yuv)));
}

TEST(Panorama, AsInDoublePrecision) {
    const LImageBuffer source = MakeTestImage(400, 200, [](int x, int y) { return 0xFF000000u | x << 8 | (y & 255); });
    for (const LPanoramaView view : {LPanoramaView{0, 0}, {180, 0}, {35, 60}, {-90, -90}, {725, 90}}) {
        LImageBuffer target(PixelBGRA32, 121, 80);
        ASSERT_TRUE(MapPanoramaView(target, source, view));
        const double a = view.horizontal * std::numbers::pi / 180, b = view.vertical * std::numbers::pi / 180;
        for (int y = 0; y < 80; ++y)
            for (int x = 0; x < 121; ++x) {
                // The view spans -2 to 2 across and -1 to 1 down on a plane at distance 1, which
                // is 90 degrees from top to bottom. The ray u, v, 1 is tilted by b, then turned by
                // a.
                const double u = (2.0 * x / 121 - 1) * 2, v = 2.0 * y / 80 - 1;
                const double rx = std::cos(a) * u + std::sin(a) * (std::sin(b) * v + std::cos(b));
                const double ry = std::cos(b) * v - std::sin(b);
                const double rz = std::cos(a) * (std::sin(b) * v + std::cos(b)) - std::sin(a) * u;
                const double column = (std::atan2(rx, rz) / (2 * std::numbers::pi) + 0.5) * 400;
                // Turning keeps the length of the ray, so the length before it serves here.
                const double row = (std::asin(ry / std::sqrt(u * u + v * v + 1)) / std::numbers::pi + 0.5) * 200;
                const uint32_t found = PixelAt(target, x, y);
                // At the poles of the panorama all columns are the same.
                ASSERT_NEAR(found & 255, row - 0.5, 0.52) << view.horizontal << ": " << x << ", " << y;
                // Green and red together hold the column, as 399 needs more than 8 bits. Columns
                // wrap around: found 0 for a column of 399.98 gives off = 399.48, in truth 0.52.
                const double off = std::abs((found >> 8 & 0xFFFF) + 0.5 - column);
                if (std::hypot(rx, rz) < 0.01) continue;
                ASSERT_LT(std::min(off, 400 - off), 0.55) << x << ", " << y;
            }
    }
    LImageBuffer nothing;
    EXPECT_FALSE(MapPanoramaView(nothing, source, {}));
    LImageBuffer target(PixelBGRA32, 4, 4);
    EXPECT_FALSE(MapPanoramaView(target, LImageBuffer(), {}));
}
