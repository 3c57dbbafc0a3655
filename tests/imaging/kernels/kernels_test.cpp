// Rules that all kernels keep.
#include <gtest/gtest.h>

#include "imaging/kernels/blend.h"
#include "imaging/kernels/border.h"
#include "imaging/kernels/box_blur.h"
#include "imaging/kernels/cartoon.h"
#include "imaging/kernels/color.h"
#include "imaging/kernels/color_key.h"
#include "imaging/kernels/denoise.h"
#include "imaging/kernels/gaussian.h"
#include "imaging/kernels/glow.h"
#include "imaging/kernels/mix.h"
#include "imaging/kernels/neighbours.h"
#include "imaging/kernels/noise.h"
#include "imaging/kernels/remap.h"
#include "imaging/kernels/rows.h"
#include "imaging/kernels/tile_relief.h"
#include "tests/imaging/kernels/images.h"

namespace {

// Stops the work as soon as it reports progress.
class ImpatientTask : public LPlainTaskContext {
public:
    // Progress of 0 doesn't count, so the work gets under way before it is told to stop.
    bool ShouldStop() override { return progress > 0; }
    void SetProgress(double fraction) override { progress = fraction; }
    double progress = 0;
};

}  // namespace

// Runs each kernel on memory with marked bytes between the rows and checks that the marks survive.
// What the kernels draw is not looked at here.
TEST(Kernels, KeepToTheirPixels) {
    // The function type returns void, so each LResult is dropped: a kernel that refuses an image
    // passes as long as it stays within its pixels. Kernels with a separate source read that and
    // write to image; the others work in place.
    const std::function<void(LImageBuffer&, const LImageBuffer&)> kernels[] = {
        [](LImageBuffer& image, const LImageBuffer&) { return BoxBlur(plainTask, image, 2); },
        [](LImageBuffer& image, const LImageBuffer& source) {
            return FilterGaussian32(plainTask, image, source, LGaussianKernel(-5));
        },
        [](LImageBuffer& image, const LImageBuffer& source) {
            return BlurAlphaChannel(plainTask, image, source, LGaussianKernel(-5));
        },
        [](LImageBuffer& image, const LImageBuffer&) { return InvertImage(plainTask, image, 1); },
        [](LImageBuffer& image, const LImageBuffer&) { return LColorMatrix().Apply(plainTask, image); },
        [](LImageBuffer& image, const LImageBuffer&) { return SepiaImage(plainTask, image, 1); },
        [](LImageBuffer& image, const LImageBuffer&) { return TwoToneImage(plainTask, image, 9, {}, {}); },
        [](LImageBuffer& image, const LImageBuffer&) {
            return ChromaKeyImage(plainTask, image, {{0, 255, 0}, 20, 50}, 1);
        },
        [](LImageBuffer& image, const LImageBuffer&) {
            return LBorderMask{{}, LBorderShape::Circle}.Apply(plainTask, image);
        },
        [](LImageBuffer& image, const LImageBuffer&) { return VignetteImage(plainTask, image, {}); },
        [](LImageBuffer& image, const LImageBuffer&) { return LSpotlight().Apply(plainTask, image); },
        [](LImageBuffer& image, const LImageBuffer&) { return ApplyAlphaFactor(plainTask, image, 99); },
        [](LImageBuffer& image, const LImageBuffer&) { return LCartoon().Apply(plainTask, image); },
        [](LImageBuffer& image, const LImageBuffer&) {
            // Done here because the shared preparation below copies straight colours, as the other
            // kernels get them.
            image.Premultiply();
            return GlowImage(plainTask, image, 0.5);
        },
        [](LImageBuffer& image, const LImageBuffer& source) { return MixImages(image, image, source, 0.4); },
        [](LImageBuffer& image, const LImageBuffer& source) { return Pixelate(image, source, 3); },
        [](LImageBuffer& image, const LImageBuffer&) { return FlattenAlpha(image); },
        [](LImageBuffer& image, const LImageBuffer&) { return OilPaintImage(plainTask, image, 4); },
        [](LImageBuffer& image, const LImageBuffer&) {
            return DenoiseNonLocalMeans(plainTask, image, {0.1f, 1});
        },
        [](LImageBuffer& image, const LImageBuffer&) { return RenderTileRelief(plainTask, image, {}); },
        [](LImageBuffer& image, const LImageBuffer& source) {
            // Blending needs a premultiplied layer, but the source is const and serves the kernels
            // that follow, so a copy is converted.
            LImageBuffer layer;
            layer.CopyFrom(source);
            layer.Premultiply();
            image.Premultiply();
            // Runs past the numbers of real modes on purpose; a refused one must not write either.
            for (int mode = 0; mode < 20; ++mode) (void)BlendImages(static_cast<LBlendMode>(mode), image, layer);
        },
    };
    // One width is odd, one a multiple of 16, and the single pixel has no neighbours at all.
    for (const LSize size : {LSize{29, 14}, LSize{1, 1}, LSize{16, 33}}) {
        LImageFormat format(PixelBGRA32, size.width, size.height);
        // At a width of 29 the pixels take 116 bytes, if rows have no padding of their own, and
        // the stride becomes 128.
        const size_t padding = 12, stride = format.GetStride() + padding;
        format.SetStrides(stride);
        // Random alpha makes the kernels go through their translucent cases as well.
        const LImageBuffer source = Noise(PixelBGRA32, size.width, size.height, false);
        for (const auto& kernel : kernels) {
            // Memory without padding after the last row, so that the sanitizer finds access beyond it.
            std::vector<uint8_t> memory(stride * static_cast<size_t>(size.height) - padding, 0xA5);
            LImageBuffer image;
            // The image works directly on the vector's memory, so the vector is declared first and
            // outlives it.
            image.AttachStore(format, memory.data());
            image.CopyPixels(source);
            kernel(image, source);
            // The last row has no padding and is left out. For the others the index counts back
            // from the start of the next row: with a stride of 128, row 0 has its marks at bytes
            // 116 to 127.
            for (int y = 0; y + 1 < size.height; ++y)
                for (size_t i = 0; i < padding; ++i)
                    ASSERT_EQ(memory[static_cast<size_t>(y + 1) * stride - 1 - i], 0xA5)
                        << "kernel " << &kernel - kernels << ", " << size.width;
        }
    }
}

