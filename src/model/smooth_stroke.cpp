// Smooths pencil strokes: replaces the many points of the mouse by a few vertices with curves near these points.
#include <algorithm>
#include <cmath>
#include <optional>

#include "model/values/plane_geometry.h"
#include "model/values/vertex_path.h"

namespace {

constexpr int kMostRefinements = 4;   // attempts to improve a curve, before it is divided
constexpr double kTangentReach = 3;   // in tolerances; nearer points are too inexact for a direction
constexpr double kWorthRefining = 4;  // in tolerances; curves with larger errors are divided at once
constexpr double kBulge = 0.25;       // how far a curve may leave the line between two points, in lengths of that

double Length(MVPoint a) { return std::hypot(a.x, a.y); }
MVPoint Unit(MVPoint a) {
    const double length = Length(a);
    return length > 0 ? a / length : MVPoint();
}

struct Curve {
    MVPoint from, after, before, to;

    MVPoint At(double t) const { return BezierPoint(from, after, before, to, t); }
    // Moves a parameter towards the nearest point of the curve (a step of Newton's method).
    double Refine(MVPoint point, double t) const {
        const double s = 1 - t;
        const MVPoint first = ((after - from) * (s * s) + (before - after) * (2 * s * t) + (to - before) * (t * t)) * 3;
        const MVPoint second = ((before - after * 2 + from) * s + (to - before * 2 + after) * t) * 6;
        const MVPoint way = At(t) - point;
        const double slope = Dot(first, first) + Dot(way, second);
        return slope > 0 ? std::clamp(t - Dot(way, first) / slope, 0.0, 1.0) : t;
    }
};

class Fitter {
public:
    Fitter(std::vector<MVPoint> points, double tolerance)
        : points_(std::move(points)), times_(points_.size()), tolerance_(tolerance) {}

    std::vector<Curve> Fit() {
        // The pieces still to be fitted, the next one last. Strokes are too long for recursion.
        struct Piece {
            size_t first, last;
            MVPoint start, end;  // directions into the curve
        };
        const size_t last = points_.size() - 1;
        std::vector<Piece> pieces = {{0, last, Direction(0, 1), Direction(last, -1)}};
        std::vector<Curve> curves;
        while (!pieces.empty()) {
            const Piece piece = pieces.back();
            pieces.pop_back();
            size_t farthest = 0;
            if (const auto curve = FitOne(piece.first, piece.last, piece.start, piece.end, farthest)) {
                curves.push_back(*curve);
                continue;
            }
            const MVPoint through = Unit(Direction(farthest, 1) - Direction(farthest, -1));
            pieces.push_back({farthest, piece.last, through, piece.end});
            pieces.push_back({piece.first, farthest, piece.start, through * -1});
        }
        return curves;
    }

private:
    // The direction of the stroke at a point, forwards or backwards.
    MVPoint Direction(size_t index, int step) const {
        MVPoint way;
        for (size_t i = index + static_cast<size_t>(step); i < points_.size(); i += static_cast<size_t>(step)) {
            way = points_[i] - points_[index];
            if (Length(way) >= kTangentReach * tolerance_) break;
        }
        return Unit(way);
    }

    std::optional<Curve> FitOne(size_t first, size_t last, MVPoint start, MVPoint end, size_t& farthest) {
        if (last - first < 2) return MakeCurve(first, last, start, end, Length(points_[last] - points_[first]) / 3);
        times_[first] = 0;
        for (size_t i = first + 1; i <= last; ++i) times_[i] = times_[i - 1] + Length(points_[i] - points_[i - 1]);
        const double length = times_[last];
        for (size_t i = first; i <= last; ++i) times_[i] /= length;
        for (int round = 0; round <= kMostRefinements; ++round) {
            const Curve curve = FindHandles(first, last, start, end);
            double distance = 0;
            for (size_t i = first + 1; i < last; ++i) {
                const double away = Length(curve.At(times_[i]) - points_[i]);
                if (away <= distance) continue;
                distance = away;
                farthest = i;
            }
            if (distance <= tolerance_) {
                if (const std::optional<size_t> loop = FindLoop(curve, first, last)) {
                    farthest = *loop;
                    break;
                }
                return curve;
            }
            if (distance > kWorthRefining * tolerance_) break;
            for (size_t i = first + 1; i < last; ++i) times_[i] = curve.Refine(points_[i], times_[i]);
        }
        return {};
    }

    // Near few points, a curve can still make a detour between them. Returns the point beside it, if there is one.
    std::optional<size_t> FindLoop(const Curve& curve, size_t first, size_t last) const {
        for (size_t i = first; i < last; ++i) {
            const MVPoint from = points_[i], to = points_[i + 1];
            for (const double part : {0.25, 0.5, 0.75}) {
                const MVPoint at = curve.At(std::lerp(times_[i], times_[i + 1], part));
                if (Length(at - NearestPointOnSegment(at, from, to)) > tolerance_ + kBulge * Length(to - from))
                    return i == first ? i + 1 : i;
            }
        }
        return {};
    }

    // Fits the handles of a curve to the points, by least squares.
    Curve FindHandles(size_t first, size_t last, MVPoint start, MVPoint end) const {
        double c00 = 0, c01 = 0, c11 = 0, x0 = 0, x1 = 0;
        const MVPoint from = points_[first], to = points_[last];
        for (size_t i = first; i <= last; ++i) {
            const double t = times_[i], s = 1 - t;
            const MVPoint a = start * (3 * s * s * t), b = end * (3 * s * t * t);
            const MVPoint rest = points_[i] - from * (s * s * (s + 3 * t)) - to * (t * t * (t + 3 * s));
            c00 += Dot(a, a);
            c01 += Dot(a, b);
            c11 += Dot(b, b);
            x0 += Dot(a, rest);
            x1 += Dot(b, rest);
        }
        const double determinant = c00 * c11 - c01 * c01, chord = Length(to - from);
        const double after = (x0 * c11 - x1 * c01) / determinant, before = (c00 * x1 - c01 * x0) / determinant;
        const bool isUsable = std::isfinite(after) && std::isfinite(before) && after > 1e-3 * chord &&
                              before > 1e-3 * chord && std::max(after, before) < 3 * chord;
        if (!isUsable) return MakeCurve(first, last, start, end, chord / 3);
        return {from, from + start * after, to + end * before, to};
    }

    Curve MakeCurve(size_t first, size_t last, MVPoint start, MVPoint end, double handle) const {
        return {points_[first], points_[first] + start * handle, points_[last] + end * handle, points_[last]};
    }

    const std::vector<MVPoint> points_;
    std::vector<double> times_;  // the parameter of each point on its curve, 0 to 1
    const double tolerance_;
};

}  // namespace

void MVVertexPath::SmoothStroke(double tolerance) {
    std::vector<MVPoint> points;
    for (const MVPathVertex& vertex : constant) {
        if (!std::isfinite(vertex.point.x) || !std::isfinite(vertex.point.y)) return;
        if (points.empty() || vertex.point != points.back()) points.push_back(vertex.point);
    }
    if (points.size() < 2 || !(tolerance > 0)) return;
    const std::vector<Curve> curves = Fitter(std::move(points), tolerance).Fit();
    MVVertices vertices = {{.before = curves[0].from, .point = curves[0].from}};
    for (const Curve& curve : curves) {
        vertices.back().after = curve.after;
        vertices.push_back({.before = curve.before, .point = curve.to, .after = curve.to});
    }
    constant = std::move(vertices);
    selection_.assign(constant.size(), 0);
    flatLayout = smoothedStroke = false;
    openPath = true;
    curveFlags.clear();
}
