/*
 * Holds BoxBlur to two standards: close to a true Gaussian, and equal to a plain integer model
 * down to the last bit. The model takes its widths from BoxSizesForGauss, blurs rows first and
 * then columns, and rounds after each box. Further tests cover flat images, which must not change,
 * and transparent pixels, whose colour must not leak.
 */
#include "imaging/kernels/box_blur.h"

#include <algorithm>
#include <cmath>

#include <gtest/gtest.h>

#include "tests/imaging/kernels/images.h"

TEST(BoxBlur, Sizes) {
    // All widths are odd, so that a box has a centre pixel. Boxes of 19, 19 and 21 have a joint
    // variance of (360 + 360 + 440) / 12 = 96.7, close to the 100 asked for; widths of 1 change
    // nothing.
    EXPECT_EQ(BoxSizesForGauss(10), (std::array{19, 19, 21}));
    EXPECT_EQ(BoxSizesForGauss(3), (std::array{5, 5, 7}));
    EXPECT_EQ(BoxSizesForGauss(0), (std::array{1, 1, 1}));
}

TEST(BoxBlur, NearGauss) {
    for (const double sigma : {3.0, 6.0, 7.0, 13.0, 20.0}) {
        LImageBuffer image(PixelIndex8, 300, 200);
        for (int y = 0; y < 200; ++y)
            for (int x = 0; x < 300; ++x) image.Row(y)[x] = x < 150 && y >= 100 ? 255 : 0;
        ASSERT_EQ(BoxBlur(plainTask, image, sigma), LResult::Done);
        // The share of a blurred step left at this distance beyond its edge. The edges lie between
        // two pixels, at x = 149.5 and y = 99.5, and the corner is the product of both shares.
        const auto edge = [&](double distance) { return 0.5 * std::erfc(distance / (sigma * std::sqrt(2))); };
        for (int y = 60; y < 140; ++y)
            for (int x = 110; x < 190; ++x)
                ASSERT_NEAR(image.Row(y)[x], 255 * edge(x - 149.5) * edge(99.5 - y), 255 * 0.03) << sigma;
    }
}

// Projects have to look the same in all versions, so the blur has to round like this one.
TEST(BoxBlur, RoundsAfterEachBox) {
    const auto blur = [](std::vector<int> line, double sigma) {
        // Spreads 0 to 255 over 0 to 65535, so that rounding after each box costs little.
        for (int& value : line) value *= 257;
        for (const int width : BoxSizesForGauss(sigma)) {
            // Each box has to read the values from before it, not those already replaced in the
            // same pass.
            const std::vector<int> before = line;
            const int last = static_cast<int>(line.size()) - 1;
            for (int i = 0; i <= last; ++i) {
                // Starting at half the width rounds the quotient to the nearest. Beyond the ends
                // the clamp repeats the outermost value.
                int sum = width / 2;
                for (int j = i - width / 2; j <= i + width / 2; ++j) sum += before[std::clamp(j, 0, last)];
                line[i] = sum / width;
            }
        }
        // Undoes the factor of 257 exactly: 100 became 25700, and 25828 * 255 >> 16 is 100 again.
        for (int& value : line) value = (value + 128) * 255 >> 16;
        return line;
    };
    for (const double sigma : {0.8, 3.0, 12.0, 40.0}) {
        LImageBuffer image = Noise(PixelIndex8, 150, 90);
        for (int y = 0; y < 90; ++y)
            std::fill_n(image.Row(y), y < 60 ? 30 : 150, 100);  // even parts take a shorter way
        std::vector<std::vector<int>> columns(150, std::vector<int>(90));
        for (int y = 0; y < 90; ++y) {
            // The rows come back as bytes before the columns are blurred, so the order of the two
            // passes and the rounding between them are part of the expected result.
            const std::vector<int> row = blur({image.Row(y), image.Row(y) + 150}, sigma);
            for (int x = 0; x < 150; ++x) columns[x][y] = row[x];
        }
        ASSERT_EQ(BoxBlur(plainTask, image, sigma), LResult::Done);
        for (int x = 0; x < 150; ++x) {
            const std::vector<int> column = blur(columns[x], sigma);
            for (int y = 0; y < 90; ++y) ASSERT_EQ(image.Row(y)[x], column[y]) << sigma << ": " << x << ", " << y;
        }
    }
}

TEST(BoxBlur, FlatColorsStay) {
    for (const LPixelType type : {PixelBGRA32, PixelBGR24, PixelIndex8})
        for (const LSize size : {LSize{60, 45}, LSize{33, 64}}) {
            LImageBuffer image(type, size.width, size.height);
            image.Fill(0xFFFF8040);
            // Takes the memory from the first row to the end of the last, including anything
            // between rows.
            const std::vector<uint8_t> before(image.Row(0), image.Row(size.height));
            // A sigma of 300 makes boxes far wider than these images.
            for (const double sigma : {12.0, 300.0}) {
                ASSERT_EQ(BoxBlur(plainTask, image, sigma), LResult::Done);
                EXPECT_EQ(before, std::vector<uint8_t>(image.Row(0), image.Row(size.height))) << type << ", " << sigma;
            }
        }
    LImageBuffer yuv(PixelYUV420P, 8, 8);
    EXPECT_EQ(BoxBlur(plainTask, yuv, 1), LResult::Failed);
}

TEST(BoxBlur, TransparentPixelsKeepTheirColorToThemselves) {
    for (const double sigma : {2.0, 12.0}) {
        LImageBuffer image(PixelBGRA32, 60, 9);
        for (int y = 0; y < 9; ++y)
            for (int x = 0; x < 60; ++x) image.Row<uint32_t>(y)[x] = x < 30 ? 0xFF00FF00 : 0x00FF0000;
        ASSERT_EQ(BoxBlur(plainTask, image, sigma), LResult::Done);
        // The first transparent pixel lies half a pixel beyond the edge. A Gaussian has lost about
        // 0.5 * 0.4 / sigma of the height there, which is 51 / sigma of 255.
        EXPECT_NEAR(image.Row<uint32_t>(4)[30] >> 24, 127.5 - 51 / sigma, 3);
        // Three pixels into the transparent half the colour still has to be pure green, so colours
        // must be weighted by alpha.
        for (int x = 0; x < 33; ++x) EXPECT_EQ(image.Row<uint32_t>(4)[x] & 0xFFFFFF, 0x00FF00u) << x;
    }
}