TEST(Kernels, StopAndTell) {
    // The copy is taken before the run, as the filter works in place.
    LImageBuffer image = Noise(PixelBGRA32, 4000, 2000), before;  // large enough to be stopped on the way
    before.CopyFrom(image);
    ImpatientTask impatient;
    EXPECT_EQ(DenoiseNonLocalMeans(impatient, image, {0.1f, 1}), LResult::Cancelled);
    // Cancelled alone would not show that work was saved; progress below 1 shows that it ended
    // early.
    EXPECT_LT(impatient.progress, 1);
    EXPECT_EQ(PixelAt(image, 0, 0), PixelAt(before, 0, 0)) << "as it was";

    // Each band hands out its rows through Next, which sets y and returns false when none are
    // left. No row may lie past the count given.
    const LResult result = ForRows(plainTask, 1000, [](LRowBand& rows) {
        for (int y; rows.Next(y);) EXPECT_LT(y, 1000);
    });
    EXPECT_EQ(result, LResult::Done);
}

// Grains that follow from those beside them would draw cloth.
TEST(Kernels, GrainsOfNoiseHaveNoPattern) {
    constexpr int kSide = 256, kFarthest = 140;
    // The margin of 140 keeps the shifted grain inside the image: the farthest one read is at 255
    // + 139 = 394 of 396.
    LImageBuffer image(PixelBGRA32, kSide + kFarthest, kSide + kFarthest);
    image.Fill(0xFF808080);
    ASSERT_EQ(LNoise({.strength = 1, .time = 40}).Apply(plainTask, image), LResult::Done);
    const auto likeness = [&](int right, int down) {  // 0 for unrelated grains, 1 for equal ones
        double sum = 0;
        for (int y = 0; y < kSide; ++y) {
            for (int x = 0; x < kSide; ++x) {
                // Blue stands for the whole grain. Taking away the middle value makes products of
                // unrelated grains cancel out.
                const auto grainAt = [&](int column, int row) { return (PixelAt(image, column, row) & 255) - 127.0; };
                sum += grainAt(x, y) * grainAt(x + right, y + down);
            }
        }
        // Divides the mean product by the variance of values spread evenly over 255 steps, 255 *
        // 255 / 12, so that equal grains come to about 1.
        return sum / (kSide * kSide) / (255 * 255 / 12.0);
    };
    for (int distance = 1; distance < kFarthest; ++distance) {
        // Over 65536 pairs chance alone gives a spread of about 1/256, so 0.03 is far outside it
        // and a failure means a real pattern.
        EXPECT_NEAR(likeness(distance, 0), 0, 0.03) << distance;
        EXPECT_NEAR(likeness(0, distance), 0, 0.03) << distance;
    }
}

TEST(Kernels, TilesHaveTheMeanOfWhatTheyCover) {
    // The halves differ in alpha so that a mean that ignores alpha shows up in the brick across
    // the border.
    LImageBuffer image = MakeTestImage(200, 100, [](int x, int) { return x < 100 ? 0x80FF0000u : 0xFF0000FFu; });
    ASSERT_EQ(RenderTileRelief(plainTask, image, {5, 0.1, LTileLayout::Bricks}), LResult::Done);
    // Bricks of 40 x 20; the ones of every second row begin at the left edge.
    const uint32_t red = PixelAt(image, 20, 10), blue = PixelAt(image, 180, 10), mixed = PixelAt(image, 100, 10);
    EXPECT_GT(red >> 16 & 255, 240u);
    EXPECT_LT(red & 255, 10u);
    EXPECT_EQ(red >> 24, 0x80u);
    EXPECT_GT(blue & 255, 240u);
    // Weighted by alpha, red is 255 * 128 / (128 + 255) = 85; without the weights it would be
    // about 127.
    EXPECT_NEAR(mixed >> 16 & 255, 85, 12) << "translucent red counts half";
    // At x = 40 two bricks meet. Equal green and blue bytes are taken as the sign of grey.
    EXPECT_EQ(PixelAt(image, 40, 10) & 0xFFFF, (PixelAt(image, 40, 10) >> 8 & 0xFF) * 0x0101) << "grey between them";

    image.Fill(0xFF203040);
    ASSERT_EQ(RenderTileRelief(plainTask, image, {5, 0}), LResult::Done);
    EXPECT_EQ(PixelAt(image, 20, 10), 0xFF203040) << "flat ones keep their colour";

    // No tiles, or tiles vastly larger than the image, have to be refused, whereas a million tiles
    // across 200 pixels, each far smaller than a pixel, still have to work.
    EXPECT_EQ(RenderTileRelief(plainTask, image, {0, 0.1}), LResult::Failed);
    EXPECT_EQ(RenderTileRelief(plainTask, image, {0.00001, 0.1}), LResult::Failed);
    for (const double relief : {0.0, 0.5, 7.0})
        for (const LTileLayout layout : {LTileLayout::Bricks, LTileLayout::Hexagons})
            for (const double count : {1.0, 90.0, 1e6})
                EXPECT_EQ(RenderTileRelief(plainTask, image, {count, relief, layout}), LResult::Done);
}
