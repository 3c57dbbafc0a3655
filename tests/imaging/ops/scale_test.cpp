/*
 * Checks scaling against a slow bicubic filter in floating point, and against rules that must hold
 * at any tested size: a constant stays constant, hidden colours don't leak, and no colour exceeds
 * its alpha. Weights builds the share of each source pixel along one axis; multiplying the shares
 * for the row and the column gives the exact value. Further tests cover the fitting of sizes,
 * picking of the nearest pixel and the separate stretching code, whose values in whole numbers are
 * listed one by one.
 */
#include "imaging/ops/scale.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include <gtest/gtest.h>

#include "imaging/ops/shrink_yuv.h"
#include "imaging/ops/stretch.h"

namespace {

uint8_t Wave(double x, double y, int channel) {
    // The range of 37.5 to 217.5 leaves room for the overshoot of bicubic weights, so that
    // clamping seldom hides an error.
    return static_cast<uint8_t>(127.5 + 90 * std::sin(x * 0.11 + channel) * std::cos(y * 0.07 - channel));
}

// The same scaling in floating point, pixel by pixel.
double Bicubic(double x) {
    x = std::abs(x);
    // The weight is 1 at 0 and falls to 0 at distances 1 and 2, so without a change of size each
    // pixel keeps its value. Between 1 and 2 it is negative.
    return x < 1 ? 1.5 * x * x * x - 2.5 * x * x + 1 : x < 2 ? -0.5 * x * x * x + 2.5 * x * x - 4 * x + 2 : 0;
}

std::vector<double> Weights(int from, int to, int position) {
    // When shrinking, the filter widens with the step, so that source pixels between two centers
    // still count. When enlarging, it keeps its normal width.
    const double step = static_cast<double>(from) / to, wide = std::max(1.0, step);
    // Pixels are matched by their middles. From 4 to 2 pixels, position 0 gives 0.5 * 2 - 0.5 =
    // 0.5, halfway between source pixels 0 and 1.
    const double center = (position + 0.5) * step - 0.5;
    std::vector<double> weights(from);
    double sum = 0;
    // The cast cuts towards 0, so the range gets one more pixel at both ends. Those out of reach
    // add a weight of 0.
    for (int i = static_cast<int>(center - 2 * wide) - 1; i <= center + 2 * wide + 1; ++i) {
        const double weight = Bicubic((i - center) / wide);
        // Weights that fall outside go to the edge pixel, as if the edge went on for ever.
        weights[std::clamp(i, 0, from - 1)] += weight;
        sum += weight;
    }
    // Sampled at whole pixels, the weights needn't add up to 1, and without this division a flat
    // area would change its brightness.
    for (double& weight : weights) weight /= sum;
    return weights;
}

}  // namespace

TEST(Scale, AsInFloatingPoint) {
    const struct {
        LPixelType type;
        LSize from, to;
        double tolerance = 0.6;  // 0.5 for rounding, and some for the rounded weights
    } cases[] = {
        {PixelBGR24, {37, 23}, {50, 61}},    {PixelBGR24, {301, 40}, {97, 13}},
        {PixelYUV420P, {41, 31}, {83, 17}},  {PixelRGB24, {3, 2}, {70, 40}},
        {PixelYUVJ420P, {1, 1}, {40, 33}},   {PixelBGRA32, {90, 9}, {91, 10}},
        {PixelBGR24, {40, 20}, {40, 30}},    {PixelRGB24, {64, 135}, {16, 33}},
        {PixelYUV420P, {2000, 2}, {600, 1}}, {PixelYUV420P, {700, 300}, {9, 200}, 1.5},  // reduced by averaging first
    };
    for (const auto& c : cases) {
        LImageBuffer source(c.type, c.from.width, c.from.height), target(LImageFormat(c.type, c.to.width, c.to.height));
        // Sets alpha to opaque, so that weighing by alpha doesn't alter the colours, and fills the
        // chroma planes, which aren't compared.
        source.Fill(0xFFFFFFFF);
        const int channels = IsPlanarYuv(c.type) ? 1 : 3, step = IsPlanarYuv(c.type) ? 1 : BitsPerPixel(c.type) / 8;
        // From 700 to 9 columns this is 36 / 700, about 0.05, so the waves become much longer. The
        // other cases stay at 1.
        const double detail = std::min(1.0, 4.0 * c.to.width / c.from.width);  // no more than the result can show
        for (int y = 0; y < c.from.height; ++y)
            for (int x = 0; x < c.from.width; ++x)
                for (int i = 0; i < channels; ++i) source.Row(y)[x * step + i] = Wave(x * detail, y, i);
        ASSERT_TRUE(ScaleImage(target, source));
        for (int y = 0; y < c.to.height; y += 3) {
            const std::vector<double> down = Weights(c.from.height, c.to.height, y);
            for (int x = 0; x < c.to.width; ++x) {
                const std::vector<double> across = Weights(c.from.width, c.to.width, x);
                for (int i = 0; i < channels; ++i) {
                    double exact = 0;
                    for (int sy = 0; sy < c.from.height; ++sy)
                        for (int sx = 0; down[sy] != 0 && sx < c.from.width; ++sx)
                            exact += down[sy] * across[sx] * source.Row(sy)[sx * step + i];
                    // The sum can leave 0 to 255 because of the negative weights, and the kernel
                    // has to clamp as well.
                    ASSERT_NEAR(target.Row(y)[x * step + i], std::clamp(exact, 0.0, 255.0), c.tolerance)
                        << c.type << ": " << x << ", " << y;
                }
            }
        }
    }
}

