#include "imaging/kernels/box_blur.h"

#include <cmath>

#include <gtest/gtest.h>

namespace {

LPlainTaskContext task;

}  // namespace

TEST(BoxBlur, Sizes) {
    EXPECT_EQ(BoxSizesForGauss(10), (std::array{19, 19, 21}));
    EXPECT_EQ(BoxSizesForGauss(3), (std::array{5, 5, 7}));
    EXPECT_EQ(BoxSizesForGauss(0), (std::array{1, 1, 1}));
}

TEST(BoxBlur, NearGauss) {
    for (const double sigma : {3.0, 6.0, 7.0, 13.0, 20.0}) {
        LImageBuffer image(PixelIndex8, 300, 200);
        for (int y = 0; y < 200; ++y)
            for (int x = 0; x < 300; ++x) image.Row(y)[x] = x < 150 && y >= 100 ? 255 : 0;
        ASSERT_EQ(BoxBlur(task, image, sigma), LResult::Done);
        const auto edge = [&](double distance) { return 0.5 * std::erfc(distance / (sigma * std::sqrt(2))); };
        for (int y = 60; y < 140; ++y)
            for (int x = 110; x < 190; ++x)
                ASSERT_NEAR(image.Row(y)[x], 255 * edge(x - 149.5) * edge(99.5 - y), 255 * 0.03) << sigma;
    }
}

TEST(BoxBlur, SlopesStay) {
    for (const double sigma : {5.0, 12.0, 30.0}) {
        LImageBuffer image(PixelIndex8, 400, 300);
        const auto slope = [](int x, int y) { return 20 + 0.41 * x + 0.13 * y; };
        for (int y = 0; y < 300; ++y)
            for (int x = 0; x < 400; ++x) image.Row(y)[x] = static_cast<uint8_t>(slope(x, y) + 0.5);
        ASSERT_EQ(BoxBlur(task, image, sigma), LResult::Done);
        for (int y = 100; y < 200; ++y)
            for (int x = 100; x < 300; ++x) ASSERT_NEAR(image.Row(y)[x], slope(x, y), 0.75) << sigma;
    }
}

TEST(BoxBlur, FlatColorsStay) {
    for (const LPixelType type : {PixelBGRA32, PixelBGR24, PixelIndex8})
        for (const LSize size : {LSize{60, 45}, LSize{33, 64}}) {
            LImageBuffer image(type, size.width, size.height);
            image.Fill(0xFFFF8040);
            const std::vector<uint8_t> before(image.Row(0), image.Row(size.height));
            for (const double sigma : {12.0, 89.0}) {  // the second one has the widest boxes
                ASSERT_EQ(BoxBlur(task, image, sigma), LResult::Done);
                EXPECT_EQ(before, std::vector<uint8_t>(image.Row(0), image.Row(size.height))) << type << ", " << sigma;
            }
        }
    LImageBuffer yuv(PixelYUV420P, 8, 8);
    EXPECT_EQ(BoxBlur(task, yuv, 1), LResult::Failed);
}

TEST(BoxBlur, TransparentPixelsKeepTheirColorToThemselves) {
    for (const double sigma : {2.0, 12.0}) {
        LImageBuffer image(PixelBGRA32, 60, 9);
        for (int y = 0; y < 9; ++y)
            for (int x = 0; x < 60; ++x) image.Row<uint32_t>(y)[x] = x < 30 ? 0xFF00FF00 : 0x00FF0000;
        ASSERT_EQ(BoxBlur(task, image, sigma), LResult::Done);
        EXPECT_NEAR(image.Row<uint32_t>(4)[30] >> 24, 127.5 - 51 / sigma, 3);
        for (int x = 0; x < 33; ++x) EXPECT_EQ(image.Row<uint32_t>(4)[x] & 0xFFFFFF, 0x00FF00u) << x;
    }
}
