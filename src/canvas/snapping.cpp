/*
 * Finds the small offset that aligns dragged points with nearby shapes. SnapToQuads does the
 * geometry for objects and grid alike: corners come first, then the nearest edge, then a pair of
 * edges for two different points. MVCanvasSnapping collects the quads of the resting objects once
 * and tries them before the grid, whose cells are looked up for each call. Distances are compared
 * in composition units, with a reach that is converted from points of the canvas.
 */
#include "canvas/snapping.h"

#include <cmath>
#include <optional>

#include "canvas/snapping_grid.h"
#include "corelib/settings/settings.h"
#include "model/values/plane_geometry.h"
#include "project/app_settings.h"

namespace {

constexpr double kReach = 10;       // in points of the canvas
constexpr double kParallel = 1e-6;  // the sine of the angle below which edges count as parallel

double SquaredLength(MVPoint p) { return p.x * p.x + p.y * p.y; }

struct Edge {
    MVPoint from, to;
    MVPoint point;  // the dragged point

    MVPoint Direction() const { return to - from; }
    MVPoint Offset() const { return NearestPointOnSegment(point, from, to) - point; }
};

// Visits each edge of the quads with each of the points.
template <class Visit>
void ForEachEdge(std::span<const MVPoint> points, std::span<const MVQuad> quads, Visit visit) {
    for (const MVPoint& point : points) {
        for (const MVQuad& quad : quads) {
            // The remainder closes the quad: the last edge runs from corner 3 back to corner 0.
            for (int i = 0; i < 4; ++i) visit(Edge{quad.corners[i], quad.corners[(i + 1) % 4], point});
        }
    }
}

// Returns the offset that moves both points onto the lines of their edges.
std::optional<MVPoint> FitBoth(const Edge& first, const Edge& second) {
    const MVPoint a = first.Direction(), b = second.Direction();
    const double sine = Cross(a, b);
    // The bound grows with the lengths of the edges, so that it depends only on their angle. An
    // edge without length gives 0 on both sides and is turned away here as well, before the
    // division.
    if (std::abs(sine) <= kParallel * std::sqrt(SquaredLength(a) * SquaredLength(b))) return {};
    const double c = Cross(first.from - first.point, a), d = Cross(second.from - second.point, b);
    // Solves Cross(offset, a) = c and Cross(offset, b) = d. If both points are at the origin, one
    // edge lies on x = 2 and the other on y = 3, the offset is (2, 3).
    return (b * c - a * d) / -sine;
}

double GetReach(const MVCanvasView& view) {
    // The difference of two converted points removes the view's origin. At 500 points per unit,
    // the reach is 0.02.
    return std::abs(view.ViewToComposition({kReach, 0}).x - view.ViewToComposition({}).x);
}

}  // namespace

MVPoint SnapToQuads(std::span<const MVPoint> points, std::span<const MVQuad> quads, double tolerance) {
    std::optional<MVPoint> nearest;
    double distance = tolerance * tolerance;
    const auto offer = [&](MVPoint offset) {
        const double squared = SquaredLength(offset);
        // An offset of exactly the tolerance still counts, and of two equally long ones the first
        // is kept.
        if (squared > distance || (nearest && squared == distance)) return false;
        nearest = offset;
        distance = squared;
        return true;
    };
    // Each corner is the start of exactly one edge, so this meets all of them once. A corner
    // within reach wins even if an edge is nearer.
    ForEachEdge(points, quads, [&](const Edge& edge) { offer(edge.from - edge.point); });  // all corners
    if (nearest) return *nearest;

    std::optional<Edge> first;
    ForEachEdge(points, quads, [&](const Edge& edge) {
        // Each accepted offer is shorter than the one before, so the last edge stored is the
        // nearest.
        if (offer(edge.Offset())) first = edge;
    });
    if (!first) return {};

    // Another point may reach an edge that crosses the first one.
    distance = 2 * tolerance * tolerance;
    ForEachEdge(points, quads, [&](const Edge& edge) {
        // The second edge must be within reach of its own point, too.
        if (edge.point == first->point || SquaredLength(edge.Offset()) > tolerance * tolerance) return;
        const std::optional<MVPoint> offset = FitBoth(*first, edge);
        // Two offsets at right angles, each within the tolerance, add up to at most twice its
        // square. Edges that meet at a narrow angle could demand a much longer move, which this
        // limit prevents.
        if (!offset || SquaredLength(*offset) >= distance) return;
        nearest = offset;
        distance = SquaredLength(*offset);
    });
    // Still the offset to the first edge if no second one fitted.
    return *nearest;
}

// The session must have a composition, and the view must outlive this object, which keeps a
// reference to it.
MVCanvasSnapping::MVCanvasSnapping(const MVCanvasView& view) : view_(view) {
    const MVSourceComposition& composition = *view.session.GetComposition();
    const auto isMoving = [&](const MVObject* object) {
        // A child moves with its selected parent, so the whole chain of parents is checked.
        for (; object; object = composition.FindParentObject(*object)) {
            if (object->selected) return true;
        }
        return false;
    };
    for (const MVObject* object : composition.GetVisibleObjectsAt(composition.currentTime)) {
        if (!isMoving(object)) quads_.push_back(object->GetQuadAtTime(object->GetLocalTime(composition.currentTime)));
    }
    // The composition is 1 high and centred on the origin: with an aspect of 2 it reaches from
    // (-1, -0.5) to (1, 0.5).
    const double right = composition.GetAspect() / 2;
    quads_.emplace_back(MVRectangle{-right, -0.5, right, 0.5});
}

MVPoint MVCanvasSnapping::Snap(std::span<const MVPoint> points, bool toObjects) const {
    const MVPoint offset = toObjects && IsSnappingEnabled() ? SnapToQuads(points, quads_, GetReach(view_)) : MVPoint();
    return offset == MVPoint() ? GetGridOffset(view_, points) : offset;
}

MVPoint GetGridOffset(const MVCanvasView& view, std::span<const MVPoint> points) {
    const MVSourceComposition* const composition = view.session.GetComposition();
    const std::string setting = ReadSetting("Settings", "EnableCanvasSnapping");
    if (!composition || setting.empty() || setting.starts_with('0')) return {};
    const MVSnappingGrid grid(composition->GetAspect(), ReadSettingInt("Settings", "SnappingGridCellSize", 50),
                              view.GetMatrix().a);
    // Only the cells around the points are offered, not the whole grid.
    return SnapToQuads(points, grid.CollectCellQuads(points), GetReach(view));
}

MVPoint SnapToGrid(const MVCanvasView& view, platform::Point at) {
    const MVPoint place = view.ViewToComposition(at);
    return place + GetGridOffset(view, {&place, 1});
}
