/*
 * Compares filters that look at a pixel's surroundings with plain loops that recompute each tested
 * pixel from the source. The kernels for oil paint and denoising work in place, so those tests
 * copy the source first and read the expected values from the untouched original. The loops define
 * the exact behaviour at borders, on ties and for alpha, and a faster kernel has to reproduce it.
 */
#include "imaging/kernels/neighbours.h"

#include <cmath>

#include <gtest/gtest.h>

#include "imaging/kernels/denoise.h"
#include "tests/imaging/kernels/images.h"

TEST(Edges, AsPixelByPixel) {
    for (const LPixelType type : {PixelBGRA32, PixelBGR24})
        for (const LSize size : {LSize{40, 9}, LSize{3, 3}, LSize{17, 30}}) {
            // The sizes include 3 x 3, the smallest with an inner pixel. With 2 columns there is
            // none, and DetectEdges has to fail, as checked at the end.
            const LImageBuffer source = Noise(type, size.width, size.height, false);
            LImageBuffer edges;
            ASSERT_TRUE(DetectEdges(edges, source));
            const int bytes = BitsPerPixel(type) / 8;
            for (int y = 0; y < size.height; ++y)
                for (int x = 0; x < size.width; ++x)
                    for (int i = 0; i < bytes; ++i) {
                        // Border pixels repeat the result of the nearest inner pixel, since the 3
                        // x 3 window must lie within the image: x = 0 is computed at column 1.
                        const int cx = std::clamp(x, 1, size.width - 2), cy = std::clamp(y, 1, size.height - 2);
                        const auto at = [&](int dx, int dy) { return int{source.Row(cy + dy)[(cx + dx) * bytes + i]}; };
                        const int down = at(-1, 1) + 2 * at(0, 1) + at(1, 1) - at(-1, -1) - 2 * at(0, -1) - at(1, -1);
                        const int right = at(1, -1) + 2 * at(1, 0) + at(1, 1) - at(-1, -1) - 2 * at(-1, 0) - at(-1, 1);
                        // Alpha isn't filtered. It comes from the pixel itself at x, y, not from
                        // the clamped position. For colours, the two gradients are added as
                        // absolute values and capped at 255.
                        const int wanted =
                            i == 3 ? source.Row(y)[x * 4 + 3] : std::min(std::abs(down) + std::abs(right), 255);
                        ASSERT_EQ(edges.Row(y)[x * bytes + i], wanted) << x << ", " << y;
                    }
        }
    LImageBuffer target;
    EXPECT_FALSE(DetectEdges(target, Noise(PixelBGRA32, 2, 9)));
}

TEST(Edges, MixesTwoDistances) {
    const LImageBuffer source = Noise(PixelBGRA32, 20, 20);
    LImageBuffer near, between, far;
    // A distance between whole numbers blends the results of its neighbours: 2.25 is three
    // quarters of 2 and one quarter of 3. The tolerance of 1 leaves room for rounding.
    ASSERT_TRUE(DetectEdges(near, source, 2) && DetectEdges(between, source, 2.25) && DetectEdges(far, source, 3));
    for (int y = 0; y < 20; ++y) {
        for (int i = 0; i < 80; ++i) {
            EXPECT_NEAR(between.Row(y)[i], 0.75 * near.Row(y)[i] + 0.25 * far.Row(y)[i], 1) << i << ", " << y;
        }
    }
}

TEST(OilPaint, AsPixelByPixel) {
    // Few colours, so that brightnesses repeat.
    const auto color = [](int x, int y) {
        return 0xC0000000 | static_cast<uint32_t>((x * 7 + y * 13) % 5 * 50) << 16 |
               static_cast<uint32_t>(x * y % 3 * 90);
    };
    // The last number is the reach the kernel should really use: 99 is cut to 21, and 0 is raised
    // to 3. In the 50 x 9 image the window is taller than the image.
    for (const auto& [size, radius, reach] :
         {std::tuple{LSize{31, 20}, 3, 3}, {LSize{50, 9}, 99, 21}, {LSize{4, 50}, 0, 3}}) {
        const LImageBuffer source = MakeTestImage(size.width, size.height, color);
        LImageBuffer image;
        image.CopyFrom(source);
        ASSERT_EQ(OilPaintImage(plainTask, image, radius), LResult::Done);
        for (int y = 0; y < size.height; ++y)
            for (int x = 0; x < size.width; ++x) {
                uint32_t counts[256] = {}, reds[256] = {};
                for (int j = std::max(0, y - reach); j <= std::min(size.height - 1, y + reach); ++j)
                    for (int i = std::max(0, x - reach); i <= std::min(size.width - 1, x + reach); ++i) {
                        const uint32_t p = PixelAt(source, i, j), red = p >> 16 & 255;
                        // Green is 0 in these images, so its share is left out. Red 200 and blue
                        // 180 give (15200 + 4500) >> 8 = 76.
                        const uint32_t brightness = (red * 76 + (p & 255) * 25) >> 8;
                        ++counts[brightness], reds[brightness] += red;
                    }
                // max_element returns the first of equal maxima, so on a tie the darkest
                // brightness wins. The result is the mean red of the pixels with that brightness,
                // not of the whole window.
                const auto most = std::max_element(counts, counts + 256) - counts;
                ASSERT_EQ(PixelAt(image, x, y) >> 16 & 255, reds[most] / counts[most]) << x << ", " << y;
                ASSERT_EQ(PixelAt(image, x, y) >> 24, 0xC0u);
            }
    }
}

