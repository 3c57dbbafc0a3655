/*
 * Checks tables that map each channel value to a new one, and the effects built on them. Some
 * tests look at the tables of tones, levels and curves directly; others apply an effect to a small
 * image and read pixels back, which also shows that alpha, row order and chroma are left alone.
 * Effects change the image in place and report an LResult. Identity is the yardstick for settings
 * that must change nothing.
 */
#include "imaging/kernels/tables.h"

#include <cmath>

#include <gtest/gtest.h>

#include "imaging/kernels/curves.h"
#include "tests/imaging/kernels/images.h"

namespace {

LColorTable Identity() {
    LColorTable table;
    for (int i = 0; i < 256; ++i) table[i] = static_cast<uint8_t>(i);
    return table;
}

}  // namespace

TEST(Tables, Values) {
    const LColorTable bright = MakeToneTable(2), dark = MakeToneTable(0.1);
    EXPECT_EQ(MakeToneTable(1), Identity());
    EXPECT_EQ(bright[128], 192);
    EXPECT_EQ(bright[255], 255);
    // A factor below 1 darkens white as well, down to 109 for 0.1, whereas the factor 2 above
    // keeps 255 in place.
    EXPECT_EQ(dark[128], 17);
    EXPECT_EQ(dark[255], 109);
    EXPECT_EQ(MakeToneTable(0)[200], 0);

    EXPECT_EQ(LColorLevels().MakeTable(), Identity());
    // Results beyond the range are clamped instead of wrapping around.
    EXPECT_EQ(LColorLevels{.brightness = 300}.MakeTable()[0], 255);
    // The lowest contrast pulls values to the middle grey 128.
    EXPECT_EQ(LColorLevels{.contrast = -100}.MakeTable()[7], 128);
    // 255 * sqrt(64 / 255) = 127.7, rounded to 128.
    EXPECT_EQ(LColorLevels{.gamma = 2}.MakeTable()[64], 128);
}

TEST(Tables, Effects) {
    const struct {
        std::function<LResult(LImageBuffer&)> apply;
        // Alpha is the top byte and stays the same in these cases. Posterizing uses four ranges of
        // 64 values: 0x3F goes to 0, 0x40 and 0x7F to 0x60, 0x80 and 0xBF to 0xA0, and 0xC0 to
        // 0xFF.
        uint32_t before, after;
    } cases[] = {
        {[](LImageBuffer& image) { return InvertImage(plainTask, image, 1); }, 0x8000FFC8, 0x80FF0037},
        {[](LImageBuffer& image) { return InvertImage(plainTask, image, 0.5); }, 0xFF00FF00, 0xFF807F80},
        {[](LImageBuffer& image) { return PosterizeImage(plainTask, image); }, 0x203F407F, 0x20006060},
        {[](LImageBuffer& image) { return PosterizeImage(plainTask, image); }, 0x0080BFC0, 0x00A0A0FF},
    };
    for (const auto& c : cases) {
        LImageBuffer image = MakeTestImage(9, 2, [&](int, int) { return c.before; });
        ASSERT_EQ(c.apply(image), LResult::Done);
        EXPECT_EQ(PixelAt(image, 8, 1), c.after);
    }
}

TEST(Tables, EveryType) {
    for (int type = 0; type < kPixelTypes; ++type) {
        LImageFormat format(static_cast<LPixelType>(type), 6, 4);
        format.AlignStrides(4);
        format.SetBottomUp(true);
        LImageBuffer image(format), colors(PixelBGRA32, 6, 4);
        image.Fill(0xFFFFFFFF);
        const bool possible = format.GetType() <= PixelNV12;
        ASSERT_EQ(InvertImage(plainTask, image, 1), possible ? LResult::Done : LResult::Failed) << type;
        if (!possible) continue;
        // Packed RGB types are changed as they are; the others that work come out as PixelBGRA32.
        // The row order has to survive the conversion.
        EXPECT_EQ(image.GetType(), IsPackedRgb(format.GetType()) ? type : PixelBGRA32);
        EXPECT_TRUE(image.GetFormat().IsBottomUp());
        ASSERT_TRUE(colors.ConvertFrom(image));
        EXPECT_EQ(PixelAt(colors, 5, 3), 0xFF000000) << type;
    }
}

TEST(Tables, AutoLevels) {
    // Green runs from 50 to 149, with a few pixels beyond; red has a single value.
    LImageBuffer image = MakeTestImage(100, 10, [](int x, int y) {
        // These are 5 of 1000 pixels. If they counted, 255 would be the upper end and the 149 in
        // column 99 couldn't reach 0xFF.
        const bool stray = y == 0 && x < 5;
        return 0xFF640000 | static_cast<uint32_t>(stray ? 255 : 50 + x) << 8;
    });
    ASSERT_EQ(AutoLevelsImage(plainTask, image), LResult::Done);
    // Red and blue have a single value, 100 and 0, so there is no range to stretch, and both go to
    // 0x80.
    EXPECT_EQ(PixelAt(image, 1, 5), 0xFF800080);
    EXPECT_EQ(PixelAt(image, 50, 5), 0xFF807E80);
    EXPECT_EQ(PixelAt(image, 99, 5), 0xFF80FF80);
}

