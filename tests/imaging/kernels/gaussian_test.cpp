/*
 * Compares the Gaussian filters with a slow model that works on one line at a time. The kernel is
 * a weighted sum of boxes, and the tests check its plan of radii and weights before they use its
 * boxes in the model. A negative radius blurs and a positive one sharpens. The model filters the
 * rows and then the columns, as bytes in between, and the filters may differ from it by one step.
 */
#include "imaging/kernels/gaussian.h"

#include <algorithm>
#include <cmath>
#include <random>

#include <gtest/gtest.h>

namespace {

// The fixed seed gives the same bytes in each run. Alpha is opaque, so that it does not weight the
// colours in the comparison.
LImageBuffer Noise(LPixelType type, int width, int height) {
    LImageBuffer image(type, width, height);
    std::mt19937 random(5);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width * BitsPerPixel(type) / 8; ++x)
            image.Row(y)[x] = x % 4 == 3 && type == PixelBGRA32 ? 255 : static_cast<uint8_t>(random());
    return image;
}

// The same filter for one line, value by value.
std::vector<uint8_t> Filtered(const LGaussianKernel& kernel, const std::vector<uint8_t>& line) {
    const auto length = static_cast<int>(line.size());
    // Radii below 6 apply the effect in part, in steps of 1/256: a radius of 3 gives 128/256, one
    // of 2 gives 85/256, and from 6 on it is full.
    const double radius = kernel.GetRadius(),
                 amount = std::min(1.0, std::floor(std::abs(radius) * 256 / 6 + 0.5) / 256);
    std::vector<uint8_t> result;
    for (int x = 0; x < length; ++x) {
        double mean = 0;
        for (const auto& box : kernel.GetBoxes()) {
            double sum = 0, count = 0;
            // A box is cut off at the ends of the line and divided by the pixels it still covers;
            // nothing is repeated beyond the edge.
            for (int i = std::max(0, x - box.radius); i <= std::min(length - 1, x + box.radius); ++i, ++count)
                sum += line[i];
            mean += box.weight * sum / count;
        }
        // Rounds down, but the small addition keeps a sum that is whole apart from floating-point
        // error from losing a step.
        mean = std::floor(mean + 1e-4);
        // Sharpening mirrors the mean at the pixel: 100 with a mean of 80 wants 120. At a radius
        // of 2 it gets 100 + 20 * 85 / 256, rounded down to 106.
        const double wanted = radius < 0 ? mean : std::clamp(2 * line[x] - mean, 0.0, 255.0);
        result.push_back(static_cast<uint8_t>(std::floor(line[x] + (wanted - line[x]) * amount)));
    }
    return result;
}

}  // namespace

TEST(Gaussian, Plan) {
    const auto radii = [](double radius, bool exact) {
        const LGaussianKernel kernel(radius, exact);
        std::vector<int> result;
        for (const auto& box : kernel.GetBoxes()) result.push_back(box.radius);
        return result;
    };
    // The boxes grow up to the radius itself, and an exact kernel takes more of them. Small radii
    // still get a box of 1, while 0 and NAN get none.
    EXPECT_EQ(radii(-10, false), (std::vector{2, 4, 6, 10}));
    EXPECT_EQ(radii(10, true), (std::vector{2, 3, 4, 5, 7, 10}));
    EXPECT_EQ(radii(0.3, true), (std::vector{1}));
    EXPECT_EQ(radii(0, true), std::vector<int>());
    EXPECT_EQ(radii(NAN, true), std::vector<int>());
    EXPECT_LT(radii(-600, true).size(), 13u) << "the cost must not grow with the radius";
    for (const double radius : {1.0, 12.5, 100.0, 5000.0}) {
        const LGaussianKernel kernel(radius);
        // The weights add up to just under 1, so a blurred 255 can't overflow, but loses a step
        // when rounded down.
        double sum = 0;
        for (const auto& box : kernel.GetBoxes()) sum += box.weight;
        EXPECT_NEAR(sum, 65535.0 / 65536, 1e-6) << radius;
    }
}

