#include "platform/path.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "platform/areas.h"
#include "platform/raster/curve.h"
#include "platform/raster/path_impl.h"
#include "platform/raster/prepared_path.h"
#include "platform/windows/qt_types.h"

namespace platform {

namespace {

constexpr size_t kUsual = 16;        // most shapes have no more elements
constexpr double kFarthest = 1e100;  // Qt ignores points much farther away
constexpr double kStrokeDetail = 4;  // strokes are computed at so many times the painted size
constexpr double kDot = 1e-3;        // in line widths; Qt ignores dashes without length
constexpr double kLongDash = 1e9;    // Qt gets lost in much longer ones
constexpr double kMostDashes = 4e4;  // and gaps; lines with more become solid
constexpr double kThick = 4;         // in pixels; gaps in thinner strokes can't be seen

bool isPlace(Point p) { return std::abs(p.x) < kFarthest && std::abs(p.y) < kFarthest; }  // false for NaN

constexpr Qt::PenCapStyle kCaps[] = {Qt::FlatCap, Qt::SquareCap, Qt::RoundCap};
constexpr Qt::PenJoinStyle kJoins[] = {Qt::SvgMiterJoin, Qt::BevelJoin, Qt::RoundJoin};

}  // namespace

std::vector<Path::Element>& Path::own() {
    prepared_ = nullptr;
    if (!elements_) {
        elements_ = std::make_shared<std::vector<Element>>();
        elements_->reserve(kUsual);
    } else if (elements_.use_count() > 1) {
        elements_ = std::make_shared<std::vector<Element>>(*elements_);
    }
    return *elements_;
}

void Path::moveTo(Point p) {
    if (!isPlace(p)) return;
    auto& elements = own();
    if (!elements.empty() && elements.back().kind == 'M') elements.pop_back();
    elements.push_back({'M', p});
}

void Path::lineTo(Point p) {
    if (isPlace(p)) own().push_back({empty() ? 'M' : 'L', p});
}

void Path::curveTo(Point c1, Point c2, Point to) {
    if (!isPlace(c1) || !isPlace(c2) || !isPlace(to)) return;
    if (empty()) moveTo(c1);
    auto& elements = own();
    for (const Point p : {c1, c2, to}) elements.push_back({'C', p});
}

void Path::close() {
    if (!empty() && elements_->back().kind != 'Z') own().push_back({'Z', {}});
}

void Path::clear() {
    prepared_ = nullptr;
    if (elements_.use_count() > 1) {
        elements_ = nullptr;
    } else if (elements_) {
        elements_->clear();
    }
}

void Path::addRect(Rect r) {
    moveTo({r.x, r.y});
    lineTo({r.right(), r.y});
    lineTo({r.right(), r.bottom()});
    lineTo({r.x, r.bottom()});
    close();
}

void Path::addEllipse(Rect r) {
    constexpr double k = 0.5522847498;  // the distance of the controls of a quarter circle from its ends
    const double cx = r.x + r.w / 2, cy = r.y + r.h / 2, dx = r.w / 2 * k, dy = r.h / 2 * k;
    moveTo({r.right(), cy});
    curveTo({r.right(), cy + dy}, {cx + dx, r.bottom()}, {cx, r.bottom()});
    curveTo({cx - dx, r.bottom()}, {r.x, cy + dy}, {r.x, cy});
    curveTo({r.x, cy - dy}, {cx - dx, r.y}, {cx, r.y});
    curveTo({cx + dx, r.y}, {r.right(), cy - dy}, {r.right(), cy});
    close();
}

void Path::add(const Path& other, const Affine& place) {
    const auto added = other.elements_;  // a copy, since `other` may be this path
    if (!added) return;
    auto& elements = own();
    const size_t before = elements.size();
    elements.insert(elements.end(), added->begin(), added->end());
    for (size_t i = before; i < elements.size(); ++i) {
        elements[i].p = place.map(elements[i].p);
        if (!isPlace(elements[i].p)) return elements.resize(before);  // the path is too far away to be visible
    }
}

void Path::prepare(const Affine& toPixels) { prepared_ = PreparedPath::make(*this, toPixels); }

bool Path::empty() const { return !elements_ || elements_->empty(); }

Rect Path::box() const {
    if (prepared_) return prepared_->box();
    double left = HUGE_VAL, top = HUGE_VAL, right = -HUGE_VAL, bottom = -HUGE_VAL;
    for (const Element& e : elements()) {
        if (e.kind == 'Z') continue;
        left = std::min(left, e.p.x);
        top = std::min(top, e.p.y);
        right = std::max(right, e.p.x);
        bottom = std::max(bottom, e.p.y);
    }
    return left <= right ? Rect{left, top, right - left, bottom - top} : Rect();
}

bool Path::contains(Point p, bool winding) const { return toQt(*this, winding).contains(toQt(p)); }

Path Path::stroked(const Stroke& stroke) const { return strokedPath(*this, stroke, 1); }

Path unite(Area a, Area b) { return fromQt(toQt(a.outline, a.winding).united(toQt(b.outline, b.winding))); }

Path subtract(Area from, Area hole) {
    return fromQt(toQt(from.outline, from.winding).subtracted(toQt(hole.outline, hole.winding)));
}

Path intersect(Area a, Area b) { return fromQt(toQt(a.outline, a.winding).intersected(toQt(b.outline, b.winding))); }

QPainterPath toQt(const Path& path, bool winding) {
    QPainterPath result;
    result.setFillRule(winding ? Qt::WindingFill : Qt::OddEvenFill);
    const auto elements = path.elements();
    result.reserve(static_cast<int>(elements.size()));
    for (size_t i = 0; i < elements.size(); ++i) {
        const Point p = elements[i].p;
        switch (elements[i].kind) {
            case 'M': result.moveTo(toQt(p)); break;
            case 'L': result.lineTo(toQt(p)); break;
            case 'C':
                result.cubicTo(toQt(p), toQt(elements[i + 1].p), toQt(elements[i + 2].p));
                i += 2;
                break;
            case 'Z': result.closeSubpath(); break;
        }
    }
    return result;
}

// If a control point is very near to its end of the curve, Qt's stroker misjudges the direction there, and leaves a
// notch. Where a curve is shorter than the line is wide, such as that of a small circle, it leaves a hole. So these
// curves are replaced by lines.
void addCurveToStroke(QPainterPath& path, QPointF from, QPointF after, QPointF before, QPointF to, double lineWidth) {
    const auto length = [](QPointF way) { return std::hypot(way.x(), way.y()); };
    const double near = std::min(lineWidth / 4, length(before - after) / 10);
    const auto isShort = [&](QPointF handle) { return !handle.isNull() && length(handle) < near; };
    const bool isTight = length(after - from) + length(before - after) + length(to - before) < lineWidth;
    if (!isTight && !isShort(after - from) && !isShort(before - to)) return path.cubicTo(after, before, to);
    const Curve curve(fromQt(from), fromQt(after), fromQt(before), fromQt(to));
    constexpr int kTightLines = 8;  // the thick line hides their corners
    const int count = isTight ? std::min(curve.lines(), kTightLines) : curve.lines();
    for (int i = 1; i < count; ++i) path.lineTo(toQt(curve.at(static_cast<double>(i) / count)));
    path.lineTo(to);
}

// Qt's stroker ignores lines without length, and joins the ends of an open line if they meet. A tiny extra length turns
// lines without length into dots, and keeps the ends of open lines apart. A folded figure of curves stays unseen.
QPainterPath pathToStroke(const Path& path, double lineWidth, bool dots) {
    constexpr double hair = 1e-4;
    QPainterPath result;
    QPointF start, last;
    bool drawn = false;  // true if the current line has elements
    bool moved = false;  // true if one of these elements leads away from the start
    const auto finish = [&](bool closed) {
        if (drawn && !moved && dots) {
            result.lineTo(start + QPointF(hair, 0));
        } else if (moved && closed) {
            result.closeSubpath();
        } else if (moved && last == start) {
            // If the line ends with a curve, its last control moves, too, so that the direction at the end stays.
            const int end = result.elementCount() - 1;
            const bool isCurve = result.elementAt(end).type == QPainterPath::CurveToDataElement;
            for (int i = isCurve ? end - 1 : end; i <= end; ++i) {
                result.setElementPositionAt(i, result.elementAt(i).x + hair, result.elementAt(i).y);
            }
        }
        drawn = moved = false;
        last = start;
    };
    const auto elements = path.elements();
    const auto at = [&](size_t i) { return toQt(elements[i].p); };
    for (size_t i = 0; i < elements.size(); ++i) {
        const char kind = elements[i].kind;
        if (kind == 'M') {
            finish(false);
            result.moveTo(start = last = at(i));
        } else if (kind == 'Z') {
            drawn = true;
            finish(true);
        } else {
            if (!drawn) result.moveTo(start);  // the previous element has closed the figure
            drawn = true;
            if (kind == 'C') {
                addCurveToStroke(result, last, at(i), at(i + 1), at(i + 2), lineWidth);
                i += 2;
            } else {
                result.lineTo(at(i));
            }
            last = at(i);
            moved |= kind == 'C' || last != start;
        }
    }
    finish(false);
    return result;
}

Rect boxOf(const Affine& place, Rect r) {
    const Point a = place.map({r.x, r.y}), b = place.map({r.right(), r.y}), c = place.map({r.right(), r.bottom()}),
                d = place.map({r.x, r.bottom()});
    const auto [left, right] = std::minmax({a.x, b.x, c.x, d.x});
    const auto [top, bottom] = std::minmax({a.y, b.y, c.y, d.y});
    return {left, top, right - left, bottom - top};
}

SimpleStroke::SimpleStroke(std::span<const Path::Element> line, const Stroke& stroke) {
    if (!stroke.dash.empty() || !(stroke.width > 0)) return;
    const double half = stroke.width / 2;
    const auto add = [&](std::initializer_list<Point> corners) {
        for (const Point p : corners) elements[count++] = {p == *corners.begin() ? 'M' : 'L', p};
        elements[count++] = {'Z', {}};
    };
    if (line.size() == 2 && stroke.cap != Stroke::RoundCap) {
        Point a = line[0].p, b = line[1].p;
        const double length = std::hypot(b.x - a.x, b.y - a.y);
        if (line[1].kind != 'L' || length == 0) return;
        const Point along = {(b.x - a.x) / length * half, (b.y - a.y) / length * half};
        if (stroke.cap == Stroke::SquareCap) {
            a = {a.x - along.x, a.y - along.y};
            b = {b.x + along.x, b.y + along.y};
        }
        add({{a.x + along.y, a.y - along.x},
             {b.x + along.y, b.y - along.x},
             {b.x - along.y, b.y + along.x},
             {a.x - along.y, a.y + along.x}});
    } else if (line.size() == 5 && stroke.join == Stroke::Miter && stroke.miter >= 1.5) {
        const Point a = line[0].p, b = line[2].p;
        const Rect r = {a.x, a.y, b.x - a.x, b.y - a.y};
        if (r.empty() || !std::ranges::equal(line, rectangleOutline(r), [](auto& one, auto& other) {
                return one.kind == other.kind && one.p == other.p;
            }))
            return;
        add({{a.x - half, a.y - half}, {b.x + half, a.y - half}, {b.x + half, b.y + half}, {a.x - half, b.y + half}});
        if (std::min(r.w, r.h) <= stroke.width) return;
        // The opposite direction makes a hole.
        add({{a.x + half, a.y + half}, {a.x + half, b.y - half}, {b.x - half, b.y - half}, {b.x - half, a.y + half}});
    }
}

// Returns an empty path unless all figures are single lines or upright rectangles.
static Path simpleStrokes(std::span<const Path::Element> path, const Stroke& stroke) {
    Path result;
    for (size_t i = 0, end; i < path.size(); i = end) {
        end = i + 1;
        while (end < path.size() && path[end].kind != 'M') ++end;
        const SimpleStroke simple(path.subspan(i, end - i), stroke);
        if (simple.count == 0) return {};
        for (const Path::Element& e : simple.outline().elements) {
            e.kind == 'M' ? result.moveTo(e.p) : e.kind == 'L' ? result.lineTo(e.p) : result.close();
        }
    }
    return result;
}

static void setDashes(QPainterPathStroker& stroker, const Path& path, const Stroke& stroke) {
    QList<qreal> dashes;
    for (const double length : stroke.dash) dashes.push_back(std::clamp(length / stroke.width, kDot, kLongDash));
    const double pattern = std::accumulate(dashes.begin(), dashes.end(), 0.0);
    double length = 0;
    Point start, last;
    for (const Path::Element& e : path.elements()) {
        const Point to = e.kind == 'Z' ? start : e.p;
        if (e.kind == 'M') start = last = to;
        length += std::hypot(to.x - last.x, to.y - last.y);
        last = to;
    }
    const auto count = static_cast<double>(dashes.size());
    if (!(length / stroke.width / pattern * count < kMostDashes)) return;
    stroker.setDashPattern(dashes);
    const double phase = std::fmod(stroke.phase / stroke.width, pattern);  // Qt never finishes with an endless one
    if (std::isfinite(phase)) stroker.setDashOffset(phase);
}

// Where a thick line turns back into itself, a single outline of it would have gaps. With round ends and joins, it
// looks nearly the same if it is cut there. Only nearly, since the painter adds up what two outlines cover at a common
// edge.
class LineCutter {
public:
    explicit LineCutter(double width) : width_(width) {}

