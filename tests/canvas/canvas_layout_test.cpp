/*
 * Checks how a composition is placed on a canvas and which part of it has to be rendered. The
 * first test pins GetViewMatrix with points worked out by hand. The second takes that matrix as
 * the yardstick for the matrices in GetRenderArea's result. Both functions need just a composition
 * and sizes, so no window is opened.
 */
#include "canvas/canvas_layout.h"

#include <cmath>

#include <gtest/gtest.h>

TEST(CanvasLayout, TheCompositionFillsTheCanvas) {
    MVSourceComposition composition("Сцена", {16, 9});
    const auto at = [&](MVPoint point) { return GetViewMatrix(composition, {1000, 1000}).map(point); };
    // A composition is 1 unit high and 16/9 units wide around its centre, so 1000 points of width
    // give 562.5 points per unit, and the top edge lies at 500 - 281.25 = 218.75.
    EXPECT_NEAR(at({-8.0 / 9, -0.5}).x, 0, 1e-9);
    EXPECT_NEAR(at({-8.0 / 9, -0.5}).y, 218.75, 1e-9);
    composition.viewZoom = 2;
    EXPECT_EQ(at({}), (MVPoint{500, 500}));
    EXPECT_NEAR(at({-8.0 / 9, -0.5}).x, -500, 1e-9);
    composition.viewOffset = {10, -20};
    EXPECT_EQ(at({}), (MVPoint{510, 480}));
    // No scale can be worked out for a canvas without width, so the default matrix comes back.
    EXPECT_EQ(GetViewMatrix(composition, {0, 1000}), MVMatrix());
}

// For every zoom, offset, scale and quality, the image covers the visible area, lies on whole pixels, and isn't larger
// than the canvas.
TEST(CanvasLayout, OnlyWhatShowsIsRendered) {
    struct Case {
        LAspectRatio aspect;
        double zoom;
        MVPoint offset;
        double quality, scale;
    };
    for (const Case& c :
         {Case{{16, 9}, 1, {}, 1, 1}, Case{{16, 9}, 1, {}, 1.0 / 3, 1}, Case{{16, 9}, 7.3, {90.4, 3}, 1, 2},
          Case{{3, 7}, 0.3, {-120, 77.7}, 0.5, 2}, Case{{1, 1}, 100, {20'000, -20'000}, 0.25, 1},
          Case{{4, 3}, 0.015, {-350, 0}, 1, 1}, Case{{16, 9}, 1, {900, 0}, 1, 1}}) {
        MVSourceComposition composition("Сцена", c.aspect);
        composition.viewZoom = c.zoom;
        composition.viewOffset = c.offset;
        composition.previewQuality = c.quality;
        constexpr platform::Size canvas = {700, 501};
        const MVRenderArea area = GetRenderArea(composition, canvas, c.scale);
        SCOPED_TRACE(testing::Message() << c.zoom << " at " << c.offset.x);
        // Fitted to 700 points of width and moved by 900, this composition starts beyond the right
        // edge.
        EXPECT_EQ(area.place.empty(), c.offset.x == 900);
        if (area.place.empty()) continue;

        const platform::Rect& place = area.place;
        for (const double edge : {place.x, place.y, place.right(), place.bottom()}) {
            EXPECT_NEAR(edge * c.scale, std::round(edge * c.scale), 1e-6);
        }
        EXPECT_TRUE(place.x >= 0 && place.y >= 0 && place.right() <= canvas.w && place.bottom() <= canvas.h);
        // The image has a whole number of pixels, so it may be half a pixel off: 700 points at a
        // quality of 1/3 are 233.33 pixels.
        EXPECT_NEAR(area.size.width, place.w * c.scale * c.quality, 0.51);
        EXPECT_NEAR(area.size.height, place.h * c.scale * c.quality, 0.51);

        // The corners of the image match its place on the canvas, and its pixels match the view matrix.
        ASSERT_NE(area.toPixels.determinant(), 0);
        const MVMatrix toUnits = area.toPixels.inverse();
        for (const MVPoint corner : {MVPoint{}, MVPoint{1, 1}}) {
            const MVPoint unit = toUnits.map({corner.x * area.size.width, corner.y * area.size.height});
            const MVPoint seen = GetViewMatrix(composition, canvas).map(unit), shown = area.toPoints.map(unit);
            EXPECT_NEAR(shown.x, place.x + corner.x * place.w, 1e-6);
            EXPECT_NEAR(shown.y, place.y + corner.y * place.h, 1e-6);
            // Moving the edges to whole pixels may shift the picture against the exact view, but
            // by no more than one pixel.
            EXPECT_LE(std::hypot(seen.x - shown.x, seen.y - shown.y) * c.scale, 1);
        }
    }
}
