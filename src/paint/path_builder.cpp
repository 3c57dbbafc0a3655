/*
 * Records shapes as a list of moves, lines, cubic curves and closes, on which transforms, bounds
 * and hit tests work. Arcs, ellipses, quadratic curves and the outlines of texts are all reduced
 * to these four kinds. figureOpen_ tells whether the next piece continues the current figure or
 * has to begin one. GetPath converts the list into a platform path and keeps it until Add or
 * Transform marks it as outdated, so changes to the list must go through one of them or reset
 * pathValid_ themselves.
 */
#include "paint/path_builder.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "platform/text.h"

namespace {

using Element = LPathBuilder::Element;

constexpr size_t kUsual = 8;  // a number of elements that is enough for most shapes
constexpr double kRadians = std::numbers::pi / 180;

// Computes the bounding box of points and boxes; all zeros if there are none.
class BoxMaker {
public:
    // The box starts inside out, from plus to minus infinity, so the first point sets all four
    // sides. Result recognises an untouched box by left > right.
    void Add(platform::Point p) {
        box_ = {std::min(box_.left, p.x), std::min(box_.top, p.y), std::max(box_.right, p.x),
                std::max(box_.bottom, p.y)};
    }
    platform::Bounds Result() const { return box_.left <= box_.right ? box_ : platform::Bounds(); }

private:
    static constexpr double kFar = std::numeric_limits<double>::infinity();
    platform::Bounds box_ = {kFar, kFar, -kFar, -kFar};
};

platform::Point CurveAt(platform::Point a, const Element& e, double t) {
    // The weights of a cubic Bézier curve, which add up to 1. At t = 0.5 they are 1/8, 3/8, 3/8
    // and 1/8.
    const double u = 1 - t;
    const double f0 = u * u * u, f1 = 3 * u * u * t, f2 = 3 * u * t * t, f3 = t * t * t;
    return {f0 * a.x + f1 * e.control1.x + f2 * e.control2.x + f3 * e.end.x,
            f0 * a.y + f1 * e.control1.y + f2 * e.control2.y + f3 * e.end.y};
}

// Adds the extreme points of one coordinate: the roots of the curve's derivative between its ends.
void AddTurningPoints(BoxMaker& box, platform::Point from, const Element& e, double p0, double p1, double p2,
                      double p3) {
    // A third of the derivative is a*t^2 + b*t + c. For the values 0, 1, 1, 0 this gives a = 0, b
    // = -2 and c = 1, so the curve turns at t = 0.5, where it reaches 0.75.
    const double a = p3 - 3 * p2 + 3 * p1 - p0;
    const double b = 2 * (p2 - 2 * p1 + p0);
    const double c = p1 - p0;
    const auto add = [&](double t) {
        // The ends are left out because GetBounds adds them itself.
        if (t > 0 && t < 1) box.Add(CurveAt(from, e, t));
    };
    // With a tiny `a`, dividing by 2a would be useless, so the equation is solved as a linear one.
    // If all four values are equal, this test fails as 0 < 0, and the division below gives NaN,
    // which `add` rejects.
    if (std::abs(a) < 1e-12 * (std::abs(b) + std::abs(c))) {
        if (b != 0) add(-c / b);
        return;
    }
    const double root = b * b - 4 * a * c;
    // Without a real root, the coordinate only rises or only falls, and the ends are enough.
    if (root < 0) return;
    add((-b + std::sqrt(root)) / (2 * a));
    add((-b - std::sqrt(root)) / (2 * a));
}

}  // namespace

void LPathBuilder::Add(const Element& element) {
    // Reserving never shrinks a vector, so a larger amount set aside by Append stays.
    if (elements_.empty()) elements_.reserve(kUsual);
    elements_.push_back(element);
    pathValid_ = false;
}

void LPathBuilder::MoveTo(platform::Point p) {
    Add({Element::Move, {}, {}, p});
    figureOpen_ = true;
}

void LPathBuilder::StartAt(platform::Point p) {
    // Shapes that begin at a given point use this to attach themselves to an open figure: a line
    // leads to the point, unless the figure already ends there.
    if (!figureOpen_) {
        MoveTo(p);
    } else if (elements_.back().end != p) {
        Add({Element::Line, {}, {}, p});
    }
}

void LPathBuilder::LineTo(platform::Point p) {
    if (figureOpen_) {
        Add({Element::Line, {}, {}, p});
    } else {
        // With no open figure, for example after Close, the point becomes the start of a new one.
        MoveTo(p);
    }
}