    void moveTo(Point p) {
        result.moveTo(start_ = last_ = p);
        firstWay_ = lastWay_ = {};
        isCut_ = false;
    }
    void lineTo(Point p) {
        follow(makeWay(last_, p));
        result.lineTo(last_ = p);
    }
    void curveTo(Point after, Point before, Point to) {
        const Curve curve(last_, after, before, to);
        const int count = curve.lines();
        Way whole, last;
        for (int i = 0; i < count; ++i) {
            const Way way = makeWay(curve.at(static_cast<double>(i) / count), curve.at((i + 1.0) / count));
            if (way.length == 0) continue;
            if (whole.length == 0) whole.first = way.first;
            whole.last = way.last;
            whole.length += way.length;
            whole.isTight |= isSharpTurn(last, way);
            last = way;
        }
        follow(whole);
        result.curveTo(after, before, last_ = to);
    }
    void close() {
        const Way way = makeWay(last_, start_);
        const bool isSharp = way.length == 0 ? isSharpTurn(lastWay_, firstWay_)
                                             : isSharpTurn(lastWay_, way) || isSharpTurn(way, firstWay_);
        if (isCut_ || isSharp) {
            lineTo(start_);
        } else {
            result.close();
        }
        last_ = start_;
    }

    Path result;

private:
    struct Way {  // of a line or curve
        Point first, last;
        double length = 0;
        bool isTight = false;  // it turns sharply on the way
    };
    static Way makeWay(Point from, Point to) {
        const Point way = {to.x - from.x, to.y - from.y};
        return {way, way, std::hypot(way.x, way.y)};
    }
    bool isSharpTurn(const Way& way, const Way& next) const {
        if (way.length == 0 || next.length == 0) return false;
        const Point a = way.last, b = next.first;
        const double angle = std::abs(std::atan2(a.x * b.y - a.y * b.x, a.x * b.x + a.y * b.y));
        return way.isTight || next.isTight || std::min(way.length, next.length) < width_ * std::tan(angle / 2);
    }
    void follow(const Way& way) {
        if (way.length == 0) return;
        if (isSharpTurn(lastWay_, way)) {
            result.moveTo(last_);
            isCut_ = true;
        }
        if (firstWay_.length == 0) firstWay_ = way;
        lastWay_ = way;
    }

