// The pencil's strokes: its many points are drawn onto smooth curves and thinned out.
#include <algorithm>
#include <cmath>
#include <limits>

#include "model/time_math.h"
#include "model/values/vertex_path.h"

namespace {

constexpr size_t kFirstMoved = 4;   // the stroke's first points stay where they are
constexpr int kMostSteps = 100000;  // on one curve; more than strokes on any canvas take

// ((a * u + b) * u + c) * u + start: strokes ask it for millions of points.
struct Curve {
    MVPoint start, end, a, b, c;

    Curve(MVPoint p0, MVPoint p1, MVPoint p2, MVPoint p3)
        : start(p0), end(p3), a(p3 - p0 - (p2 - p1) * 3), b((p0 + p2 - p1 * 2) * 3), c((p1 - p0) * 3) {}
    MVPoint At(double u) const { return ((a * u + b) * u + c) * u + start; }
};

bool isWithin(MVPoint a, MVPoint b, double distance) {
    return std::abs(a.x - b.x) <= distance && std::abs(a.y - b.y) <= distance;
}

// Walks along the curve in strides of about `spacing`, starting from `point`. Where the last stride ended, when it met
// its length and the curve's end comes next; else the point itself.
MVPoint walk(const Curve& curve, MVPoint point, double step, double spacing, double tolerance) {
    const auto squared = [&](double strides) { return strides * strides * spacing * spacing; };
    const double shortest = squared(1 - tolerance), full = squared(1), longest = squared(1 + tolerance);
    MVPoint from = point;
    double u = 0;
    int stride = 1;  // in steps
    for (int steps = 0; steps < kMostSteps; ++steps) {
        bool accepted = false, back = false, forward = false;
        for (; steps < kMostSteps; ++steps) {
            const MVPoint way = curve.At(u) - from;
            const double length = way.x * way.x + way.y * way.y;
            if (back || length >= full) {
                back = true;
                accepted = length <= full || forward || length < longest;
                if (accepted || u <= 0) break;
                u -= step;
                --stride;
            } else {
                accepted = length > shortest;
                if (accepted) break;
                u += step;
                if (u > 1) return point;
                forward = true;
                ++stride;
            }
        }
        const double next = u + stride * step;
        if (next >= 1) return accepted ? curve.At(u) : point;
        from = curve.At(u);
        u = next;
    }
    return point;
}

void drawOntoCurves(MVVertices& vertices, double brushSize, double tolerance) {
    const double spacing = 0.0001 / brushSize;
    double step = 0.5;
    for (size_t i = kFirstMoved; i + 2 < vertices.size(); ++i) {
        const Curve curve(vertices[i - 4].point, vertices[i - 3].point, vertices[i - 2].point, vertices[i - 1].point);
        while (step > std::numeric_limits<float>::min() && !(isWithin(curve.At(step), curve.start, spacing / 15) &&
                                                             isWithin(curve.At(1 - step), curve.end, spacing / 15))) {
            step /= 2;
        }
        vertices[i].point = walk(curve, vertices[i].point, step, spacing, tolerance);
    }
}

bool isNearlySame(double value, double previous) { return value != 0 && std::abs((value - previous) / value) < 0.005; }

}  // namespace

void MVVertexPath::SmoothStroke(double brushSize, double tolerance) {
    const auto isFinite = [](const MVPathVertex& v) { return std::isfinite(v.point.x) && std::isfinite(v.point.y); };
    const size_t count = constant.size();
    if (count < 5 || !(brushSize > 0) || !std::ranges::all_of(constant, isFinite)) return;
    MVVertices vertices = constant;
    if (count > 6) drawOntoCurves(vertices, brushSize, tolerance);

    smoothedStroke = true;
    flatLayout = false;
    curveFlags.assign(count, 0);
    if (count > 5) {
        for (size_t i = kFirstMoved; i + 1 < vertices.size();) {
            curveFlags[i] = true;
            const MVPoint point = vertices[i].point, previous = vertices[i - 1].point;
            if (isNearlySame(point.x, previous.x) && isNearlySame(point.y, previous.y)) {
                curveFlags.erase(curveFlags.begin() + static_cast<ptrdiff_t>(i) - 1);
                vertices.erase(vertices.begin() + static_cast<ptrdiff_t>(i) - 1);
            } else {
                ++i;
            }
        }
    }
    if (vertices.size() > 5) {
        for (size_t i = kFirstMoved; i + 1 < vertices.size(); ++i) {
            MVPathVertex& vertex = vertices[i];
            if (isWithin(vertex.before, vertex.after, kTolerance)) vertex.before = vertices[i - 1].point;
        }
    }
    constant = std::move(vertices);
    selection_.resize(constant.size());
}
