/*
 * Checks the plane geometry with small figures that can be worked out by hand, mainly at the edges
 * of each function's range: points on a border, segments without length and curves that shrink to
 * a point.
 */
#include "model/values/plane_geometry.h"

#include <gtest/gtest.h>

TEST(PlaneGeometry, Triangles) {
    EXPECT_TRUE(PointInTriangle({0.2, 0.2}, {0, 0}, {1, 0}, {0, 1}));
    EXPECT_TRUE(PointInTriangle({0.2, 0.2}, {0, 1}, {1, 0}, {0, 0})) << "either way round";
    EXPECT_FALSE(PointInTriangle({0.5, 0}, {0, 0}, {1, 0}, {0, 1})) << "on an edge";
    // All three corners lie on one line, so there is no inside.
    EXPECT_FALSE(PointInTriangle({0.5, 0}, {0, 0}, {1, 0}, {2, 0}));
}

TEST(PlaneGeometry, Segments) {
    EXPECT_EQ(NearestPointOnSegment({1, 5}, {0, 0}, {4, 0}), (MVPoint{1, 0}));
    EXPECT_EQ(NearestPointOnSegment({9, 5}, {0, 0}, {4, 0}), (MVPoint{4, 0}));
    // A segment without length has no direction to project on; its only point is the answer.
    EXPECT_EQ(NearestPointOnSegment({9, 5}, {1, 1}, {1, 1}), (MVPoint{1, 1}));

    const MVRectangle box = {0, 0, 2, 1};
    const struct {
        MVPoint a, b;
        bool meets;
    } cases[] = {
        {{-1, -1}, {3, 3}, true},     {{-1, 1}, {1, 3}, false},    {{-1, 0}, {1, 2}, true},  // touches the corner
        {{1, 5}, {1, -5}, true},      {{3, 5}, {3, -5}, false},    {{-1, 2}, {5, 2}, false},
        {{0.5, 0.5}, {1, 0.5}, true}, {{3, 0.5}, {-1, 0.5}, true},
    };
    // Ends outside the box decide nothing by themselves: the line from {1, 5} to {1, -5} still
    // goes through it.
    for (const auto& c : cases) EXPECT_EQ(SegmentIntersectsRect(c.a, c.b, box), c.meets) << c.a.x << "," << c.a.y;
}

TEST(PlaneGeometry, NearestOnCurve) {
    const MVPoint a = {0, 0}, b = {0, 1}, c = {1, 1}, d = {1, 0};
    EXPECT_NEAR(NearestBezierParameter(a, b, c, d, BezierPoint(a, b, c, d, 0.3)).u, 0.3, 1e-9);
    // The curve ends at d, the nearest it gets to this point.
    EXPECT_NEAR(NearestBezierParameter(a, b, c, d, {5, -5}).u, 1, 1e-12);
    EXPECT_EQ(NearestBezierParameter(a, a, a, a, d).u, 0);
}