TEST(Scale, EveryWidthKeepsAConstant) {
    for (int from = 1; from <= 600; from += 7)
        for (int to = 1; to <= 600; to += 13) {
            LImageBuffer source(PixelYUVJ420P, from, 2), target(LImageFormat(PixelYUVJ420P, to, 3));
            // The cast wraps around on purpose of variety alone: any grey will do, as long as it
            // differs between sizes. Full-range YUV keeps the grey value as luma.
            const auto grey = static_cast<uint8_t>(from * 31 + to);
            source.Fill(grey * 0x010101u);
            ASSERT_TRUE(ScaleImage(target, source));
            // An exact match needs rounded weights that add up to precisely one at each position,
            // also at the edges and for a width of 1.
            for (int y = 0; y < 3; ++y) ASSERT_EQ(std::count(target.Row(y), target.Row(y) + to, grey), to) << from;
        }
}

TEST(Scale, YuvShrinksAsIfItWereConvertedFirst) {
    for (const LPixelType type : {PixelYUV420P, PixelYUVJ420P}) {
        LImageBuffer rgb(PixelBGRA32, 201, 121), yuv(type, 201, 121), whole(PixelBGRA32, 201, 121);
        for (int y = 0; y < 121; ++y)
            for (int x = 0; x < 201 * 4; ++x) rgb.Row(y)[x] = x % 4 == 3 ? 255 : Wave(x / 8.0, y / 2.0, x % 4);
        ASSERT_TRUE(yuv.ConvertFrom(rgb) && whole.ConvertFrom(yuv));
        // Half and a quarter of 201 x 121, rounded up. One way converts at full size and then
        // scales; the other shrinks the planes directly, where chroma already has half the
        // resolution, hence the tolerance of 6.
        for (const LSize size : {LSize{101, 61}, LSize{51, 31}}) {
            LImageBuffer expected, shrunk;
            ASSERT_TRUE(ScaleTo(whole, expected, size, false) && ShrinkYuvToBgra(yuv, shrunk, size));
            for (int y = 0; y < size.height; ++y)
                for (int x = 0; x < size.width * 4; ++x) ASSERT_NEAR(shrunk.Row(y)[x], expected.Row(y)[x], 6) << x;
        }
    }
}

TEST(Scale, TransparentPixelsKeepTheirColorToThemselves) {
    for (const LAlpha alpha : {LAlpha::Straight, LAlpha::Premultiplied}) {
        LImageBuffer source(PixelBGRA32, 8, 8, alpha), target;
        source.Fill(0xFF00FF00);
        // With straight alpha, the left half hides red under alpha 0. Premultiplied pixels can't
        // hold such a colour, so they are plain 0.
        for (int y = 0; y < 8; ++y) std::fill_n(source.Row<uint32_t>(y), 4, alpha == LAlpha::Straight ? 0x00FF0000 : 0);
        ASSERT_TRUE(ScaleTo(source, target, {4, 4}, false));
        EXPECT_EQ(target.IsPremultiplied(), source.IsPremultiplied());
        target.Unpremultiply();
        for (int x = 0; x < 4; ++x) {
            const uint32_t color = target.Row<uint32_t>(1)[x];
            EXPECT_EQ(color >> 16 & 255, 0u) << "red shines in";
            // At low alpha the colour is too coarse after unpremultiplying to be compared, so
            // green is checked above 20 alone.
            if (color >> 24 > 20) {
                EXPECT_GT(color >> 8 & 255, 250u);
            }
        }
    }
}

