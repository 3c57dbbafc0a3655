/*
 * Checks the conversion of images to palette indices, either by the nearest entry or with the
 * error of each pixel spread over its neighbours. The first test compares each index with a plain
 * search through the palette. With diffusion single pixels may be off, so those tests measure
 * whole areas: the share of white in a grey, or the mean error of a gradient.
 */
#include "imaging/files/indexed.h"

#include <random>

#include <gmock/gmock.h>

namespace {

// The squared distance, without alpha. It orders colours just as the true distance does and stays
// in whole numbers.
int Distance(uint32_t color, LGuiColor entry) {
    const int red = static_cast<int>(color >> 16 & 255) - entry.red;
    const int green = static_cast<int>(color >> 8 & 255) - entry.green;
    const int blue = static_cast<int>(color & 255) - entry.blue;
    return red * red + green * green + blue * blue;
}

}  // namespace

TEST(Indexed, TheNearestColorAndTheFirstOfEquals) {
    std::mt19937 random(2);
    LImagePalette palette;
    for (int i = 0; i < 200; ++i) palette.entries.push_back(LGuiColor::FromRGB(random()));
    // Two equal entries: the lower index, 20, must win over 150.
    palette.entries[150] = palette.entries[20];
    palette.entries.push_back({1, 2, 3});
    palette.transparentIndex = 200;
    LImageBuffer image(PixelBGRA32, 100, 50), indexed;
    // Row 0 is used as one run of all 5000 pixels, which works because rows of 100 pixels need no
    // padding, neither here nor in the indexed image. The added bit keeps alpha above zero, so
    // none of these pixels is transparent.
    for (int i = 0; i < 5000; ++i) image.Row<uint32_t>(0)[i] = random() | 0x01000000;
    // Exactly the colour of the transparent entry, but opaque, so it must get another index.
    image.Row<uint32_t>(0)[0] = 0xFF010203;
    image.Row<uint32_t>(0)[1] = 0x00FFFFFF;

    LPlainTaskContext task;
    ASSERT_EQ(ConvertToIndexedImage(task, image, palette, LIndexing::Nearest, indexed), LResult::Done);
    EXPECT_EQ(indexed.GetType(), PixelIndex8);
    for (int i = 0; i < 5000; ++i) {
        const uint32_t color = image.Row<uint32_t>(0)[i];
        int expected = 0;
        // The transparent entry 200 is left out, and the strict comparison keeps the first of
        // equals.
        for (int entry = 1; entry < 200; ++entry)
            if (Distance(color, palette.entries[entry]) < Distance(color, palette.entries[expected])) expected = entry;
        ASSERT_EQ(indexed.Row(0)[i], color >> 24 ? expected : 200) << i;
    }
}

// Every grey becomes a mixture of black and white with the same brightness.
TEST(Indexed, ErrorsAreMadeUpFor) {
    const LImagePalette palette = {{{0, 0, 0}, {255, 255, 255}}, -1};
    LPlainTaskContext task;
    for (const uint32_t grey : {30u, 128u, 220u}) {
        LImageBuffer image(PixelBGR24, 100, 100), indexed;
        image.Fill(0xFF000000 | grey * 0x010101);
        ASSERT_EQ(ConvertToIndexedImage(task, image, palette, LIndexing::Diffused, indexed), LResult::Done);
        // For 30 that is 1176 white pixels of 10000. Choosing the nearest entry alone would give
        // none.
        EXPECT_NEAR(std::count(indexed.Row(0), indexed.Row(0) + 10000, 1), grey * 10000 / 255, 200);
    }
}

// An evening sky with a few stars. The stars must neither take palette entries from the sky nor leave stains.
TEST(Indexed, GradientsStaySmooth) {
    LImageBuffer image(PixelBGRA32, 320, 180), indexed;
    for (int y = 0; y < 180; ++y)
        for (int x = 0; x < 320; ++x)
            image.Row<uint32_t>(y)[x] =
                0xFF000000 | static_cast<uint32_t>((10 + x / 8) << 16 | (30 + y / 2) << 8 | (70 + (x + y) / 8));
    std::mt19937 random(5);
    // Every channel of a star is at least 128, while the sky stays at or below 49, 119 and 132.
    for (int i = 0; i < 100; ++i) image.Row<uint32_t>(random() % 180)[random() % 320] = random() | 0xFF808080;

    LPlainTaskContext task;
    LImagePalette palette;
    // The last argument keeps the palette free of a transparent entry, so all 256 can serve the
    // picture.
    ASSERT_EQ(GeneratePalette(task, image, 256, palette, LPaletteMethod::MedianCut, true), LResult::Done);
    ASSERT_EQ(ConvertToIndexedImage(task, image, palette, LIndexing::Diffused, indexed), LResult::Done);
    double squares = 0;
    for (int y = 0; y < 180; ++y)
        for (int x = 0; x < 320; ++x)
            squares += Distance(image.Row<uint32_t>(y)[x], palette.entries[indexed.Row(y)[x]]);
    // The root of the mean square per channel, over all pixels including the stars.
    EXPECT_LT(std::sqrt(squares / (320 * 180 * 3)), 2.2);
}

TEST(Indexed, RefusesWhatMakesNoImage) {
    LPlainTaskContext task;
    LImageBuffer image(PixelBGRA32, 2, 2), indexed;
    const LImagePalette palette = {{{0, 0, 0}}, -1};
    EXPECT_EQ(ConvertToIndexedImage(task, image, {}, LIndexing::Nearest, indexed), LResult::Failed);
    EXPECT_EQ(ConvertToIndexedImage(task, {}, palette, LIndexing::Nearest, indexed), LResult::Failed);
    // A refused conversion leaves no half-made image behind.
    EXPECT_FALSE(indexed.HasPixels());
}
