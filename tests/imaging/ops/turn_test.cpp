/*
 * Mirrors, crops and turns small images and checks where the pixels end up. Packed types get
 * repeatable random bytes and are compared with an LPixelIterator that walks the source in the
 * matching orientation. Planar types get letters, and the expected text shows where each byte must
 * land.
 */
#include <cstring>
#include <random>

#include <gtest/gtest.h>

#include "imaging/core/pixel_iterator.h"
#include "imaging/ops/crop_turn.h"
#include "imaging/ops/mirror.h"

namespace {

// Fills only the bytes that belong to a row: five BGR24 pixels take 15 bytes, while the aligned
// stride is 16.
LImageBuffer RandomImage(LPixelType type, int width, int height, bool bottomUp = false) {
    LImageFormat format(type, width, height);
    format.AlignStrides(4);
    format.SetBottomUp(bottomUp);
    LImageBuffer image(format);
    std::mt19937 random(7);
    for (int plane = 0; plane < format.PlaneCount(); ++plane)
        for (int y = 0; y < format.PlaneHeight(plane); ++y)
            for (size_t i = 0; i < format.PlaneRowBytes(plane); ++i)
                image.Row(y, plane)[i] = static_cast<uint8_t>(random());
    return image;
}

// Reads one byte per pixel from the first plane, so it suits luma and not packed types.
std::string Text(const LImageBuffer& image) {
    std::string text;
    for (int y = 0; y < image.GetHeight(); ++y) text.append(image.Row<char>(y), static_cast<size_t>(image.GetWidth()));
    return text;
}

}  // namespace

TEST(Mirror, EveryTypeAgainstItsPixels) {
    for (const LPixelType type : {PixelBGRA32, PixelBGR24, PixelRGB565, PixelRGB24})
        for (const LMirror mode : {LMirror::None, LMirror::Horizontal, LMirror::Vertical, LMirror::Both}) {
            const LImageBuffer image = RandomImage(type, 5, 3);
            LImageBuffer mirrored(type, 5, 3);
            ASSERT_EQ(ConvertImagePixels(mode, mirrored, image), LResult::Done);
            // Indexed by the value of LMirror, so the order must follow that enum. A horizontal
            // mirror is the source read leftwards, row by row from the top.
            constexpr LOrientation ways[] = {LOrientation::RightDown, LOrientation::LeftDown, LOrientation::RightUp,
                                             LOrientation::LeftUp};
            LPixelIterator expected(image, ways[static_cast<int>(mode)]), pixel(mirrored);
            for (; pixel.HasMore(); pixel.Next(), expected.Next()) ASSERT_EQ(pixel.ReadPixel(), expected.ReadPixel());
        }
}

TEST(Mirror, Planes) {
    LImageBuffer image(PixelYUV420P, 3, 2), copy(PixelYUV420P, 3, 2);
    // 3 x 2 luma bytes, then 2 for each chroma plane, since half of 3 is rounded up.
    std::memcpy(image.Row(0), "abcdefuvUV", 10);
    EXPECT_EQ(ConvertImagePixels(LMirror::Vertical, copy, image), LResult::Done);
    EXPECT_EQ(std::string(copy.Row<char>(0), 10), "defabcuvUV");
    EXPECT_EQ(MirrorInPlaceByMode(LMirror::Both, image), LResult::Done);
    EXPECT_EQ(std::string(image.Row<char>(0), 10), "fedcbavuVU");
    // Copying with a horizontal mirror is refused for this planar type, unlike mirroring both ways
    // in place.
    EXPECT_EQ(ConvertImagePixels(LMirror::Horizontal, copy, image), LResult::Failed);
    EXPECT_EQ(ConvertImagePixels(LMirror::Vertical, copy, LImageBuffer(PixelYUV420P, 4, 2)), LResult::Failed);
}

