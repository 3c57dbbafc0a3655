/*
 * Renders masks and gradients into small images and compares single pixels, and checks how a list
 * of masks names, selects, moves, copies and deletes them. Positions are fractions of the picture,
 * and with images 100 pixels wide a coordinate of 0.25 lies at pixel 25. The images are grey, so
 * one channel is enough to compare.
 */
#include "model/mask.h"

#include <cmath>

#include <gtest/gtest.h>

#include "model/values/gradient_brush.h"
#include "paint/image_painter.h"
#include "tests/support/stopped_task.h"

namespace {

LPlainTaskContext task;

// The lowest byte is one color channel. In a grey pixel it equals the other two.
int Grey(const LImageBuffer& image, int x, int y) { return static_cast<int>(image.Row<uint32_t>(y)[x] & 255); }

// Maps the unit square to 100 by 100 pixels.
constexpr MVMatrix kPixels = {100, 0, 0, 100, 0, 0};

}  // namespace

TEST(Mask, Rendered) {
    const auto mask = MVMask::CreateRectangular({0.25, 0.25, 0.75, 0.75}, "x");
    mask->GetOpacity().constant = 0.5;
    LImageBuffer image(PixelBGRA32, 100, 100);
    ASSERT_TRUE(mask->Render(task, image, kPixels, 0, 1));
    // Opacity 0.5 gives 127.5, rounded to 0x80, in the color channels only. Alpha stays 255 inside
    // and outside the mask.
    EXPECT_EQ(image.Row<uint32_t>(50)[50], 0xFF808080);
    EXPECT_EQ(image.Row<uint32_t>(10)[50], 0xFF000000);

    mask->GetExpansion().constant = 50;
    ASSERT_TRUE(mask->Render(task, image, kPixels, 0, 0.01));  // the edge moves by 10.24 pixels
    // The edge at 25 moves out to 14.76, so row 16 is inside and row 13 outside. With -50 it moves
    // in to 35.24, between rows 34 and 37.
    EXPECT_EQ(Grey(image, 50, 16), 128);
    EXPECT_EQ(Grey(image, 50, 13), 0);
    mask->GetExpansion().constant = -50;
    ASSERT_TRUE(mask->Render(task, image, kPixels, 0, 0.01));
    EXPECT_EQ(Grey(image, 50, 34), 0);
    EXPECT_EQ(Grey(image, 50, 37), 128);

    mask->GetExpansion().constant = 50;
    mask->GetVertexPath().openPath = true;
    ASSERT_TRUE(mask->Render(task, image, kPixels, 0, 0.01));
    EXPECT_EQ(Grey(image, 16, 50), 128) << "also where the outline is open";

    // A render that is interrupted returns false, so its image must not be taken for a finished
    // one.
    StoppedTask stopped;
    EXPECT_FALSE(mask->Render(stopped, image, kPixels, 0, 1));
}

TEST(Mask, FeatherIsGaussian) {
    // Three sides lie far outside the picture, which leaves one vertical edge at pixel 50 and
    // makes the blur depend on x alone.
    const auto mask = MVMask::CreateRectangular({-5, -5, 0.5, 9}, "x");
    mask->GetFeather().constant = 50;
    LImageBuffer image(PixelBGRA32, 100, 40);
    const double scale = 0.01, sigma = 50 * scale * 20.48;
    ASSERT_TRUE(mask->Render(task, image, kPixels, 0, scale));
    for (int x = 10; x < 90; ++x) {
        // The share of a normal distribution beyond the edge, taken at the middle of the pixel.
        // Sigma is 10.24, so at x = 60 the distance of 10.5 gives about 39. The tolerance is 5.1
        // grey levels.
        const double expected = 255 * 0.5 * std::erfc((x + 0.5 - 50) / (sigma * std::sqrt(2)));
        EXPECT_NEAR(Grey(image, x, 20), expected, 255 * 0.02) << x;
    }
}