void LPathBuilder::AddLine(platform::Point from, platform::Point to) {
    StartAt(from);
    LineTo(to);
}

void LPathBuilder::AddLines(std::span<const platform::Point> points) {
    if (points.size() < 2) return;
    StartAt(points[0]);
    for (const platform::Point p : points.subspan(1)) LineTo(p);
}

void LPathBuilder::CurveTo(platform::Point control1, platform::Point control2, platform::Point end) {
    // Without a current point, the curve starts at its first control point.
    if (!figureOpen_) MoveTo(control1);
    Add({Element::Curve, control1, control2, end});
}

void LPathBuilder::AddBezier(platform::Point start, platform::Point control1, platform::Point control2,
                             platform::Point end) {
    StartAt(start);
    CurveTo(control1, control2, end);
}

void LPathBuilder::AddPolyline(std::span<const platform::Point> points) {
    if (points.empty()) return;
    StartAt(points[0]);
    // The points are a start followed by groups of three: two control points and an end. An
    // incomplete last group is ignored, so 9 points make two curves and leave two points unused.
    for (size_t i = 1; i + 2 < points.size(); i += 3) CurveTo(points[i], points[i + 1], points[i + 2]);
}

void LPathBuilder::AddQuadratic(platform::Point start, platform::Point control, platform::Point end) {
    // The cubic control points lie two thirds of the way from either end to the quadratic one. For
    // 0, 3, 6 they are 2 and 4.
    AddBezier(start, {(start.x + 2 * control.x) / 3, (start.y + 2 * control.y) / 3},
              {(2 * control.x + end.x) / 3, (2 * control.y + end.y) / 3}, end);
}

void LPathBuilder::QuadTo(platform::Point control, platform::Point end) {
    // Needs a current point, so without an open figure it adds nothing, whereas LineTo would start
    // one.
    if (figureOpen_) AddQuadratic(elements_.back().end, control, end);
}

void LPathBuilder::Close() {
    // Closing twice adds one element only.
    if (!figureOpen_) return;
    Add({Element::Close, {}, {}, {}});
    figureOpen_ = false;
}

void LPathBuilder::AddArc(double x, double y, double width, double height, double start, double sweep,
                          double rotation) {
    const double rx = std::abs(width / 2), ry = std::abs(height / 2);
    sweep = std::clamp(sweep, -360.0, 360.0) * kRadians;
    start *= kRadians;
    // Converts an angle, as seen from the centre, to the parameter of the ellipse. They never differ by half a turn.
    const auto parameter = [&](double angle) { return std::atan2(std::sin(angle) * rx, std::cos(angle) * ry); };
    // For a 200 by 100 ellipse, 45 degrees become atan2(2, 1), about 63.4 degrees.
    const double from = parameter(start);
    double turn = parameter(start + sweep) - from;
    // atan2 loses whole turns, so they are added back to come closest to the sweep. On a circle, a
    // sweep of 270 from 0 first gives -90, and one full turn makes it 270 again. A sweep of 360
    // gives about 0 and becomes a full turn the same way.
    turn += 2 * std::numbers::pi * std::round((sweep - turn) / (2 * std::numbers::pi));
    AddEllipseArc({x + rx, y + ry}, rx, ry, rotation * kRadians, from, turn);
}

void LPathBuilder::AddEllipseArc(platform::Point centre, double rx, double ry, double rotation, double from,
                                 double turn) {
    // A sum is finite only if all its parts are, so one test covers every argument. A turn of 0
    // would lead to a division by 0 curves.
    if (!std::isfinite(centre.x + centre.y + rx + ry + rotation + from + turn) || turn == 0) return;
    const double cosine = std::cos(rotation), sine = std::sin(rotation);
    const auto turned = [&](double x, double y) {
        return platform::Point{cosine * x - sine * y, sine * x + cosine * y};
    };
    const auto at = [&](double t) {
        const platform::Point p = turned(rx * std::cos(t), ry * std::sin(t));
        return platform::Point{centre.x + p.x, centre.y + p.y};
    };

    // Uses one curve for every started 45 degrees. The small subtraction keeps a rounding error
    // from adding another: 90 degrees make 2 curves, not 3.
    const int curves = static_cast<int>(std::ceil(std::abs(turn) / (std::numbers::pi / 4) - 1e-9));
    const double step = turn / curves;
    const double reach = 4.0 / 3 * std::tan(step / 4);  // the length of the handles along the tangents
    StartAt(at(from));
    for (int i = 0; i < curves; ++i) {
        const double t0 = from + i * step, t1 = from + (i + 1) * step;
        // The derivatives at both ends. They already contain the radii, so `reach` is a plain
        // factor, about 0.265 for 45 degrees.
        const platform::Point d0 = turned(-rx * std::sin(t0), ry * std::cos(t0));
        const platform::Point d1 = turned(-rx * std::sin(t1), ry * std::cos(t1));
        const platform::Point p0 = at(t0), p1 = at(t1);
        CurveTo({p0.x + reach * d0.x, p0.y + reach * d0.y}, {p1.x - reach * d1.x, p1.y - reach * d1.y}, p1);
    }
}