TEST(CropTurn, QuarterTurns) {
    LImageBuffer source(PixelYUVJ420P, 2, 1);
    std::memcpy(source.Row(0), "abuv", 4);
    const struct {
        int angle;
        // Given in the turned image, right and bottom exclusive. At 90 degrees the source is 1
        // wide and 2 high with a on top, so {0, 1, 1, 2} picks b.
        LRectangle area;
        const char* text;
    } cases[] = {{0, {0, 0, 2, 1}, "ab"},
                 {90, {0, 0, 1, 2}, "ab"},
                 {180, {0, 0, 2, 1}, "ba"},
                 {270, {0, 0, 1, 2}, "ba"},
                 {90, {0, 1, 1, 2}, "b"}};
    for (const auto& c : cases) {
        LImageBuffer result;
        ASSERT_EQ(CropTurnImage(result, source, c.area, c.angle), LResult::Done);
        EXPECT_EQ(Text(result), c.text) << c.angle;
    }
}

// Rectangles inside, partly outside and fully outside the image, in all pixel types, compared pixel by pixel.
TEST(CropTurn, EveryRectangle) {
    // At 90 degrees the result's first row is the source's left column read upwards, hence
    // UpRight.
    constexpr LOrientation ways[] = {LOrientation::RightDown, LOrientation::UpRight, LOrientation::LeftUp,
                                     LOrientation::DownLeft};
    for (const LPixelType type : {PixelBGRA32, PixelBGR24, PixelARGB1555, PixelRGBA32})
        for (int angle = 0; angle < 360; angle += 90)
            for (const LRectangle area : {LRectangle{-3, -2, 44, 27},
                                          {2, 1, 9, 18},
                                          {20, -5, 30, 3},
                                          {25, 0, 30, 5},
                                          {-9, 0, -2, 4},
                                          {18, 30, 22, 39}})
                for (const bool bottomUp : {false, true}) {
                    const LImageBuffer source = RandomImage(type, 37, 19, bottomUp);
                    LImageBuffer result;
                    ASSERT_EQ(CropTurnImage(result, source, area, angle), LResult::Done);
                    ASSERT_EQ(result.GetSize(), (LSize{area.Width(), area.Height()}));
                    const bool sideways = angle % 180 != 0;
                    // A sideways turn can change a rectangle's case: {25, 0, 30, 5} is inside the
                    // upright image but outside one 19 wide.
                    const LRectangle whole = {0, 0, sideways ? 19 : 37, sideways ? 37 : 19};
                    LPixelIterator turned(source, ways[angle / 90]), pixel(std::as_const(result));
                    for (int y = area.top; y < area.bottom; ++y)
                        for (int x = area.left; x < area.right; ++x, pixel.Next()) {
                            turned.MoveTo(x, y);
                            // Pixels outside the source are transparent black; BGR24 has no alpha
                            // and reads as opaque.
                            const uint32_t expected = whole.Contains({x, y}) ? turned.ReadPixel()
                                                      : type == PixelBGR24   ? 0xFF000000
                                                                             : 0;
                            ASSERT_EQ(pixel.ReadPixel(), expected) << type << " " << angle << " " << x << "," << y;
                        }
                }
}

TEST(CropTurn, PairsOfChromaStayTogether) {
    LImageFormat format(PixelNV12, 4, 2);
    format.AlignStrides(4);
    LImageBuffer source(format), result;
    std::memcpy(source.Row(0), "abcdefghuvUV", 12);
    ASSERT_EQ(CropTurnImage(result, source, {0, 0, 2, 4}, 90), LResult::Done);
    // The left column read upwards gives ea. The chroma row of two pairs becomes two rows, and the
    // bytes within a pair keep their order.
    EXPECT_EQ(Text(result), "eafbgchd");
    EXPECT_EQ(std::string(result.Row<char>(0, 1), 2) + std::string(result.Row<char>(1, 1), 2), "uvUV");

    // Wholly left of the image, so filled with black: luma 16 and chroma 128.
    ASSERT_EQ(CropTurnImage(result, source, {-9, 0, -7, 4}, 0), LResult::Done);
    EXPECT_EQ(*result.Row(3), 16);
    EXPECT_EQ(*result.Row(1, 1), 128);
}
