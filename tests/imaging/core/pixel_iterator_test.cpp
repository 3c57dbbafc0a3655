/*
 * Checks the iterator that walks the pixels of an image or of a rectangle in it, in eight
 * orientations, and the conversion between 32-bit colours and packed 16-bit pixels. The walk
 * follows the image as it is seen, so callers needn't care whether rows are stored bottom-up.
 * Reading and writing go through the same position, which Next, MoveTo and ReadRun change.
 */
#include "imaging/core/pixel_iterator.h"

#include <string>

#include <gtest/gtest.h>

#include "imaging/core/pixels.h"

TEST(PixelIterator, EightWaysOverAnImage) {
    constexpr const char* orders[] = {"abcdef", "cfbead", "fedcba", "daebfc", "adbecf", "defabc", "fcebda", "cbafed"};
    for (const bool bottomUp : {false, true})
        for (int i = 0; i < 8; ++i) {
            // "abc" over "def" in the middle of a larger image
            LImageFormat format(PixelIndex8, 5, 4);
            format.SetBottomUp(bottomUp);
            LImageBuffer image(format);
            image.Fill('.');
            const LRectangle area = {1, 1, 4, 3};
            LPixelIterator letters(image, area);
            for (uint32_t c = 'a'; letters.HasMore(); letters.Next()) letters.WritePixel(c++);
            // The area starts at row 1 from the top, which is stored as row 4 - 1 - 1 = 2 when the
            // image is bottom-up.
            EXPECT_EQ(image.Row(bottomUp ? 2 : 1)[1], 'a');

            LPixelIterator walk(std::as_const(image), area, static_cast<LOrientation>(i));
            uint32_t colors[9];
            std::string order(1, static_cast<char>(walk.ReadPixel()));
            walk.Next();
            // Nine are asked for, but only the five that remain may come, across the ends of
            // lines.
            const int count = walk.ReadRun(colors, 9);
            order.append(colors, colors + count);
            EXPECT_EQ(order, orders[i]) << i << " " << bottomUp;
            EXPECT_FALSE(walk.HasMore());
        }
}

TEST(PixelIterator, MovesWithinItsRows) {
    LImageBuffer image(PixelIndex8, 3, 2);
    for (int i = 0; i < 6; ++i) image.Row(i / 3)[i % 3] = static_cast<uint8_t>(i);
    LPixelIterator columns(image, LOrientation::DownLeft);
    columns.MoveTo(1, 2);
    EXPECT_EQ(columns.ReadPixel(), 3u);
    columns.Next();
    EXPECT_FALSE(columns.HasMore());
}

TEST(PixelIterator, StaysInsideTheImage) {
    LImageBuffer image(PixelBGRA32, 4, 4);
    // A rectangle that is partly outside gives no pixels at all; it isn't clipped.
    EXPECT_FALSE(LPixelIterator(image, LRectangle{1, 0, 5, 1}).HasMore());
    EXPECT_FALSE(LPixelIterator(image, LRectangle{-1, 0, 1, 1}).HasMore());
    EXPECT_FALSE(LPixelIterator(LImageBuffer()).HasMore());
}

TEST(Pixels, ReadAndWrite) {
    const struct {
        LPixelType type;
        uint32_t written;
        uint16_t word;
        uint32_t read;
    } cases[] = {
        {PixelARGB1555, 0x80FFFFFF, 0xFFFF, 0xFFFFFFFF}, {PixelARGB1555, 0x7FFFFFFF, 0x7FFF, 0x00FFFFFF},
        {PixelARGB1555, 0xFF000000, 0x8000, 0xFF000000}, {PixelRGB555, 0x00000018, 0x0003, 0xFF000019},
        {PixelRGB565, 0x00002C00, 0x0160, 0xFF002D00},
    };
    for (const auto& c : cases) {
        LImageBuffer image(c.type, 1, 1);
        LPixelIterator pixel(image);
        pixel.WritePixel(c.written);
        // Blue 0x18 becomes 24 * 31 / 255, about 3, and is read as 3 * 255 / 31, rounded to 25 or
        // 0x19. Repeating the upper bits would give 24. One bit of alpha is set from 0x80 on.
        EXPECT_EQ(*image.Row<uint16_t>(0), c.word);
        EXPECT_EQ(pixel.ReadPixel(), c.read);
    }
    const LImageBuffer yuv(PixelYUYV422, 2, 1);
    EXPECT_EQ(LPixelIterator(yuv).ReadPixel(), kNoColor);
}