void LPathBuilder::AddEllipse(double x, double y, double width, double height) {
    // Forgets the open figure without closing it, so that AddArc begins with a move instead of a
    // line from the last point.
    figureOpen_ = false;
    AddArc(x, y, width, height, 0, 360);
    Close();
}

void LPathBuilder::AddRect(double x, double y, double width, double height) {
    MoveTo({x, y});
    LineTo({x + width, y});
    LineTo({x + width, y + height});
    LineTo({x, y + height});
    Close();
}

void LPathBuilder::AddRoundRect(double x, double y, double width, double height, double radius, unsigned corners) {
    // Limits the radius to half the shorter side, so that arcs don't overlap: 100 by 30 with
    // radius 20 gets 15. Width and height must not be negative, since std::clamp needs its limits
    // in order.
    const double r = std::clamp(radius, 0.0, std::min(width, height) / 2);
    // Corners that aren't in `corners` get no inset, so the lines meet there at a right angle.
    const auto inset = [&](Corners corner) { return corners & corner ? r : 0; };
    const auto arc = [&](Corners corner, double ax, double ay, double start) {
        if (corners & corner && r > 0) AddArc(ax, ay, 2 * r, 2 * r, start, 90);
    };
    figureOpen_ = false;
    AddLine({x + inset(TopLeft), y}, {x + width - inset(TopRight), y});
    arc(TopRight, x + width - 2 * r, y, -90);
    LineTo({x + width, y + height - inset(BottomRight)});
    arc(BottomRight, x + width - 2 * r, y + height - 2 * r, 0);
    LineTo({x + inset(BottomLeft), y + height});
    arc(BottomLeft, x, y + height - 2 * r, 90);
    LineTo({x, y + inset(TopLeft)});
    arc(TopLeft, x, y, 180);
    Close();
}

void LPathBuilder::AddText(std::string_view text, const LGuiFont& font, int align, platform::Point anchor) {
    if (text.empty()) return;
    platform::TextBox box;
    const platform::TextLayout unbounded{std::string(text), font.Native(), box};
    // Alignment needs a width, so the text is first laid out without limits, and then again in a
    // box as wide as its longest line.
    box.width = unbounded.used().w;
    box.align = align;
    const platform::TextLayout layout =
        align == platform::TextBox::Left ? unbounded : platform::TextLayout{std::string(text), font.Native(), box};
    const auto lines = layout.lines();
    if (lines.empty()) return;
    const double before = align == platform::TextBox::Centre ? 0.5 : align == platform::TextBox::Right ? 1 : 0;
    LPathBuilder outline;
    outline.Append(layout.outline());  // the layout begins at the first line
    // `anchor` is the top left corner of the text. The outline is moved down by the ascent, to the
    // baseline, and right to where the first line begins: a centred line of 60 in a width of 100
    // moves by 20.
    outline.Translate(anchor.x + (box.width - lines.front().width) * before, anchor.y + lines.front().ascent);
    Close();
    Append(outline);
}

void LPathBuilder::Append(const LPathBuilder& other, bool join) {
    // Adding to the list while reading it could move the elements and would never reach the end,
    // so a path is appended to itself through a copy.
    if (&other == this) return Append(LPathBuilder(other), join);
    for (size_t i = 0; i < other.elements_.size(); ++i) {
        const Element& element = other.elements_[i];
        // When joining, the first move is dropped, and the next element continues from the current
        // point. If the figure was closed, the move is kept, as there is nothing to continue.
        if (i == 0 && join && !elements_.empty() && element.kind == Element::Move) {
            if (!figureOpen_) MoveTo(element.end);
            continue;
        }
        Add(element);
        figureOpen_ = element.kind != Element::Close;
    }
}