TEST(Gaussian, AsBoxByBox) {
    // Includes images smaller than the radius in one or both directions, down to a single pixel.
    const struct {
        double radius;
        LSize size;
    } cases[] = {{-10, {50, 37}}, {-3, {33, 9}}, {-40, {13, 70}}, {8, {41, 20}}, {2, {9, 5}}, {-7, {1, 1}}};
    LPlainTaskContext task;
    for (const LPixelType type : {PixelBGRA32, PixelBGR24})
        for (const auto& c : cases) {
            const LImageBuffer image = Noise(type, c.size.width, c.size.height);
            const LGaussianKernel kernel(c.radius);
            LImageBuffer target;
            const auto filter = type == PixelBGRA32 ? FilterGaussian32 : FilterGaussian24;
            ASSERT_EQ(filter(task, target, image, kernel), LResult::Done);
            // The filter leaves alpha slightly below 255 and divides the colours by it.
            // Multiplying again gives the plain sums that the model has.
            target.Premultiply();  // alpha lost a little, too

            const int bytes = BitsPerPixel(type) / 8, width = c.size.width, height = c.size.height;
            std::vector<std::vector<uint8_t>> rows;  // of the second channel
            for (int y = 0; y < height; ++y) {
                std::vector<uint8_t> line;
                for (int x = 0; x < width; ++x) line.push_back(image.Row(y)[x * bytes + 1]);
                rows.push_back(Filtered(kernel, line));
            }
            for (int x = 0; x < width; ++x) {
                std::vector<uint8_t> line;
                for (int y = 0; y < height; ++y) line.push_back(rows[y][x]);
                line = Filtered(kernel, line);
                for (int y = 0; y < height; ++y)
                    ASSERT_NEAR(target.Row(y)[x * bytes + 1], line[y], 1) << c.radius << ": " << x << ", " << y;
            }
        }
}

TEST(Gaussian, TransparentPixelsKeepTheirColorToThemselves) {
    LImageBuffer image(PixelBGRA32, 40, 10), target;
    for (int y = 0; y < 10; ++y)
        for (int x = 0; x < 40; ++x) image.Row<uint32_t>(y)[x] = x < 20 ? 0xFF00FF00 : 0x00FF0000;
    LPlainTaskContext task;
    ASSERT_EQ(FilterGaussian32(task, target, image, LGaussianKernel(-6)), LResult::Done);
    // Pixels 19 and 20 mirror each other at the edge, so their alphas would add up to 255 without
    // the losses from rounding down.
    EXPECT_NEAR(target.Row<uint32_t>(5)[19] >> 24, 148, 3);
    EXPECT_NEAR(target.Row<uint32_t>(5)[20] >> 24, 104, 3);
    for (int x = 0; x < 24; ++x) EXPECT_EQ(target.Row<uint32_t>(5)[x] & 0xFFFFFF, 0x00FF00u) << x;
}

TEST(Gaussian, AlphaSoftensInwards) {
    LImageBuffer image(PixelBGRA32, 60, 60), target(image.GetFormat());
    for (int y = 0; y < 60; ++y)
        for (int x = 0; x < 60; ++x) image.Row<uint32_t>(y)[x] = x < 30 ? 0xFF102030 : 0x00445566;
    LPlainTaskContext task;
    ASSERT_EQ(BlurAlphaChannel(task, target, image, LGaussianKernel(-8, false)), LResult::Done);
    const auto* row = target.Row<uint32_t>(30);
    // Outside the opaque half nothing changes, not even the hidden colour. The softening only
    // takes alpha away from the inside.
    EXPECT_EQ(row[30], 0x00445566u);
    EXPECT_EQ(row[29] & 0xFFFFFF, 0x102030u);
    EXPECT_NEAR(row[29] >> 24, 145, 3);
    // Everything within the radius of 8 is opaque here, so the missing 2 are the cost of rounding
    // down.
    EXPECT_EQ(row[5] >> 24, 253u);
    // A kernel without boxes has to bring back the source's alpha, even in a target that holds an
    // earlier result.
    ASSERT_EQ(BlurAlphaChannel(task, target, image, LGaussianKernel(0)), LResult::Done);
    EXPECT_EQ(target.Row<uint32_t>(30)[29], 0xFF102030u);
}
