/*
 * Paints borders and vignettes on small images and probes single pixels on both sides of each
 * expected edge. The border tests look for an exact switch between untouched and painted pixels,
 * and the vignette test for a gradual darkening from the centre outwards.
 */
#include "imaging/kernels/border.h"

#include <gtest/gtest.h>

#include "tests/imaging/kernels/images.h"

namespace {

// The paint is opaque although the image is translucent, so a painted pixel has to take over alpha
// as well. Pixels inside must keep all four bytes.
constexpr uint32_t kInside = 0x40102030, kPaint = 0xFFC80000;

}  // namespace

TEST(Border, Shapes) {
    // The width is a share of the shorter side: 0.1 of 50 leaves columns 5 to 94 and rows 5 to 44.
    // At 0.8 the borders meet and nothing is left, and a negative width paints nothing. Circle and
    // Diamond stretch to the image, so with width 0 they reach towards all four sides.
    const struct {
        LBorderShape shape;
        double width;
        std::vector<LPoint> inside, outside;
    } cases[] = {
        {LBorderShape::Rectangle, 0.1, {{5, 5}, {94, 44}}, {{4, 5}, {5, 4}, {95, 44}, {94, 45}}},
        {LBorderShape::Rectangle, 0.8, {}, {{50, 25}, {0, 0}}},
        {LBorderShape::Rectangle, -1, {{0, 0}, {99, 49}}, {}},
        {LBorderShape::RoundedRectangle, 0.1, {{10, 5}, {5, 10}, {7, 7}, {92, 42}}, {{5, 5}, {94, 44}, {6, 6}}},
        {LBorderShape::RoundedRectangle, 0.3, {{50, 15}, {50, 34}}, {{50, 14}, {50, 35}, {15, 15}}},
        {LBorderShape::Circle, 0, {{50, 25}, {1, 25}, {50, 0}}, {{0, 0}, {99, 49}}},
        {LBorderShape::Diamond, 0, {{50, 25}, {50, 1}, {1, 24}}, {{0, 0}, {80, 5}, {99, 49}}},
    };
    for (const auto& c : cases) {
        LImageBuffer image = MakeTestImage(100, 50, [](int, int) { return kInside; });
        ASSERT_EQ((LBorderMask{{200, 0, 0}, c.shape, c.width}.Apply(plainTask, image)), LResult::Done);
        const auto name = static_cast<int>(c.shape);
        for (const LPoint p : c.inside) EXPECT_EQ(PixelAt(image, p.x, p.y), kInside) << name << ": " << p.x;
        for (const LPoint p : c.outside) EXPECT_EQ(PixelAt(image, p.x, p.y), kPaint) << name << ": " << p.x;
    }
}

TEST(Border, InPiecesOfRows) {
    LImageBuffer narrow(PixelBGR24, 2000, 9);
    narrow.Fill(0xFFFFFF);
    ASSERT_EQ((LBorderMask{{200, 0, 0}, LBorderShape::Rectangle, 0.5}.Apply(plainTask, narrow)), LResult::Done);
    // Half of 9 is 4.5, which counts as 4 whole pixels, so columns 4 to 1995 stay. The byte read
    // is blue: 255 in the white image, 0 in the paint.
    EXPECT_EQ(narrow.Row(4)[4 * 3], 255);
    EXPECT_EQ(narrow.Row(4)[1995 * 3], 255);
    EXPECT_EQ(narrow.Row(4)[1996 * 3], 0);
}

TEST(Border, VignetteGrowsOutwards) {
    LImageBuffer image = MakeTestImage(200, 100, [](int, int) { return 0xFFFFFFFFu; });
    ASSERT_EQ(VignetteImage(plainTask, image, {{0, 0, 0}, 0.2, 0.5}), LResult::Done);
    EXPECT_EQ(PixelAt(image, 100, 50), 0xFFFFFFFF);
    EXPECT_EQ(PixelAt(image, 100, 20), 0xFFFFFFFF);
    // Row 20 is 30 above the centre, where the darkening starts. From there to the edge no pixel
    // may be brighter than the one below it.
    for (int y = 20; y > 0; --y) EXPECT_LE(PixelAt(image, 100, y - 1) & 255, PixelAt(image, 100, y) & 255);
    // This pixel is 50 above the centre. Its distance is (2500 - 900) / (6400 - 900), and the strength is a half.
    EXPECT_NEAR(PixelAt(image, 100, 0) & 255, 255 - 37, 1);
    EXPECT_EQ(PixelAt(image, 0, 50), PixelAt(image, 100, 0)) << "as wide as the image";
    EXPECT_EQ(PixelAt(image, 0, 0) >> 24, 255u);

    // With a single row there is hardly any height to measure distances by, yet the call has to
    // succeed.
    LImageBuffer flat = MakeTestImage(50, 1, [](int, int) { return 0xFFFFFFFFu; });
    EXPECT_EQ(VignetteImage(plainTask, flat, {{0, 0, 0}, 0.2, 1}), LResult::Done);
}