void LPathBuilder::Append(const platform::Path& other) {
    const auto elements = other.elements();
    const bool isAll = elements_.empty();
    if (isAll) {
        // The exact number, since long texts take many megabytes.
        const auto inCurves = static_cast<size_t>(std::ranges::count(elements, 'C', &platform::Path::Element::kind));
        // A platform curve takes three elements, but only one here. With 10 elements, 6 of them
        // 'C', this reserves 10 - 6 / 3 * 2 = 6.
        elements_.reserve(elements.size() - inCurves / 3 * 2);
    }
    for (size_t i = 0; i < elements.size(); ++i) {
        switch (elements[i].kind) {
            case 'M': MoveTo(elements[i].p); break;
            case 'L': LineTo(elements[i].p); break;
            case 'C':
                CurveTo(elements[i].p, elements[i + 1].p, elements[i + 2].p);
                i += 2;
                break;
            default: Close();
        }
    }
    // The list now equals `other`, which saves GetPath from rebuilding it. This has to come after
    // the loop, because Add resets pathValid_.
    if (isAll) path_ = other, pathValid_ = true;
}

void LPathBuilder::Transform(const platform::Affine& matrix) {
    // Mapping the control points of a Bézier curve maps the whole curve, so nothing has to be
    // split.
    for (Element& e : elements_) {
        e.control1 = matrix.map(e.control1);
        e.control2 = matrix.map(e.control2);
        e.end = matrix.map(e.end);
    }
    pathValid_ = false;
}

void LPathBuilder::Translate(double dx, double dy) { Transform({1, 0, 0, 1, dx, dy}); }
void LPathBuilder::Scale(double sx, double sy) { Transform({sx, 0, 0, sy, 0, 0}); }

platform::Bounds LPathBuilder::GetPointBounds() const {
    // Includes control points, so the box can be larger than the shape, but it needs no roots: a
    // curve with the heights 0, 1, 1, 0 gives 1 here and 0.75 in GetBounds.
    BoxMaker box;
    for (const Element& e : elements_) {
        if (e.kind == Element::Close) continue;
        if (e.kind == Element::Curve) {
            box.Add(e.control1);
            box.Add(e.control2);
        }
        box.Add(e.end);
    }
    return box.Result();
}

platform::Bounds LPathBuilder::GetBounds() const {
    BoxMaker box;
    platform::Point from;
    for (const Element& e : elements_) {
        if (e.kind == Element::Close) continue;
        if (e.kind == Element::Curve) {
            // `from` is the end of the previous element, where this curve starts.
            AddTurningPoints(box, from, e, from.x, e.control1.x, e.control2.x, e.end.x);
            AddTurningPoints(box, from, e, from.y, e.control1.y, e.control2.y, e.end.y);
        }
        box.Add(e.end);
        from = e.end;
    }
    return box.Result();
}

platform::Bounds LPathBuilder::GetStrokeBounds(const LLineStyle* style, double width) const {
    // A null style means the default one. The width is used as it is: 0 isn't turned into a device
    // pixel here, as LPaintContext does when drawing.
    const platform::Path stroked = GetPath().stroked((style ? *style : LLineStyle()).ToStroke(width));
    if (stroked.empty()) return {};
    LPathBuilder outline;
    outline.Append(stroked);
    platform::Bounds box = outline.GetBounds();
    // Right and bottom lie one unit beyond the outline, so an outline from 10 to 20 gives 10 to
    // 21.
    box.right += 1;
    box.bottom += 1;
    return box;
}

bool LPathBuilder::HitTestStroke(const LLineStyle* style, platform::Point p, double width) const {
    // `true` counts places where the stroke overlaps itself as inside, so crossings are hit as
    // well.
    return GetPath().stroked((style ? *style : LLineStyle()).ToStroke(width)).contains(p, true);
}

bool LPathBuilder::HitTestFill(platform::Point p) const { return GetPath().contains(p, winding); }

const platform::Path& LPathBuilder::GetPath() const {
    // The reference points to the cached path, whose contents are replaced by the first call after
    // a change. Rebuilding happens in a const method, so threads that share a path need a lock
    // even for reading.
    if (pathValid_) return path_;
    path_ = {};
    for (const Element& e : elements_) {
        switch (e.kind) {
            case Element::Move: path_.moveTo(e.end); break;
            case Element::Line: path_.lineTo(e.end); break;
            case Element::Curve: path_.curveTo(e.control1, e.control2, e.end); break;
            case Element::Close: path_.close(); break;
        }
    }
    pathValid_ = true;
    return path_;
}
