/*
 * Runs colour filters and the colour key on images of one colour and compares the result with
 * exact pixel values. Most cases come from tables of a filter or key, a pixel before and the pixel
 * after. The key is also tried pixel by pixel through ApplyPixel, which must agree with
 * ChromaKeyImage, and on an image with an edge to soften.
 */
#include "imaging/kernels/color.h"

#include <gtest/gtest.h>

#include "imaging/kernels/color_key.h"
#include "tests/imaging/kernels/images.h"

TEST(Color, Pixels) {
    // Saturates at 255, so a full channel stays as it is while 0x10 becomes 0x11.
    const LColorTable plusOne = [] {
        LColorTable table;
        for (int i = 0; i < 256; ++i) table[i] = static_cast<uint8_t>(std::min(i + 1, 255));
        return table;
    }();
    using Apply = std::function<LResult(LImageBuffer&)>;
    const auto hue = [](int degrees) -> Apply {
        return [=](LImageBuffer& image) { return LColorMatrix::ForHue(degrees).Apply(plainTask, image); };
    };
    // An opaque pixel turns light just above the threshold, at 129. At alpha 0x20 even 131 still
    // counts as dark, because so few steps of alpha leave the brightness uncertain.
    const auto twoTone = [](int threshold) -> Apply {
        return [=](LImageBuffer& image) {
            return TwoToneImage(plainTask, image, threshold, LGuiColor{1, 2, 3}, LGuiColor{250, 251, 252});
        };
    };
    const auto grey = [](double amount) -> Apply {
        return [=](LImageBuffer& image) { return FilterGrayscaleMix(plainTask, image, amount); };
    };
    // The values include the filters' rounding: a hue of 0 still turns 255 into 254. With true the
    // tone table works on the brightness, so red counts as 75, as in grey(1), and plus one makes
    // 0x4C; with false it works on each channel. Alpha stays in all cases.
    const struct {
        Apply apply;
        uint32_t before, after;
    } cases[] = {
        {hue(0), 0x80FF0100, 0x80FE0000},
        {hue(120), 0x80FF0000, 0x8000FE00},
        {hue(-120), 0xFFFF0000, 0xFF0000FE},
        {hue(60), 0xFF00FF00, 0xFF007E7F},
        {twoTone(128), 0x20808080, 0x20010203},
        {twoTone(128), 0xFF818181, 0xFFFAFBFC},
        {twoTone(128), 0x20838383, 0x20010203},  // the edge of something with the brightness 128
        {twoTone(128), 0x20A0A0A0, 0x20FAFBFC},
        {grey(1), 0x00FF0000, 0x004B4B4B},
        {grey(0), 0x00FF0180, 0x00FF0180},
        {grey(0.5), 0xFF00FF00, 0xFF4DCC4D},
        {[](LImageBuffer& image) { return SepiaImage(plainTask, image, 1); }, 0xFFFFFFFF, 0xFFFFF4B5},
        {[](LImageBuffer& image) { return SepiaImage(plainTask, image, 0); }, 0xFF123456, 0xFF123456},
        {[&](LImageBuffer& image) { return ApplyToneTable(plainTask, image, plusOne, true); }, 0x11FF0000, 0x114C4C4C},
        {[&](LImageBuffer& image) { return ApplyToneTable(plainTask, image, plusOne, false); }, 0x11FF0010, 0x11FF0111},
    };
    for (const auto& c : cases) {
        // Nine pixels are one more than a group of eight, so the last one is handled apart and has
        // to come out like the first.
        LImageBuffer image = MakeTestImage(9, 2, [&](int, int) { return c.before; });
        ASSERT_EQ(c.apply(image), LResult::Done);
        EXPECT_EQ(PixelAt(image, 0, 1), c.after) << std::hex << PixelAt(image, 0, 1);
        EXPECT_EQ(PixelAt(image, 8, 1), c.after) << "beyond the vectors";
    }
}

TEST(ColorKey, GreenScreen) {
    const LGuiColor green{0, 255, 0}, grey{128, 130, 127};
    // A pixel well within the tolerances becomes 0, colour included. One where the ramp just
    // begins has alpha 0 but keeps its colour, as with tolerances of 0 and 0. Tolerances in
    // reverse order still remove the key colour.
    const struct {
        LColorKey key;
        uint32_t before, after;
    } cases[] = {
        {{green, 40, 80}, 0xFF10F010, 0},
        {{green, 40, 80}, 0xFFFF8040, 0xFFFF8040},
        {{green, 80, 40}, 0xFF10F010, 0},
        {{green, 0, 0}, 0xFF00FF00, 0x0000FF00},
        {{grey, 20, 40}, 0xFF808080, 0},           // compared by colour, since a grey has no chroma
        {{grey, 20, 40}, 0xFFFFFFFF, 0xFFFFFFFF},  // white has the same chroma as the key, but another colour
        {{green, 0, 255, LKeyDistance::Color}, 0x4000FE00, 0x0000FE00},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.key.ApplyPixel(c.before), c.after) << std::hex << c.before;
        LImageBuffer image = MakeTestImage(9, 1, [&](int, int) { return c.before; });
        ASSERT_EQ(ChromaKeyImage(plainTask, image, c.key), LResult::Done);
        EXPECT_EQ(PixelAt(image, 8, 0), c.after);
    }

    // Between the tolerances alpha rises from 0 to 255, and the colour stays.
    const LColorKey key(green, 30, 200, LKeyDistance::Color);
    uint32_t last = 0;
    for (uint32_t red = 0; red < 256; ++red) {
        const uint32_t pixel = key.ApplyPixel(0xFF00FF00 | red << 16);
        // Pixels cleared altogether have lost their colour, so there is nothing to compare.
        if (pixel != 0) {
            EXPECT_EQ(pixel & 0xFFFFFF, 0x00FF00 | red << 16);
        }
        // More red means farther from the key, so alpha may not fall on the way.
        EXPECT_GE(pixel >> 24, last);
        last = pixel >> 24;
    }
    // Distances are squared, with red counting twice: 2 * 255 * 255 = 130050. The ramp begins at
    // 30 * 1152 = 34560 and is 170 * 1152 = 195840 long, so the last alpha is 95490 * 255 / 195840
    // = 124.
    EXPECT_EQ(last, (2 * 255 * 255 - 30 * 1152) * 255u / (170 * 1152));
}

TEST(ColorKey, SoftEdgesOfAnyImage) {
    LImageBuffer image(PixelBGR24, 100, 100);
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 100; ++x) image.Row(y)[3 * x + (x < 50 ? 1 : 2)] = 255;
    // Sets the two bytes of each pixel that the first loop left out, so the left half is pure
    // green and the right half pure red.
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 100; ++x) image.Row(y)[3 * x] = image.Row(y)[3 * x + (x < 50 ? 2 : 1)] = 0;
    ASSERT_EQ(ChromaKeyImage(plainTask, image, LColorKey({0, 255, 0}, 20, 40), 0.5), LResult::Done);
    // The image came without alpha and has to be converted in place to hold the result.
    ASSERT_EQ(image.GetType(), PixelBGRA32);
    EXPECT_EQ(PixelAt(image, 49, 50), 0u);
    // The softened edge lowers alpha alone; no green may remain in the red.
    EXPECT_EQ(PixelAt(image, 50, 50) & 0xFFFFFF, 0xFF0000u);
    EXPECT_NEAR(PixelAt(image, 50, 50) >> 24, 140, 20);
    EXPECT_GT(PixelAt(image, 60, 50) >> 24, 250u);
}
