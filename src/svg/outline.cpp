/*
 * Turns each kind of geometry into a path, so that painting, measuring and the search for corners
 * can work with one form. A visitor writes into a path that its caller owns; the result is in the
 * shape's own coordinates, without the shape's transformation. Where an outline begins matters,
 * since dashes are counted from there. A separate test recognizes paths that run only along the
 * edges of their bounding box.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "svg/document.h"

namespace {

struct OutlineMaker {
    LPathBuilder& path;

    void operator()(const LSvgCircle& c) const { (*this)(LSvgEllipse{c.cx, c.cy, c.r, c.r}); }
    void operator()(const LSvgEllipse& e) const;
    void operator()(const LSvgLine& line) const { path.AddLine({line.x1, line.y1}, {line.x2, line.y2}); }
    void operator()(const LSvgPolyline& line) const { path.AddLines(line.points); }
    void operator()(const LSvgPolygon& polygon) const {
        path.AddLines(polygon.points);
        path.Close();
    }
    void operator()(const LSvgRect& r) const;
    // This and the pencil replace the path instead of adding to it, so a maker has to be given an
    // empty one, as MakeSvgOutline does.
    void operator()(const LSvgPath& data) const { path = data.outline; }
    void operator()(const LSvgPencil& pencil) const { path = pencil.line; }
    void operator()(const LSvgImage& image) const { path.AddRect(image.x, image.y, image.width, image.height); }
    void operator()(const LSvgText& text) const;
};

// With a single curve for each quarter, like an ellipse that is drawn in the program. Dashes begin at the right.
void OutlineMaker::operator()(const LSvgEllipse& e) const {
    constexpr double kHandle = 0.5522847498307935;
    // The direction of the current quarter's start, turned by 90° after each curve. With y
    // pointing down, the path goes from the right to the bottom, the left and the top. For a
    // radius of 10, the first handle ends 5.52 below the start.
    platform::Point way = {1, 0};
    const auto at = [&](double along, double aside) {
        return platform::Point{e.cx + e.rx * (along * way.x - aside * way.y),
                               e.cy + e.ry * (along * way.y + aside * way.x)};
    };
    path.MoveTo(at(1, 0));
    for (int quarter = 0; quarter < 4; ++quarter) {
        path.CurveTo(at(1, kHandle), at(kHandle, 1), at(0, 1));
        way = {-way.y, way.x};
    }
    path.Close();
}

void OutlineMaker::operator()(const LSvgRect& r) const {
    // A radius that isn't positive takes the value of the other, and neither may exceed half of
    // its side: a 10 by 4 rectangle with rx = 3 and ry = 0 gets the radii 3 and 2.
    const double rx = std::min(r.rx > 0 ? r.rx : r.ry, r.width / 2),
                 ry = std::min(r.ry > 0 ? r.ry : r.rx, r.height / 2);
    if (!(rx > 0) || !(ry > 0)) {
        path.AddRect(r.x, r.y, r.width, r.height);
        return;
    }
    const double right = r.x + r.width, bottom = r.y + r.height;
    path.MoveTo({r.x + rx, r.y});  // dashes begin here
    path.AddArc(right - 2 * rx, r.y, 2 * rx, 2 * ry, 270, 90);
    path.AddArc(right - 2 * rx, bottom - 2 * ry, 2 * rx, 2 * ry, 0, 90);
    path.AddArc(r.x, bottom - 2 * ry, 2 * rx, 2 * ry, 90, 90);
    path.AddArc(r.x, r.y, 2 * rx, 2 * ry, 180, 90);
    path.Close();
}

void OutlineMaker::operator()(const LSvgText& text) const {
    const platform::Font font = platform::Font::make(text.font);
    for (const LSvgTextChunk& chunk : text.chunks) {
        LPathBuilder letters;
        const platform::TextLayout layout(chunk.text, font);
        letters.Append(layout.outline());
        if (text.hasOverline) letters.AddRect(0, -font.ascent(), layout.used().w, font.underlineThickness());
        const double angle = chunk.rotation * std::numbers::pi / 180, cosine = std::cos(angle), sine = std::sin(angle);
        // The order matters: letters are stretched along their still level line, then turned, and
        // moved last. The overline was added before, so it follows them.
        letters.Scale(chunk.stretch, 1);
        letters.Transform({cosine, sine, -sine, cosine, chunk.place.x, chunk.place.y});
        path.Append(letters);
    }
}

}  // namespace

LPathBuilder MakeSvgOutline(const LSvgGeometry& geometry) {
    LPathBuilder path;
    std::visit(OutlineMaker{path}, geometry);
    return path;
}

// Each step must be level or upright and end at a corner of the bounding box. The comparisons are
// exact, so a rectangle whose coordinates were rounded differently by a rotation isn't recognized.
bool IsSvgRectangle(const LPathBuilder& path) {
    using Element = LPathBuilder::Element;
    const platform::Bounds box = path.GetBounds();
    const auto isCorner = [&](platform::Point p) {
        return (p.x == box.left || p.x == box.right) && (p.y == box.top || p.y == box.bottom);
    };
    platform::Point start, at;
    for (const Element& e : path.Elements()) {
        const platform::Point to = e.kind == Element::Close ? start : e.end;
        if (e.kind == Element::Move && &e != &path.Elements().front()) return false;  // for example two lines
        if (e.kind == Element::Move) start = at = to;
        if (e.kind == Element::Curve || !isCorner(to) || (at.x != to.x && at.y != to.y)) return false;
        at = to;
    }
    // An open path is filled as if it were closed, so the missing side must be straight too:
    // (0,0), (10,0), (10,5) fails here.
    return at.x == start.x || at.y == start.y;
}