// Fine patterns beside an edge. Bicubic weights would make colours brighter than their alpha, and blending would
// overflow.
TEST(Scale, NoColorExceedsItsAlpha) {
    LImageBuffer source(PixelBGRA32, 32, 32, LAlpha::Premultiplied), target;
    // Row 0 is used as one run over the whole image, which works because rows of 4-byte pixels
    // need no padding. As 32 isn't a multiple of 3, the white dots shift from row to row.
    for (uint32_t i = 0; i < 32 * 32; ++i)
        source.Row<uint32_t>(0)[i] = i % 32 < 16 ? 0 : i % 3 ? 0xFF000000 : 0xFFFFFFFF;
    for (const int size : {20, 45, 77}) {
        ASSERT_TRUE(ScaleTo(source, target, {size, size}, false));
        for (int i = 0; i < size * size; ++i) {
            const uint32_t color = target.Row<uint32_t>(0)[i];
            ASSERT_LE(color & 255, color >> 24) << size;
        }
    }
}

TEST(Scale, EveryTypeInBothWays) {
    for (int type = 0; type < kPixelTypes; ++type)
        for (const LScaleMode mode : {LScaleMode::Nearest, LScaleMode::Smooth}) {
            LImageFormat format(static_cast<LPixelType>(type), 6, 4);
            format.AlignStrides(4);
            format.SetResolution(2835, 2835);
            // Bottom-up rows and aligned strides make sure that the code goes by the format and
            // not by tightly packed rows.
            format.SetBottomUp(true);
            LImageBuffer source(format), target;
            source.Fill(0xFFFFFFFF);
            // Depends on the order of the enum: types up to PixelRGB24 scale in both modes, planar
            // YUV in smooth mode alone.
            const bool possible = type <= PixelRGB24 || (mode == LScaleMode::Smooth && IsPlanarYuv(source.GetType()));
            ASSERT_EQ(ScaleTo(source, target, {3, 9}, false, mode), possible) << type;
            // A refused call has to leave the target without pixels.
            ASSERT_EQ(target.HasPixels(), possible);
            if (!possible) continue;
            LImageBuffer colors(PixelBGRA32, 3, 9);
            ASSERT_TRUE(colors.ConvertFrom(target));
            for (int y = 0; y < 9; ++y)
                for (int x = 0; x < 3; ++x) ASSERT_EQ(colors.Row<uint32_t>(y)[x], 0xFFFFFFFF) << type;
            EXPECT_EQ(target.GetFormat().GetResolutionX(), 2835u);
        }
}

TEST(Scale, FittedSizes) {
    const struct {
        LSize source, box, rounded, cut;
    } cases[] = {
        {{1000, 10}, {50, 50}, {50, 1}, {100, 1}},
        {{10, 1000}, {50, 50}, {1, 50}, {1, 100}},
        {{40, 30}, {20, 20}, {20, 15}, {20, 15}},
    };
    for (const auto& c : cases) {
        const LImageBuffer source(PixelBGR24, c.source.width, c.source.height);
        LImageBuffer target;
        // Here the box wins: 10 * 50 / 1000 = 0.5 is raised to a height of 1, and the width stays
        // 50.
        ScaleTo(source, target, c.box, true);
        EXPECT_EQ(target.GetSize(), c.rounded);
        // Here the proportions win: with a height of 1, the scale is a tenth and the width 1000 /
        // 10 = 100, beyond the box of 50.
        ScaleImageRect(source, {0, 0, c.source.width, c.source.height}, target, c.box, true);
        EXPECT_EQ(target.GetSize(), c.cut);
        EXPECT_FALSE(ScaleTo(LImageBuffer(), target, c.box, true));
        EXPECT_FALSE(target.HasPixels());
    }
}

TEST(Scale, NearestTakesTheMiddle) {
    LImageBuffer source(PixelBGRA32, 6, 1), target;
    for (uint32_t x = 0; x < 6; ++x) source.Row<uint32_t>(0)[x] = x;
    // The rectangle is clipped to columns 1 to 5, so a step is 2.5 columns. The middles lie at
    // 1.25 and 3.75, which picks 1 + 1 = 2 and 1 + 3 = 4.
    ASSERT_TRUE(ScaleImageRect(source, {1, 0, 20, 1}, target, {2, 1}, false, LScaleMode::Nearest));
    EXPECT_EQ(target.Row<uint32_t>(0)[0], 2u);
    EXPECT_EQ(target.Row<uint32_t>(0)[1], 4u);
}