TEST(Mask, Lists) {
    MVMaskList list;
    EXPECT_EQ(list.MakeDefaultMaskName(), "Маска 1");
    // The name is made before the mask is appended, so it counts the masks that are already there
    // and yields 1, 2 and 3.
    for (int i = 0; i < 3; ++i) list.AppendChild(MVMask::CreateRectangular({0, 0, 1, 1}, list.MakeDefaultMaskName()));
    EXPECT_TRUE(list.AreAllVerticesSelected()) << "no mask is selected";
    list.Masks()[1].selected = true;
    EXPECT_FALSE(list.AreAllVerticesSelected());

    EXPECT_TRUE(list.SelectVertex(1, 2, false));
    EXPECT_FALSE(list.SelectVertex(1, 2, true)) << "it was selected";
    // A rectangle has the vertices 0 to 3 and the list the masks 0 to 2; indices beyond them are
    // refused.
    EXPECT_FALSE(list.SelectVertex(1, 4, true) || list.SelectVertex(3, 0, true));
    MVVertexPath& path = list.Masks()[1].GetVertexPath();
    // With a key at 0 the path is animated, so the move at 500 adds a second key. Vertex 2 goes
    // from x = 1 to 2, while vertex 1 isn't selected and stays.
    path.SetKeyAtTime(path.constant, 0);
    list.MoveSelectedVertices({1, 0}, 500);
    EXPECT_EQ(path.Keys().size(), 2u);
    EXPECT_EQ(path.GetVertexPoint(2, 500)->x, 2);
    EXPECT_EQ(path.GetVertexPoint(1, 500)->x, 1);
    EXPECT_TRUE(list.HasAnimation());

    const auto copy = CloneNode(list);
    EXPECT_EQ(copy->Masks()[1].name, "Маска 2");
    EXPECT_FALSE(copy->Masks()[1].selected);
    // The selected mask was the one with keys, so the animation goes with it.
    list.DeleteSelectedMasks();
    EXPECT_EQ(list.GetChildren().size(), 2u);
    EXPECT_FALSE(list.HasAnimation());
}

TEST(Gradient, Painted) {
    const auto colorAt = [](const MVGradient& gradient, int x, int y) {
        LImageBuffer image(PixelBGRA32, 100, 100);
        LImagePainter painter(image);
        painter->FillRect(*CreateGradientBrush(gradient, {0, 0, 100, 100}, 255), 0, 0, 100, 100);
        return static_cast<int>(image.Row<uint32_t>(y)[x] & 255);
    };
    // The stops are listed from right to left and must be sorted for painting. Before 0.2 and
    // after 0.8 the outer colors continue; halfway between them lies 128.
    const MVGradient linear{.stops = {{{1, 1, 1}, 0.8f}, {{0, 0, 0}, 0.2f}}};
    EXPECT_EQ(colorAt(linear, 10, 50), 0);
    EXPECT_NEAR(colorAt(linear, 50, 50), 128, 3);
    EXPECT_EQ(colorAt(linear, 95, 50), 255);

    // The centre is at pixel 50 and the radius is 50, so x = 75 is halfway.
    const MVGradient radial{.fromX = 0.5f, .toX = 1, .type = 1};
    EXPECT_NEAR(colorAt(radial, 50, 50), 0, 4);
    EXPECT_NEAR(colorAt(radial, 75, 50), 128, 4);
    EXPECT_NEAR(colorAt(radial, 99, 50), 255, 4);

    // Two stops at half the radius make a hard edge at x = 75, with no blend at 72 or 78.
    const MVGradient rings{.stops = {{{0, 0, 0}, 0}, {{0, 0, 0}, 0.5f}, {{1, 1, 1}, 0.5f}, {{1, 1, 1}, 1}},
                           .fromX = 0.5f,
                           .toX = 1,
                           .type = 1};
    EXPECT_EQ(colorAt(rings, 72, 50), 0);
    EXPECT_EQ(colorAt(rings, 78, 50), 255);

    // The axis runs from (50, 50) to (70, 70), so (60, 60) is halfway. The side vector is half as
    // long: (60, 40) lies a full side vector from the centre, on the rim, though it is as far away
    // as the first point.
    const MVGradient slanted{.fromX = 0.5f, .toX = 0.7f, .toY = 0.7f, .type = 1, .sideX = -0.1f, .sideY = 0.1f};
    EXPECT_NEAR(colorAt(slanted, 60, 60), 128, 8);
    EXPECT_EQ(colorAt(slanted, 60, 40), 255) << "narrower at the sides";
    EXPECT_EQ(CreateGradientBrush({.stops = {}}, {0, 0, 1, 1}, 255), std::nullopt);
}
