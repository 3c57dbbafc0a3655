/*
 * Checks copying of rectangles, rotation, flattening to opaque colours and stopping of a running
 * task. The images are tiny, and most expected bytes follow from a short sum. BlitImageRect
 * replaces pixels and clips to both images, while CopyImageRectAnyFormat blends by alpha. A
 * cancelled operation treats its target in one of two ways: rotation leaves it as it was, scaling
 * empties it.
 */
#include <gtest/gtest.h>

#include "imaging/ops/argb.h"
#include "imaging/ops/copy_rect.h"
#include "imaging/ops/rotate.h"
#include "imaging/ops/scale.h"
#include "tests/support/stopped_task.h"

TEST(CopyRect, ClipsToBothImages) {
    LImageBuffer source(PixelBGR24, 20, 4), target(PixelRGB24, 16, 4);
    source.Fill(0x102030);
    for (int x = 0; x < 20; ++x) source.Row(1)[3 * x] = static_cast<uint8_t>(x);
    target.Erase();
    // Column x lands at x - 10 and row y at y + 1, so columns 10 to 19 fill columns 0 to 9 and the
    // last source row falls off. Blue is byte 0 in the source but byte 2 in the target.
    ASSERT_TRUE(BlitImageRect(source, {0, 0, 20, 4}, target, {-10, 1}));
    EXPECT_EQ(target.Row(2)[2], 10) << "blue of column 10, between types";
    EXPECT_EQ(target.Row(2)[9 * 3 + 2], 19);
    EXPECT_EQ(target.Row(2)[10 * 3 + 2], 0);
    EXPECT_EQ(target.Row(0)[2], 0);
    EXPECT_TRUE(BlitImageRect(source, {30, 0, 40, 4}, target, {0, 0})) << "nothing to copy";
    EXPECT_FALSE(BlitImageRect(LImageBuffer(PixelYUV420P, 4, 4), {0, 0, 4, 4}, target, {0, 0}));

    LImageBuffer mask(PixelIndex8, 3, 3), cut(PixelIndex8, 2, 2);
    mask.Fill(9);
    // Rectangles exclude their right and bottom edge: 1 to 3 is two pixels.
    ASSERT_TRUE(BlitImageRect(mask, {1, 1, 3, 3}, cut, {0, 0}));
    EXPECT_EQ(cut.Row(1)[1], 9);
}

TEST(CopyRect, DrawsOverByAlpha) {
    for (const LAlpha from : {LAlpha::Straight, LAlpha::Premultiplied})
        for (const LAlpha to : {LAlpha::Straight, LAlpha::Premultiplied}) {
            LImageBuffer source(PixelBGRA32, 1, 1, from), target(PixelBGRA32, 3, 1, to), opaque(PixelBGR24, 1, 1);
            source.Fill(0x80FF0000);
            target.Fill(0);
            ASSERT_TRUE(CopyImageRectAnyFormat(source, {0, 0, 1, 1}, target, {1, 0}));
            target.Unpremultiply();
            EXPECT_EQ(target.Row<uint32_t>(0)[1], 0x80FF0000u) << "on nothing it stays what it is";
            EXPECT_EQ(target.Row<uint32_t>(0)[0], 0u);
            opaque.Fill(0x0000FF);
            ASSERT_TRUE(CopyImageRectAnyFormat(source, {0, 0, 1, 1}, opaque, {0, 0}));
            // Blue keeps 255 * 127 / 255 = 127 of the ground, and red adds 255 * 128 / 255 = 128.
            EXPECT_EQ(opaque.Row(0)[0], 127);
            EXPECT_EQ(opaque.Row(0)[2], 128);
        }
}

TEST(CopyRect, FaintColorsBesideTheDrawingStay) {
    LImageBuffer source(PixelBGRA32, 2, 1), target(PixelBGRA32, 2, 1);
    source.Fill(0);
    source.Row<uint32_t>(0)[1] = 0x80FF0000;
    target.Fill(0x03C86432);
    ASSERT_TRUE(CopyImageRectAnyFormat(source, {0, 0, 2, 1}, target, {0, 0}));
    // The colour must not pass through premultiplied values here: at alpha 3, 200 would become 2
    // and return as 170.
    EXPECT_EQ(target.Row<uint32_t>(0)[0], 0x03C86432u);
    EXPECT_EQ(target.Row<uint32_t>(0)[1] >> 24, 0x83u) << "alphas add up";
}