TEST(Denoise, AsPixelByPixel) {
    for (const LSize size : {LSize{290, 13}, LSize{14, 80}}) {
        const LImageBuffer source = MakeTestImage(size.width, size.height, [](int x, int y) {
            // Stripes 9 pixels wide alternate between 60 to 90 and 150 to 180, so that similar and
            // very different surroundings both lie within reach.
            const uint32_t noise = static_cast<uint32_t>(x * 7919 + y * 104729) % 31;
            return 0x80000000 | (x / 9 % 2 ? 60 + noise : 180 - noise) * 0x010101;
        });
        LImageBuffer image;
        image.CopyFrom(source);
        const LDenoiseParams params = {0.06f, 2};
        ASSERT_EQ(DenoiseNonLocalMeans(plainTask, image, params), LResult::Done);

        const auto grey = [&](int x, int y) { return (PixelAt(source, x, y) & 255) / 255.0; };
        // Compares the surroundings of x, y with those of x + dx, y + dy.
        const auto weight = [&](int x, int y, int dx, int dy) {
            double distance = 0;
            // The 7 x 7 surroundings are cut so that both the pixel and its partner at dx, dy stay
            // inside. This needs dx and dy of at least 0.
            for (int j = std::max(0, y - 3); j <= std::min(size.height - 1 - dy, y + 3); ++j)
                for (int i = std::max(0, x - 3); i <= std::min(size.width - 1 - dx, x + 3); ++i)
                    distance += 3 * std::pow(grey(i, j) - grey(i + dx, j + dy), 2);
            const double decay = std::pow(params.strength * params.spread, 2);
            // Differences up to 2 * 0.06 * 0.06 = 0.0072 count as noise and get the full weight of
            // 1. A single pixel that is 10 levels off gives 3 * (10 / 255)^2, about 0.0046, and
            // stays below that.
            return std::exp(-std::max(0.0, distance - 2 * params.strength * params.strength) / decay);
        };
        for (int y = 0; y < size.height; y += 3)
            for (int x = 0; x < size.width; x += 3) {
                // The pixel itself takes part with weight 1, so the division by weights is safe
                // from 0.
                double sum = grey(x, y), weights = 1;
                for (int dy = 0; dy <= 10; ++dy)
                    for (int dx = 0; dx <= 10; ++dx) {
                        if (dx == 0 && dy == 0) continue;
                        if (x + dx < size.width && y + dy < size.height) {
                            const double w = weight(x, y, dx, dy);
                            sum += w * grey(x + dx, y + dy), weights += w;
                        }
                        if (x >= dx && y >= dy) {
                            // The partner on the opposite side uses the same comparison, started
                            // from the other end. Partners thus lie below and to the right or
                            // above and to the left; the two other quarters take no part.
                            const double w = weight(x - dx, y - dy, dx, dy);
                            sum += w * grey(x - dx, y - dy), weights += w;
                        }
                    }
                ASSERT_NEAR(PixelAt(image, x, y) & 255, sum / weights * 255, 0.6) << x << ", " << y;
                ASSERT_EQ(PixelAt(image, x, y) >> 24, 0x80u);
            }
    }
}

TEST(Denoise, SmallAndFlatImagesStay) {
    // Noise 11 pixels wide has to come back unchanged. In the flat image the mean of equal values
    // must round to exactly 127, 128 and 129.
    for (const LSize size : {LSize{11, 100}, LSize{300, 70}}) {
        const LImageBuffer source = size.width == 11 ? Noise(PixelBGRA32, 11, 100)
                                                     : MakeTestImage(300, 70, [](int, int) { return 0xFF7F8081u; });
        LImageBuffer image;
        image.CopyFrom(source);
        ASSERT_EQ(DenoiseNonLocalMeans(plainTask, image, {0.1f, 1}), LResult::Done);
        for (int y = 0; y < size.height; ++y)
            for (int x = 0; x < size.width; ++x) ASSERT_EQ(PixelAt(image, x, y), PixelAt(source, x, y));
    }
}