TEST(Tables, HistogramEnds) {
    LHistogram histogram = {};
    EXPECT_EQ(HistogramLowIndex(histogram, 0), 0);
    // A count that isn't reached ends the search at the far side: 255 from below, 0 from above.
    EXPECT_EQ(HistogramLowIndex(histogram, 1), 255);
    EXPECT_EQ(HistogramHighIndex(histogram, 0), 255);
    EXPECT_EQ(HistogramHighIndex(histogram, 1), 0);
    histogram[10] = histogram[20] = histogram[30] = 5;
    // The 5 values at 10 are too few for 6; with those at 20 there are 10. Reaching the count
    // exactly is enough, as the next line shows.
    EXPECT_EQ(HistogramLowIndex(histogram, 6), 20);
    EXPECT_EQ(HistogramHighIndex(histogram, 5), 30);
}

TEST(Curves, GoSmoothlyThroughTheirPoints) {
    EXPECT_EQ(LColorCurve().MakeTable(), Identity());
    const LColorCurve curve = {{{0, 30}, {60, 20}, {128, 200}, {200, 180}, {240, 250}}};
    const LColorTable table = curve.MakeTable();
    for (const LCurvePoint& point : curve.points) EXPECT_NEAR(table[point.x], point.y, 1);
    EXPECT_EQ(table[250], 250) << "flat beyond the last one";

    // The same spline by its tangents instead.
    std::vector<LCurvePoint> p = curve.points;
    // The added ends mirror the second point through the first, 2 * (0, 30) - (60, 20) = (-60,
    // 40), and likewise 2 * (240, 250) - (200, 180) = (280, 320).
    p.insert(p.begin(), {-60, 40});
    p.push_back({280, 320});
    for (size_t i = 1; i + 2 < p.size(); ++i) {
        // Knots are spaced by the square root of the distance, as in a centripetal Catmull-Rom
        // spline. From (60, 20) to (128, 200) the distance is 192.4 and the spacing 13.9.
        const auto knot = [&](size_t a, size_t b) { return std::sqrt(std::hypot(p[b].x - p[a].x, p[b].y - p[a].y)); };
        const double before = knot(i - 1, i), span = knot(i, i + 1), after = knot(i + 1, i + 2);
        const auto at = [&](auto axis, double t) {
            const double a = p[i - 1].*axis, b = p[i].*axis, c = p[i + 1].*axis, d = p[i + 2].*axis;
            const double out = span * ((b - a) / before - (c - a) / (before + span) + (c - b) / span);
            const double in = span * ((c - b) / span - (d - b) / (span + after) + (d - c) / after);
            // A cubic with the tangents out at b and in at c: t = 0 gives b, and at t = 1 the
            // tangents cancel and leave c.
            return b + t * (out + t * (3 * (c - b) - 2 * out - in + t * (2 * (b - c) + out + in)));
        };
        for (double t = 0; t <= 1; t += 0.01) {
            const double x = at(&LCurvePoint::x, t), y = std::clamp(at(&LCurvePoint::y, t), 0.0, 255.0);
            EXPECT_NEAR(table[static_cast<int>(std::lround(x))], y, 4) << x;
        }
    }
}

TEST(Curves, StrangePoints) {
    EXPECT_EQ((LColorCurve{{{128, 200}}}.MakeTable()), Identity());
    EXPECT_EQ((LColorCurve{{{0, 0}, {0, 0}, {255, 255}, {255, 255}}}.MakeTable()), Identity());
    // Two points with the same x make a step and must not cause a division by 0.
    const LColorTable jump = LColorCurve{{{0, 0}, {100, 0}, {100, 255}, {255, 255}}}.MakeTable();
    EXPECT_LT(jump[90], 10);
    EXPECT_GT(jump[110], 245);
    LColorCurve{{{-5000, 7}, {9000, -7}, {3, 3}}}.MakeTable();  // from a damaged file
}

TEST(Curves, ChannelsFirst) {
    const LColorCurve inverse = {{{0, 255}, {255, 0}}}, half = {{{0, 0}, {255, 127}}};
    LImageBuffer image = MakeTestImage(3, 1, [](int, int) { return 0x40FFFFFFu; });
    ASSERT_EQ(ApplyColorCurves(plainTask, image, half, inverse, {}, half), LResult::Done);
    // The curve for the channel comes first, the common one after it. Red goes 255, 0, 0; green
    // 255, 127; blue 255, 127, 63. In the other order red would end at 128.
    EXPECT_EQ(PixelAt(image, 2, 0), 0x40007F3Fu);
}

TEST(Tables, ExposureChangesLumaAlone) {
    LPlainTaskContext task;
    for (const LPixelType type : {PixelYUYV422, PixelYUV420P, PixelYUVJ420P, PixelNV12}) {
        LImageFormat format(type, 4, 2);
        format.AlignStrides(4);
        LImageBuffer image(format);
        ASSERT_TRUE(image.HasPixels()) << type;
        for (int y = 0; y < 2; ++y) std::fill_n(image.Row(y), type == PixelYUYV422 ? 8 : 4, 100);
        // In YUYV rows chroma sits at the odd bytes, so the fill above has set it already; the
        // other types keep it in plane 1.
        if (type != PixelYUYV422) *image.Row(0, 1) = 100;
        ASSERT_EQ(ApplyExposure(task, image, 1), LResult::Done);
        EXPECT_EQ(image.GetType(), type);
        EXPECT_EQ(image.Row(1)[2], type == PixelYUVJ420P ? 103 : 100) << type;
        ASSERT_EQ(ApplyExposure(task, image, 2), LResult::Done);
        EXPECT_GT(image.Row(1)[2], 150) << type;
        EXPECT_EQ(type == PixelYUYV422 ? image.Row(0)[1] : *image.Row(0, 1), 100) << type;
    }
}