TEST(Rotate, QuartersAndSizes) {
    LImageBuffer source(PixelBGR24, 2, 1), target;
    source.Fill(0x111111);
    source.Row(0)[0] = 0x22;
    // Whole turns don't count, so these are the same quarter clockwise: the left pixel ends at the
    // top.
    for (const double turns : {0.25, 1.25, -0.75}) {
        ASSERT_TRUE(RotateImage(source, target, turns));
        EXPECT_EQ(target.GetSize(), (LSize{1, 2}));
        EXPECT_EQ(*target.Row(0), 0x22);
    }
    // A slanted rotation is refused for BGR24 and works for BGRA32. The new side is 100 * sqrt(2)
    // = 141.4, rounded up to 142.
    EXPECT_FALSE(RotateImage(source, target, 0.125));
    ASSERT_TRUE(RotateImage(LImageBuffer(PixelBGRA32, 100, 100), target, 0.125));
    EXPECT_EQ(target.GetSize(), (LSize{142, 142}));
}

TEST(Rotate, ClockwiseAroundTheMiddle) {
    LImageBuffer source(PixelBGRA32, 101, 101), target;
    source.Fill(0xFF0000FF);
    for (int y = 0; y < 101; ++y) std::fill_n(source.Row<uint32_t>(y), 50, 0xFFFF0000);  // red on the left
    ASSERT_TRUE(RotateImage(source, target, 0.2));
    const int middle = target.GetWidth() / 2;
    // 0.2 turns are 72 degrees. The point 30 above the middle comes from about 28 columns left of
    // it, well inside the red half.
    EXPECT_EQ(target.Row<uint32_t>(middle - 30)[middle], 0xFFFF0000) << "left went up";
    EXPECT_EQ(target.Row<uint32_t>(middle + 30)[middle], 0xFF0000FF);
    // Corners the source doesn't cover are fully transparent.
    EXPECT_EQ(target.Row<uint32_t>(0)[0], 0u);
}

TEST(Argb, FlattensOntoAColor) {
    LImageBuffer source(PixelBGRA32, 3, 1), flat;
    const uint32_t colors[] = {0x00123456, 0xFF123456, 0x80000000};
    std::copy(colors, colors + 3, source.Row<uint32_t>(0));
    ASSERT_TRUE(ToArgbWithColorKey(source, flat, 0xFFFFFF));
    EXPECT_EQ(flat.Row<uint32_t>(0)[0], 0xFFFFFFFF);
    EXPECT_EQ(flat.Row<uint32_t>(0)[1], 0xFF123456);
    // Half-transparent black over white leaves 255 * 127 / 255 = 127 = 0x7F.
    EXPECT_EQ(flat.Row<uint32_t>(0)[2], 0xFF7F7F7F);
    ASSERT_TRUE(ToArgbWithColorKey(source, flat));
    // With no colour given, alpha is just replaced by 0xFF and the hidden colour shows.
    EXPECT_EQ(flat.Row<uint32_t>(0)[0], 0xFF123456);
}

TEST(Argb, MaskedChannels) {
    // The bits under the mask are scaled to 0 to 255: 1 of 31 gives 8. Gaps in the mask close up,
    // so 0x10 under 0x11 reads as binary 10, and 2 / 3 * 255 = 170. An empty mask gives 0.
    const struct {
        uint32_t mask, value;
        int channel;
    } cases[] = {
        {0x7C00, 0x7C00, 255}, {0x7C00, 0x0400, 8}, {0xFFFFFFFF, 0x80000000, 128}, {0, 0xFFFF, 0}, {0x11, 0x10, 170}};
    for (const auto& c : cases) EXPECT_EQ(ExtractMaskedChannel(c.mask, c.value), c.channel) << c.mask;
}

TEST(Rotate, StopsWhenItIsTold) {
    StoppedTask stopped;
    const LImageBuffer source(PixelBGRA32, 9, 9);
    LImageBuffer target(PixelBGR24, 1, 1);
    EXPECT_EQ(RotateImageWithTask(stopped, source, target, 0.1), LResult::Cancelled);
    EXPECT_EQ(target.GetSize(), (LSize{1, 1})) << "as it was";
    EXPECT_EQ(ScaleImageRectWithTask(stopped, source, {0, 0, 9, 9}, target, {8, 8}, false), LResult::Cancelled);
    // Unlike the rotation above, a cancelled scaling leaves no pixels in the target.
    EXPECT_FALSE(target.HasPixels());
}
