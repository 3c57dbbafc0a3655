/*
 * Tests the loading of resource pictures by their number, and the greyed and dimmed copies of an
 * image, on pixels of known value.
 */
#include "gui/paint/pictures.h"

#include <gtest/gtest.h>

#include "corelib/files/path.h"
#include "corelib/os/folders.h"

using platform::Image;
using platform::PixelView;

namespace {

constexpr uint32_t kHalfBlue = 0x80000080, kWhite = 0xFFFFFFFF, kClear = 0;  // premultiplied

uint32_t PixelOf(const Image& image, int x) { return reinterpret_cast<const uint32_t*>(image.pixels().data)[x]; }

}  // namespace

TEST(PicturesTest, ByNumber) {
    EXPECT_EQ(LoadResourceImage(LPicture::CursorMove).size(), (platform::Size{24, 24}));
    // At twice the scale, 24 points make 48 pixels.
    EXPECT_EQ(LoadResourceImage(LPicture::CursorMove).pixels(2).width, 48);
    EXPECT_FALSE(LoadResourceImage(99999));
}

TEST(PicturesTest, GreyedAndDimmed) {
    uint32_t pixels[] = {kHalfBlue, kWhite, kClear};
    const Image image({reinterpret_cast<uint8_t*>(pixels), 3, 1, 12});
    const Image grey = MakeGreyedImage(image), dimmed = MakeDimmedImage(image);
    EXPECT_EQ(PixelOf(grey, 0), 0x40070707U);
    // Greying halves the opacity, from FF to 80, and premultiplied white falls with it. Dimming,
    // below, keeps the opacity and darkens the colour.
    EXPECT_EQ(PixelOf(grey, 1), 0x80808080U);
    EXPECT_EQ(PixelOf(grey, 2), kClear);
    EXPECT_EQ(PixelOf(dimmed, 1), 0xFF898989U);
    EXPECT_EQ(PixelOf(dimmed, 2), kClear);
    EXPECT_FALSE(MakeGreyedImage({}));
}
