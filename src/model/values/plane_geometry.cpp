/*
 * Answers questions of position for points, segments, quads and cubic curves, by plain calculation
 * without any shared state. Dot measures how far a point lies along a line and Cross on which side
 * of it; the tests for triangles, quads and segments are built on these two. The curve functions
 * share the order of their control points: start, two handles, end.
 */
#include "model/values/plane_geometry.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "model/time_math.h"

double Dot(MVPoint a, MVPoint b) { return a.x * b.x + a.y * b.y; }
double Cross(MVPoint a, MVPoint b) { return a.x * b.y - a.y * b.x; }

MVRectangle Unite(const MVRectangle& a, const MVRectangle& b) {
    // An empty box would otherwise pull the result towards its own coordinates. If both are empty,
    // the second is returned.
    if (a.empty() || b.empty()) return a.empty() ? b : a;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

bool PointInTriangle(MVPoint p, MVPoint a, MVPoint b, MVPoint c) {
    const double ab = Cross(b - a, p - a), bc = Cross(c - b, p - b), ca = Cross(a - c, p - c);
    // Inside, the point is on the same side of all three edges. Both signs are accepted, since the
    // corners may run either way round, as after mirroring. On an edge one product is 0, which
    // fails both tests.
    return (ab > 0 && bc > 0 && ca > 0) || (ab < 0 && bc < 0 && ca < 0);
}

bool PointInQuad(MVPoint p, const MVQuad& quad) {
    const auto [a, b, c, d] = quad.corners;
    const double ab = Cross(b - a, p - a), bc = Cross(c - b, p - b), cd = Cross(d - c, p - c), da = Cross(a - d, p - d);
    return (ab > 0 && bc > 0 && cd > 0 && da > 0) || (ab < 0 && bc < 0 && cd < 0 && da < 0);
}

// Moves each corner outwards by half of what is missing. With width 2 and a least length of 10,
// both sides move by 4. Only the two sides at the first corner are measured, which is enough for a
// parallelogram.
MVQuad WidenQuad(const MVQuad& quad, double least) {
    const MVPoint across = quad.corners[3] - quad.corners[0], down = quad.corners[1] - quad.corners[0];
    const double width = std::hypot(across.x, across.y), height = std::hypot(down.x, down.y);
    // A side without a length is at a right angle to the other one.
    const MVPoint right = width > 0 ? across / width : height > 0 ? MVPoint(down.y, -down.x) / height : MVPoint(1, 0);
    // If both sides are without length, right is (1, 0) and this is (0, 1), so a single point
    // becomes an upright square.
    const MVPoint below = height > 0 ? down / height : MVPoint(-right.y, right.x);
    const MVPoint x = right * (std::max(least - width, 0.0) / 2), y = below * (std::max(least - height, 0.0) / 2);
    const auto [a, b, c, d] = quad.corners;
    return {a - x - y, b - x + y, c + x + y, d + x - y};
}

MVPoint NearestPointOnSegment(MVPoint p, MVPoint a, MVPoint b) {
    const MVPoint way = b - a;
    const double along = Dot(p - a, way), length = Dot(way, way);
    // Also catches a segment without length, where both products are 0, before the division below.
    // Otherwise, from (0, 0) to (10, 0) with p at (3, 4), along is 30 and length 100, which gives
    // (3, 0).
    if (along <= 0) return a;
    return along >= length ? b : a + way * (along / length);
}

bool SegmentIntersectsRect(MVPoint a, MVPoint b, const MVRectangle& rectangle) {
    if (a.x > b.x) std::swap(a, b);
    const double left = std::max(rectangle.left, a.x), right = std::min(rectangle.right, b.x);
    if (left > right) return false;

    // The heights at which the segment enters and leaves the rectangle's columns.
    double first = a.y, last = b.y;
    // An upright segment has no usable slope and keeps its full height.
    if (!IsNearZero(b.x - a.x)) {
        const double slope = (b.y - a.y) / (b.x - a.x);
        first = a.y + (left - a.x) * slope;
        last = a.y + (right - a.x) * slope;
    }
    // From (0, 0) to (10, 10), columns 4 to 6 are crossed at heights 4 to 6. A rectangle from 7 to
    // 9 is missed, though it lies within the segment's bounds.
    return std::max(rectangle.top, std::min(first, last)) <= std::min(rectangle.bottom, std::max(first, last));
}

MVPoint BezierPoint(MVPoint p0, MVPoint p1, MVPoint p2, MVPoint p3, double u) {
    const double r = 1 - u;
    return p0 * (r * r * r) + p1 * (3 * u * r * r) + p2 * (3 * u * u * r) + p3 * (u * u * u);
}

// Mixes neighbouring points three times over. With x at 0, 0, 4, 4 and u = 0.5, the first round
// gives 0, 2, 4, the second 1, 3 and the last 2, the point of the cut.
MVBezierHalves CutBezier(MVPoint p0, MVPoint p1, MVPoint p2, MVPoint p3, double u) {
    const auto mix = [u](MVPoint a, MVPoint b) { return a * (1 - u) + b * u; };
    const MVPoint firstStart = mix(p0, p1), top = mix(p1, p2), secondEnd = mix(p2, p3);
    const MVPoint firstEnd = mix(firstStart, top), secondStart = mix(top, secondEnd);
    return {firstStart, firstEnd, mix(firstEnd, secondStart), secondStart, secondEnd};
}

MVNearestOnBezier NearestBezierParameter(MVPoint p0, MVPoint p1, MVPoint p2, MVPoint p3, MVPoint q) {
    MVNearestOnBezier nearest{0, std::numeric_limits<double>::max()};
    // Tries about 10000 points, so u is only as fine as this step and each call is costly. Of
    // equally near points the first one stays.
    for (double u = 0; u <= 1; u += 0.0001) {
        const MVPoint way = BezierPoint(p0, p1, p2, p3, u) - q;
        if (Dot(way, way) < nearest.squaredDistance) nearest = {u, Dot(way, way)};
    }
    return nearest;
}