    const double width_;
    Point start_, last_;
    Way firstWay_, lastWay_;  // of the current figure
    bool isCut_ = false;
};

static Path cutAtSharpTurns(const Path& path, double width) {
    LineCutter cutter(width);
    const auto elements = path.elements();
    for (size_t i = 0; i < elements.size(); ++i) {
        switch (elements[i].kind) {
            case 'M': cutter.moveTo(elements[i].p); break;
            case 'L': cutter.lineTo(elements[i].p); break;
            case 'C':
                cutter.curveTo(elements[i].p, elements[i + 1].p, elements[i + 2].p);
                i += 2;
                break;
            case 'Z': cutter.close(); break;
        }
    }
    return std::move(cutter.result);
}

Path strokedPath(const Path& path, const Stroke& stroke, double scale) {
    if (!(stroke.width > 0 && stroke.width < kFarthest)) return {};
    if (Path simple = simpleStrokes(path.elements(), stroke); !simple.empty()) return simple;
    // Qt makes curves exact enough for pixels. So the path is stroked at the size at which it is painted, and scaled
    // back.
    const double size = kStrokeDetail * std::clamp(scale, 1e-6, 1e6);
    const double width = stroke.width * size;
    Path line;
    line.add(path, {size, 0, 0, size, 0, 0});
    QPainterPathStroker stroker;
    stroker.setWidth(width);
    stroker.setCapStyle(kCaps[std::clamp(stroke.cap, 0, 2)]);
    stroker.setJoinStyle(kJoins[std::clamp(stroke.join, 0, 2)]);
    stroker.setMiterLimit(stroke.miter);
    if (!stroke.dash.empty()) setDashes(stroker, path, stroke);
    const bool isRound = stroke.cap == Stroke::RoundCap && stroke.join == Stroke::RoundJoin && stroke.dash.empty();
    if (isRound && stroke.width * scale > kThick) line = cutAtSharpTurns(line, width);
    Path result;
    result.add(fromQt(stroker.createStroke(pathToStroke(line, width, stroke.cap != Stroke::Butt))),
               {1 / size, 0, 0, 1 / size, 0, 0});
    return result;
}

// In Qt, a line that ends where it began is closed.
Path fromQt(const QPainterPath& path) {
    Path result;
    QPointF start;
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element e = path.elementAt(i);
        if (e.isMoveTo()) {
            start = e;
            result.moveTo(fromQt(start));
        } else if (e.isLineTo()) {
            result.lineTo(fromQt(QPointF(e)));
        } else {
            result.curveTo(fromQt(QPointF(e)), fromQt(QPointF(path.elementAt(i + 1))),
                           fromQt(QPointF(path.elementAt(i + 2))));
            i += 2;
        }
        const bool ends = i + 1 == path.elementCount() || path.elementAt(i + 1).isMoveTo();
        if (ends && !e.isMoveTo() && QPointF(path.elementAt(i)) == start) result.close();
    }
    return result;
}

}  // namespace platform