// Stretches a row and a column of the same values. In rows of YUV planes, the first gap comes before the first value if
// the row grows enough.
TEST(Stretch, ByWholeNumbers) {
    using Line = std::vector<int>;
    // Half of 31 is 15, the grey between black and white with 5 bits per channel. In RGB555 mixed
    // pixels get the top bit set, while copied ones keep theirs; in ARGB1555 that bit is alpha,
    // and mixing 0 with 1 gives 0.
    constexpr int kOpaque = 0x8000, kWhite = 0x7FFF, kGrey = 15 << 10 | 15 << 5 | 15;
    // From 2 to 6 values, a column of 100 and 0 steps down by thirds, 100, 66, 33, 0, and repeats
    // the last value. Shrunk columns end in the last source value, such as 240, where the row ends
    // in a mixed 219.
    const struct {
        LPixelType type;
        Line from, row, column;
    } cases[] = {
        {PixelYUV420P, {10, 20}, {10, 20, 20}, {10, 20, 20}},
        {PixelYUV420P, {10, 20}, {15, 20, 20, 20, 20}, {10, 15, 20, 20, 20}},
        {PixelYUV420P, {100, 0}, {75, 25, 0, 0, 0, 0}, {100, 66, 33, 0, 0, 0}},
        {PixelYUVJ420P,
         {0, 100, 200},
         {50, 100, 124, 149, 173, 200, 200, 200, 200},
         {0, 50, 100, 124, 149, 173, 200, 200, 200}},
        {PixelYUVJ420P, {0, 50, 100, 150, 200}, {0, 50, 124}, {0, 50, 200}},
        {PixelBGRA32, {7, 5, 3}, {7, 5, 3}, {7, 5, 3}},
        {PixelRGBA32, {0, 200}, {0, 99, 200, 200}, {0, 99, 200, 200}},
        {PixelBGR24, {0, 40, 80, 120, 160, 200, 240}, {0, 59, 219}, {0, 59, 240}},
        {PixelRGB555, {0, kWhite}, {0, kGrey | kOpaque, kWhite, kWhite}, {0, kGrey | kOpaque, kWhite, kWhite}},
        {PixelARGB1555, {0, 0xFFFF}, {0, kGrey, 0xFFFF, 0xFFFF}, {0, kGrey, 0xFFFF, 0xFFFF}},
    };
    for (const auto& c : cases)
        for (const bool isRow : {true, false}) {
            const Line& expected = isRow ? c.row : c.column;
            const int from = static_cast<int>(c.from.size()), to = static_cast<int>(expected.size());
            // The other direction grows from 2 equal lines to 3, so it must not affect the values.
            LImageBuffer source(c.type, isRow ? from : 2, isRow ? 2 : from),
                target(c.type, isRow ? to : 3, isRow ? 3 : to);
            const int bytes = IsPlanarYuv(c.type) ? 1 : BitsPerPixel(c.type) / 8;
            const auto at = [&](LImageBuffer& image, int x, int y) { return image.Row(y) + x * bytes; };
            source.Fill(0xFF808080);
            for (int i = 0; i < from; ++i)
                for (int other = 0; other < 2; ++other) {
                    uint8_t* const pixel = isRow ? at(source, i, other) : at(source, other, i);
                    std::fill_n(pixel, bytes, static_cast<uint8_t>(c.from[i]));
                    // The fill wrote the low byte twice; 16-bit pixels need their own high byte.
                    if (bytes == 2) pixel[1] = static_cast<uint8_t>(c.from[i] >> 8);
                }
            ASSERT_TRUE(IsPlanarYuv(c.type) ? ScalePlanarFrame(target, source) : StretchImage(target, source));
            Line result;
            for (int i = 0; i < to; ++i) {
                const uint8_t* const pixel = isRow ? at(target, i, 2) : at(target, 2, i);
                result.push_back(bytes == 2 ? pixel[0] | pixel[1] << 8 : pixel[0]);
            }
            EXPECT_EQ(result, expected) << c.type;
            // The chroma planes were filled with a flat 128 and have to stay so down to their last
            // row.
            if (bytes == 1) EXPECT_EQ(target.Row(target.GetFormat().PlaneHeight(2) - 1, 2)[1], 128);
        }
    LImageBuffer narrow(PixelBGR24, 1, 9), image(PixelBGR24, 9, 9);
    // A source one pixel wide has no neighbour to mix with and is refused, as are packed types by
    // the planar function.
    EXPECT_FALSE(StretchImage(image, narrow));
    EXPECT_FALSE(ScalePlanarFrame(image, image));
}
