/*
 * Checks mixing of two images, averaging in blocks and flattening of alpha against values worked
 * out by hand or by a slow loop in the test. MixImages and Pixelate both weigh colours by alpha,
 * so one test feeds them transparent green beside opaque red and expects no green in the result.
 * PixelAt reads results back as 0xAARRGGBB, whatever helper or conversion produced them.
 */
#include "imaging/kernels/mix.h"

#include <gtest/gtest.h>

#include "tests/imaging/kernels/images.h"

TEST(Mix, EveryType) {
    for (int type = 0; type < kPixelTypes; ++type) {
        const LPixelType pixel = static_cast<LPixelType>(type);
        if (pixel == PixelNV12) continue;
        LImageBuffer black(pixel, 5, 3), white(pixel, 5, 3), target(pixel, 5, 3), colors(PixelBGRA32, 5, 3);
        black.Fill(0xFF000000);
        white.Fill(0xFFFFFFFF);
        // This relies on the order of the enum: apart from the skipped PixelNV12, types before
        // PixelIndex4 must mix and the rest must be refused.
        const bool possible = type < PixelIndex4;
        ASSERT_EQ(MixImages(target, black, white, 0.5), possible) << type;
        if (!possible || !colors.ConvertFrom(target)) continue;
        EXPECT_NEAR(PixelAt(colors, 4, 2) & 255, 127, 5) << type;
        ASSERT_TRUE(MixImages(target, black, white, 1));
        ASSERT_TRUE(colors.ConvertFrom(target));
        EXPECT_EQ(PixelAt(colors, 4, 2), 0xFFFFFFFF) << type;
    }
}

TEST(Mix, FlatColorsStay) {
    const LImageBuffer noise = Noise(PixelBGRA32, 37, 11);
    LImageBuffer target(noise.GetFormat());
    for (const double part : {0.0, 0.3, 0.77, 1.0}) {
        ASSERT_TRUE(MixImages(target, noise, noise, part));
        for (int y = 0; y < 11; ++y)
            for (int x = 0; x < 37; ++x) ASSERT_EQ(PixelAt(target, x, y), PixelAt(noise, x, y)) << part;
    }
    EXPECT_FALSE(MixImages(target, noise, noise, 1.1));
    EXPECT_FALSE(MixImages(target, noise, LImageBuffer(PixelBGR24, 37, 11), 0.5));
    EXPECT_FALSE(MixImages(target, noise, LImageBuffer(PixelBGRA32, 36, 11), 0.5));
}

TEST(Mix, TransparentPixelsKeepTheirColorToThemselves) {
    const LImageBuffer nothing = MakeTestImage(9, 1, [](int, int) { return 0x0000FF00u; });
    const LImageBuffer red = MakeTestImage(9, 1, [](int, int) { return 0xFFFF0000u; });
    LImageBuffer target(red.GetFormat());
    ASSERT_TRUE(MixImages(target, nothing, red, 0.5));
    // Alpha is 255 / 2 = 0x7F. The transparent side has no weight in the colour, so red stays 0xFF
    // instead of falling to half.
    EXPECT_EQ(PixelAt(target, 8, 0), 0x7FFF0000u);

    LImageBuffer half = MakeTestImage(4, 4, [](int x, int) { return x < 1 ? 0xFFFF0000u : 0x0000FF00u; });
    // One block covers the image, which is source and target at once. 4 of 16 pixels are opaque,
    // so alpha becomes 255 * 4 / 16 = 63 = 0x3F, while red stays full.
    ASSERT_TRUE(Pixelate(half, half, 100));
    EXPECT_EQ(PixelAt(half, 3, 3), 0x3FFF0000u);
}

TEST(Pixelate, Blocks) {
    for (const LPixelType type : {PixelBGRA32, PixelBGR24}) {
        const LImageBuffer source = Noise(type, 23, 17);
        const int bytes = BitsPerPixel(type) / 8;
        for (const int size : {-1, 0, 1, 2, 5, 23, 1000}) {
            LImageBuffer target(type, 23, 17);
            const int side = std::max(1, size), start = size == 5 ? -3 : 0;
            // The vertical origin lies one whole side beyond start, yet the blocks expected below
            // use start for both axes: moving the origin by a side gives the same grid.
            ASSERT_TRUE(Pixelate(target, source, size, {start, start + side}));
            for (int y = 0; y < 17; ++y)
                for (int x = 0; x < 23; ++x) {
                    // As start is never above 0, the division rounds down: with size 5 and start
                    // -3, x = 4 gives 7 / 5 * 5 - 3 = 2. The first block is cut to columns 0 and 1
                    // and averaged over these alone.
                    const int x0 = (x - start) / side * side + start, y0 = (y - start) / side * side + start;
                    int sum = 0, count = 0;
                    for (int j = std::max(0, y0); j < std::min(y0 + side, 17); ++j)
                        for (int i = std::max(0, x0); i < std::min(x0 + side, 23); ++i, ++count)
                            sum += source.Row(j)[i * bytes];
                    ASSERT_EQ(target.Row(y)[x * bytes], sum / count) << size;
                }
        }
    }
    LImageBuffer other(PixelBGR24, 5, 5);
    EXPECT_FALSE(Pixelate(other, Noise(PixelBGR24, 6, 5), 2));
}

TEST(FlattenAlpha, PutsBlackUnderIt) {
    LImageBuffer image = MakeTestImage(3, 1, [](int x, int) {
        return std::array{0x80FFFFFFu, 0x00FFFFFFu, 0xFF123456u}[x];
    });
    FlattenAlpha(image);
    EXPECT_EQ(PixelAt(image, 0, 0), 0xFF808080);
    EXPECT_EQ(PixelAt(image, 1, 0), 0xFF000000);
    EXPECT_EQ(PixelAt(image, 2, 0), 0xFF123456);

    LImageBuffer words(PixelARGB1555, 2, 1);
    // White without its alpha bit counts as fully transparent, so it becomes opaque black, 0x8000.
    words.Row<uint16_t>(0)[0] = 0x7FFF;
    words.Row<uint16_t>(0)[1] = 0xFFFF;
    FlattenAlpha(words);
    EXPECT_EQ(words.Row<uint16_t>(0)[0], 0x8000);
    EXPECT_EQ(words.Row<uint16_t>(0)[1], 0xFFFF);
}
