/*
 * Draws, hit-tests and edits an outline of Bezier segments whose vertices may change from key to
 * key. ForEachSegment turns vertices and layout flags into segments, on which drawing, hit tests,
 * insertion, removal from chains and conversion build. Edits of the structure go through
 * EditArrays to the constant, or to the keys and their handles; selection_, figureEnds and
 * curveFlags run parallel to the vertices and must be adapted with them. Moving vertices or
 * control points sets the value at one time through SetVertices. The walk over the segments reads
 * the flags, so they may change only once it is done.
 */
#include "model/values/vertex_path.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <utility>

#include "model/time_math.h"
#include "model/values/plane_geometry.h"

// A part of the outline, from one vertex to another.
struct MVVertexPath::Segment {
    enum Kind {
        Straight,
        Curve,  // a curve with the control points of its ends
        Chain,  // a curve with the two vertices between its ends as control points
    } kind;
    size_t start, end;

    struct Points {
        MVPoint p0, p1, p2, p3;
    };
    // Gives four Bezier points for each kind, so that callers can measure and cut a straight line
    // like a curve. Doesn't check the indexes: where a key may have fewer vertices, ask IsIn
    // first.
    Points In(const MVVertices& v) const {
        const MVPoint from = v[start].point, to = v[end].point;
        switch (kind) {
            case Curve: return {from, v[start].after, v[end].before, to};
            case Chain: return {from, v[start + 1].point, v[start + 2].point, to};
            case Straight: break;
        }
        return {from, from, to, to};
    }
    // Enough for a chain too, as its control points lie between start and end.
    bool IsIn(const MVVertices& v) const { return start < v.size() && end < v.size(); }
    bool IsWayBack() const { return end < start; }  // from the last vertex of a figure to the first one
};

namespace {

bool IsSamePoint(MVPoint a, MVPoint b) { return IsSame(a.x, b.x) && IsSame(a.y, b.y); }

MVRectangle GetBox(const MVVertices& vertices) {  // of all points and control points; zeros without any
    if (vertices.empty()) return {};
    // Starts at a real point, since a box of zeros would always stretch to the origin.
    const MVPoint first = vertices[0].point;
    MVRectangle box = {first.x, first.y, first.x, first.y};
    for (const MVPathVertex& vertex : vertices) {
        for (const MVPoint p : {vertex.before, vertex.point, vertex.after}) {
            box = {std::min(box.left, p.x), std::min(box.top, p.y), std::max(box.right, p.x),
                   std::max(box.bottom, p.y)};
        }
    }
    return box;
}

// Removes the elements that aren't in `kept` from the first `count` ones. Later elements stay.
template <class T>
void KeepElements(std::vector<T>& elements, const std::vector<size_t>& kept, size_t count) {
    std::vector<T> result;
    result.reserve(elements.size());
    for (const size_t index : kept) {
        // `kept` is made for the longest key, so a shorter one may lack some of these.
        if (index < elements.size()) result.push_back(elements[index]);
    }
    if (count < elements.size())
        result.insert(result.end(), elements.begin() + static_cast<ptrdiff_t>(count), elements.end());
    elements = std::move(result);
}

// A figure that loses its last vertex ends at the one before.
void RemoveFigureEnds(MVPathLayout& layout, const std::vector<char>& removed) {
    std::vector<char> ends;
    layout.figureEnds.resize(removed.size());
    for (size_t i = 0; i < removed.size(); ++i) {
        // The last vertex has no mark of its own, because openPath tells how its figure ends.
        const char end = i + 1 < removed.size() ? layout.figureEnds[i] : char{MVPathLayout::None};
        if (!removed[i]) {
            ends.push_back(end);
        } else if (end && !ends.empty() && !ends.back()) {
            // With marks on 2 of 5 vertices, removing vertex 2 moves its mark to vertex 1. If a
            // whole figure goes, the vertex before it already has a mark, which stays, and that of
            // the lost figure is dropped.
            ends.back() = end;
        }
    }
    if (!ends.empty() && ends.back()) {  // nothing remains of the last figure
        // The figure before becomes the last one, so its mark moves to openPath.
        layout.openPath = ends.back() == MVPathLayout::Open;
        ends.back() = MVPathLayout::None;
    }
    layout.figureEnds = std::move(ends);
}

// For lists that may be shorter than there are vertices.
void InsertZeros(std::vector<char>& list, size_t place, size_t added) {
    // An empty list must stay empty: any entry in curveFlags would make the layout flat.
    if (list.empty()) return;
    // Fills up to the place, so that the position exists: a list of 2 with place 4 and one added
    // ends with 5 entries.
    list.resize(std::max(list.size(), place));
    list.insert(list.begin() + static_cast<ptrdiff_t>(place), added, 0);
}

void SetVertices(MVVertexPath& path, MVVertices vertices, double time) {
    if (const MVKey* const key = path.SetValueAtTime(std::move(vertices), time)) path.UpdateKeyHandles(*key);
}

}  // namespace

MVVertexPath::MVVertexPath(MVPropertyId id) : MVAnimatedValue(id) {}

// The copy mode concerns only the base; layout and selection are taken over in any case.
MVVertexPath::MVVertexPath(const MVVertexPath& other, MVCopy copy)
    : MVAnimatedValue(other, copy), MVPathLayout(other), selection_(other.selection_) {}

std::unique_ptr<MVModelNode> MVVertexPath::Clone(MVCopy copy) const {
    return std::make_unique<MVVertexPath>(*this, copy);
}

void MVVertexPath::CopyFrom(const MVVertexPath& other) {
    static_cast<MVKeyedValue&>(*this) = other;
    static_cast<MVPathLayout&>(*this) = other;
    selection_ = other.selection_;
}

// Also puts the layout back to its defaults: closed, not flat, without flags or figure ends.
void MVVertexPath::Reset() { CopyFrom(MVVertexPath()); }

void MVVertexPath::SetRectangle(double x, double y, double width, double height) {
    Reset();
    constant = {MakeCorner({x, y}), MakeCorner({x + width, y}), MakeCorner({x + width, y + height}),
                MakeCorner({x, y + height})};
    // Has to follow the new vertices, because the empty list is filled up to their number, with
    // none selected.
    SetSelection({});
}

void MVVertexPath::SetEllipse(MVPoint c, double radiusX, double radiusY) {
    constexpr double kQuarterHandle = 0.5522847498307935;  // of a Bezier curve that looks like a quarter of a circle
    const double kx = radiusX * kQuarterHandle, ky = radiusY * kQuarterHandle;
    const double left = c.x - radiusX, right = c.x + radiusX, top = c.y - radiusY, bottom = c.y + radiusY;
    Reset();
    // Each entry is the control point before, the vertex and the control point after, in the
    // direction top, right, bottom, left. With a radius of 100, the handles are about 55.2 long.
    constant = {{{c.x - kx, top}, {c.x, top}, {c.x + kx, top}},
                {{right, c.y - ky}, {right, c.y}, {right, c.y + ky}},
                {{c.x + kx, bottom}, {c.x, bottom}, {c.x - kx, bottom}},
                {{left, c.y + ky}, {left, c.y}, {left, c.y - ky}}};
    SetSelection({});
}

size_t MVVertexPath::GetVertexCount() const {
    if (!HasKeys()) return constant.size();
    // Keys may differ in their numbers of vertices, and the longest counts. An index below this
    // number can therefore still be missing in a single key or at some time.
    return std::ranges::max(Keys() | std::views::transform([](const Key& key) { return key.value.size(); }));
}

std::optional<MVPoint> MVVertexPath::GetVertexPoint(size_t index, double time) const {
    MVVertices blend;
    const MVVertices& vertices = GetValueAtTime(time, blend);
    return index < vertices.size() ? std::optional(vertices[index].point) : std::nullopt;
}

// The last segment leads back to the first vertex, also if the figure is open.
template <class Action>
void MVVertexPath::ForEachSegment(size_t first, size_t end, Action action) const {
    // In a flat path of 6 vertices with only flag 1 set, and no smoothed stroke, the segments are
    // 0 to 1, the chain 1 to 4, 4 to 5, and the way back from 5 to 0. A flag with fewer than three
    // vertices after it gives a straight line.
    for (size_t i = first; i + 1 < end;) {
        Segment segment{Segment::Straight, i, i + 1};
        if (!IsFlat() || (smoothedStroke && IsCurve(i))) {
            segment.kind = Segment::Curve;
        } else if (IsCurve(i) && i + 3 < end) {
            segment = {Segment::Chain, i, i + 3};
        }
        action(segment);
        i = segment.end;
    }
    // A single vertex has no segment at all, not even a way back.
    if (end - first > 1) action(Segment{IsFlat() ? Segment::Straight : Segment::Curve, end - 1, first});
}

// Walks through all figures without telling which are open, so an action that must not see the way
// back has to skip it itself.
template <class Action>
void MVVertexPath::ForEachSegment(size_t count, Action action) const {
    ForEachFigure(count, [&](size_t first, size_t end, bool) { ForEachSegment(first, end, action); });
}

LPathBuilder MVVertexPath::BuildPathAtTime(double time) const {
    MVVertices blend;
    return BuildPath(GetValueAtTime(time, blend));
}

LPathBuilder MVVertexPath::BuildPath(const MVVertices& vertices) const {
    LPathBuilder path;
    path.winding = winding;
    ForEachFigure(vertices.size(), [&](size_t first, size_t end, bool isOpen) {
        path.MoveTo(vertices[first].point);
        // A figure of one vertex has no segments and would otherwise consist of the move alone.
        if (end - first == 1) path.LineTo(vertices[first].point);
        ForEachSegment(first, end, [&](const Segment& segment) {
            // Closed figures do draw the way back, because Close by itself would join the ends
            // with a straight line and lose the curve.
            if (isOpen && segment.IsWayBack()) return;
            const auto [p0, p1, p2, p3] = segment.In(vertices);
            if (segment.kind == Segment::Straight) {
                path.LineTo(p3);
            } else {
                path.CurveTo(p1, p2, p3);
            }
        });
        if (!isOpen) path.Close();  // so that the stroke has a join there
    });
    return path;
}

// Bezier curves stay within the hull of their points, so the box holds the whole outline, but may
// be larger than what is drawn.
MVRectangle MVVertexPath::GetBoxAtTime(double time) const {
    MVVertices blend;
    return GetBox(GetValueAtTime(time, blend));
}

// At the border of a figure, the search runs to its other end. With 5 vertices and a mark on 2,
// vertex 0 gets 2 and 1, and vertex 3 gets 4 on both sides. The only vertex of a figure is its own
// neighbour.
MVVertexPath::Neighbours MVVertexPath::GetNeighbours(size_t index, size_t count) const {
    Neighbours found = {index, index};
    if (index > 0 && !EndsFigure(index - 1)) {
        --found.before;
    } else {
        while (found.before + 1 < count && !EndsFigure(found.before)) ++found.before;
    }
    if (index + 1 < count && !EndsFigure(index)) {
        ++found.after;
    } else {
        while (found.after > 0 && !EndsFigure(found.after - 1)) --found.after;
    }
    return found;
}

int MVVertexPath::FindNearestVertex(MVPoint point, double time) const {
    MVVertices blend;
    const MVVertices& vertices = GetValueAtTime(time, blend);
    // Squared distances give the same order as real ones. If several are equally near, the first
    // one wins; control points in a chain count like other vertices.
    const auto distance = [&](const MVPathVertex& vertex) {
        const MVPoint way = vertex.point - point;
        return way.x * way.x + way.y * way.y;
    };
    const auto nearest = std::ranges::min_element(vertices, {}, distance);
    return nearest == vertices.end() ? -1 : static_cast<int>(nearest - vertices.begin());
}

int MVVertexPath::HitTestSegment(MVPoint point, const MVMatrix& toPoint, double time, double distance) const {
    MVVertices blend;
    const MVVertices& vertices = GetValueAtTime(time, blend);
    const LLineStyle withEnds = {.cap = LLineStyle::Round};
    int hit = -1;
    ForEachFigure(vertices.size(), [&](size_t first, size_t end, bool isOpen) {
        ForEachSegment(first, end, [&](const Segment& segment) {
            // The walk can't be stopped, so after the first hit the remaining segments are just
            // passed over.
            if (hit >= 0 || (isOpen && segment.IsWayBack())) return;
            const auto [p0, p1, p2, p3] = segment.In(vertices);
            LPathBuilder path;
            // Maps the outline instead of the point, so that `distance` is in the units of `point`
            // at any scale.
            path.AddBezier(toPoint.map(p0), toPoint.map(p1), toPoint.map(p2), toPoint.map(p3));
            // The stroke reaches half its width to each side: a distance of 3 needs a width of 6.
            if (path.HitTestStroke(&withEnds, point, 2 * distance)) hit = static_cast<int>(segment.start);
        });
    });
    return hit;
}

void MVVertexPath::SelectVertex(size_t index, bool select) {
    const size_t count = GetVertexCount();
    // The list may be shorter than the path, and the index may be too large for either.
    selection_.resize(count);
    if (index < count) selection_[index] = select;
}

bool MVVertexPath::SelectAllVertices(bool select) {
    const size_t count = GetVertexCount();
    selection_.resize(count);
    // Has to be found out before the assignment. Vertices that the list didn't cover yet count as
    // unselected.
    const bool changes = std::ranges::any_of(selection_, [&](char byte) { return (byte != 0) != select; });
    selection_.assign(count, select);
    return changes;
}

bool MVVertexPath::HasSelectedVertices() const {
    return std::ranges::any_of(selection_, [](char byte) { return byte != 0; });
}

bool MVVertexPath::AreAllVerticesSelected() const {
    const auto unselected = std::ranges::count(selection_, 0);
    // A list that is too short leaves vertices unselected, so the sizes must match. True for a
    // path without vertices.
    return unselected == 0 && selection_.size() == GetVertexCount();
}

void MVVertexPath::SetSelection(std::vector<char> selection) {
    selection_ = std::move(selection);
    selection_.resize(GetVertexCount());
}

size_t MVVertexPath::AddVertex(MVPoint point) {
    const size_t index = GetVertexCount();
    // Brings the list to the old number first, so that the new entry lands at the index of the new
    // vertex.
    selection_.resize(index);
    selection_.push_back(false);
    EditArrays([&](MVVertices& vertices, bool isOffset) {
        // Handles hold offsets, not places, so they get a default vertex instead of the point: the
        // new vertex is at the same place in every key.
        vertices.push_back(isOffset ? MVPathVertex() : MakeCorner(point));
    });
    return index;
}

size_t MVVertexPath::InsertVertex(MVPoint near, size_t index, double time) {
    MVVertices blend;
    const MVVertices& vertices = GetValueAtTime(time, blend);
    const size_t count = vertices.size();
    // Without a segment to cut, the point becomes a new last vertex.
    if (index >= count || count < 2) return AddVertex(near);
    Segment segment{};
    ForEachSegment(count, [&](const Segment& other) {
        // Starts rise along the walk, so the last match is the segment that holds the index. For a
        // chain from 1 to 4, the indexes 2 and 3 of its control points also lead to it.
        if (other.start <= index) segment = other;
    });
    const auto [p0, p1, p2, p3] = segment.In(vertices);
    // Found once, at the given time, and then used in every key, so that the new vertex sits at
    // the same part of the segment throughout.
    const double part = NearestBezierParameter(p0, p1, p2, p3, near).u;

    // A chain gets the new vertex, and the control points of one more curve.
    const size_t place = segment.kind == Segment::Chain ? segment.start + 3 : segment.end;
    const size_t added = segment.kind == Segment::Chain ? 3 : 1;
    const bool isLast = segment.IsWayBack() && segment.start + 1 == count;
    EditArrays([&](MVVertices& v, bool) {
        // Without this, the way back would start at a vertex that a shorter key doesn't have, and
        // that key would be skipped. For an inner figure the start is fixed.
        if (isLast) segment.start = v.size() - 1;  // not every key has as many vertices
        if (!segment.IsIn(v)) return;
        const auto [a, b, c, d] = segment.In(v);
        // Cutting only blends points linearly, so it works for the offsets of handles as well. For
        // a line from 0 to 10 cut at 0.5, the points 0, 0, 10, 10 give the middle 5.
        const MVBezierHalves halves = CutBezier(a, b, c, d, part);
        // On the way back this is the first vertex of the figure. The new one takes its place, so
        // the last vertex and its mark in figureEnds still belong together.
        const auto at = v.begin() + static_cast<ptrdiff_t>(place);
        switch (segment.kind) {
            case Segment::Straight: v.insert(at, MakeCorner(halves.middle)); break;
            case Segment::Curve:
                // The ends get their shortened handles while the indexes still hold; the insertion
                // moves what follows.
                v[segment.start].after = halves.firstStart;
                v[segment.end].before = halves.secondEnd;
                v.insert(at, {halves.firstEnd, halves.middle, halves.secondStart});
                break;
            case Segment::Chain:
                // A chain from 1 to 4 becomes two, from 1 to 4 and from 4 to 7. The old control
                // points are replaced, and the new vertex at 4 brings two for each half, as the
                // last three go in together with it.
                v[segment.start + 1] = MakeCorner(halves.firstStart);
                v[segment.start + 2] = MakeCorner(halves.firstEnd);
                v.insert(at, {MakeCorner(halves.middle), MakeCorner(halves.secondStart), MakeCorner(halves.secondEnd)});
                break;
        }
    });

    for (std::vector<char>* list : {&selection_, &figureEnds, &curveFlags}) InsertZeros(*list, place, added);
    // The new vertex begins the second half, which must be of the same kind as the first.
    // InsertZeros has made sure that the entry exists.
    if (!curveFlags.empty()) curveFlags[place] = segment.kind != Segment::Straight;
    return place;
}

void MVVertexPath::RemoveVertex(size_t index) {
    std::vector<char> removed(GetVertexCount());
    if (index >= removed.size()) return;
    removed[index] = true;
    RemoveVertices(removed);
}

void MVVertexPath::DeleteSelectedVertices() {
    if (!HasSelectedVertices()) return;
    // RemoveVertices takes the length of the list for the number of vertices.
    selection_.resize(GetVertexCount());
    // The argument is the member that RemoveVertices itself shortens in the end, so it must not
    // read the marks after that.
    RemoveVertices(selection_);
    std::ranges::fill(selection_, 0);
}

void MVVertexPath::RemoveVertices(const std::vector<char>& removed) {
    const size_t count = removed.size();
    // Both lists grow together: `flags` has the new curve flag for each index in `kept`.
    std::vector<size_t> kept;
    std::vector<char> flags;
    const auto keep = [&](size_t index, char flag) {
        kept.push_back(index);
        flags.push_back(flag);
    };

    if (!IsChain()) {
        for (size_t i = 0; i < count; ++i) {
            // Control points here belong to their vertices and go with them, so no segment has to
            // be rebuilt.
            if (!removed[i]) keep(i, IsCurve(i));
        }
        if (!figureEnds.empty()) RemoveFigureEnds(*this, removed);
    } else {
        // If a segment loses an end or a control point, it continues to the next remaining vertex. It remains a curve
        // if its first and its last part still have their control points.
        size_t firstControl = 0;  // the first control point after the last kept vertex; 0 if a straight line follows
        if (count > 0 && !removed[0]) keep(0, false);
        ForEachSegment(count, [&](const Segment& segment) {
            if (segment.IsWayBack()) return;
            // If one control point is removed, the segment becomes straight and the other one
            // isn't kept either: of a chain from 0 to 3 without vertex 1, only 0 and 3 remain.
            const bool isCurve =
                segment.kind == Segment::Chain && !removed[segment.start + 1] && !removed[segment.start + 2];
            // Only a start that remains sets this; otherwise the value of the segment before lives
            // on. 0 can mean none, as vertex 0 is never a control point.
            if (!removed[segment.start]) firstControl = isCurve ? segment.start + 1 : 0;
            // Nothing is written yet, since the segment goes on to the next end that remains.
            if (removed[segment.end]) return;
            if (isCurve && firstControl && !kept.empty()) {
                // Two chains from 0 to 3 and from 3 to 6 that lose vertex 3 become one from 0 to
                // 6. It takes control point 1 from the first and 5 from the second, so 0, 1, 5 and
                // 6 are kept, with the flag at 0.
                flags.back() = true;
                keep(firstControl, false);
                keep(segment.end - 1, false);
            }
            keep(segment.end, false);
        });
    }

    EditArrays([&](MVVertices& vertices, bool) { KeepElements(vertices, kept, count); });
    // KeepElements would skip indexes beyond a shorter list, and later entries would then belong
    // to the wrong vertices.
    selection_.resize(count);
    KeepElements(selection_, kept, count);
    if (!curveFlags.empty()) curveFlags = flags;
}

void MVVertexPath::MoveSelectedVertices(MVPoint offset, double time) {
    if (!HasSelectedVertices()) return;
    MVVertices vertices = GetValueAtTime(time);
    for (size_t i = 0; i < vertices.size(); ++i) {
        // The control points get the same offset, so the handles keep their direction and length.
        if (IsVertexSelected(i)) vertices[i] = vertices[i] + MVPathVertex{offset, offset, offset};
    }
    SetVertices(*this, std::move(vertices), time);
}

void MVVertexPath::Transform(const MVMatrix& matrix) {
    EditArrays([&](MVVertices& vertices, bool isOffset) {
        // An offset must not take part in the shift of the matrix: the value of the key already
        // does, and the handle would add it again.
        const auto map = [&](MVPoint p) { return isOffset ? matrix.mapOffset(p) : matrix.map(p); };
        for (MVPathVertex& vertex : vertices) vertex = {map(vertex.before), map(vertex.point), map(vertex.after)};
    });
}

void MVVertexPath::SetControlPoints(size_t index, MVPoint before, MVPoint after, double time) {
    MVVertices vertices = GetValueAtTime(time);
    if (index >= vertices.size()) return;
    vertices[index].before = before;
    vertices[index].after = after;
    SetVertices(*this, std::move(vertices), time);
}

void MVVertexPath::SetMirroredHandles(size_t index, MVPoint after, double time) {
    // The vertex lies in the middle of both control points: with the vertex at (10, 10) and
    // `after` at (14, 12), the other one comes to (6, 8).
    if (const auto point = GetVertexPoint(index, time)) SetControlPoints(index, *point * 2 - after, after, time);
}

void MVVertexPath::MoveControlPoint(size_t index, Handle which, MVPoint point, bool independent, double time) {
    MVVertices blend;
    const MVVertices& vertices = GetValueAtTime(time, blend);
    if (index >= vertices.size()) return;
    const MVPathVertex vertex = vertices[index];
    MVPoint other = which == After ? vertex.before : vertex.after;

    const MVPoint back = vertex.point - point, otherWay = other - vertex.point;
    const double length = std::hypot(back.x, back.y);
    // Points away from the moved handle, with the old length. For a vertex at (0, 0), a point at
    // (0, 5) and another handle of length 10, the factor is 2 and the result (0, -10). A point on
    // the vertex gives no direction, so the other handle stays.
    if (!independent && length > 0) other = vertex.point + back * (std::hypot(otherWay.x, otherWay.y) / length);
    SetControlPoints(index, which == After ? other : point, which == After ? point : other, time);
}

void MVVertexPath::SetDefaultControlPoints(size_t index, double time) {
    MVVertices blend;
    const MVVertices& vertices = GetValueAtTime(time, blend);
    const size_t count = vertices.size();
    if (count < 3 || index >= count) return;
    // Uses the direction from the vertex before to the one after it.
    const auto [before, after] = GetNeighbours(index, count);
    // Imagines the outline without the vertex, as one curve between its neighbours. Where that
    // curve passes nearest to the vertex, its direction is the one for the handles.
    const Segment past{Segment::Curve, before, after};
    const auto [p0, p1, p2, p3] = past.In(vertices);
    const double part = NearestBezierParameter(p0, p1, p2, p3, vertices[index].point).u;
    EditArrays([&](MVVertices& v, bool) {
        if (index >= v.size() || v.size() < 3) return;
        // Looked up again for each key, because the far end depends on the number of vertices: the
        // one before vertex 0 is 4 among 5, but 3 among 4.
        const auto [from, to] = GetNeighbours(index, v.size());
        const auto [a, b, c, d] = Segment{Segment::Curve, from, to}.In(v);
        const MVBezierHalves halves = CutBezier(a, b, c, d, part);
        // The cut lies on the imagined curve, not on the vertex, so the handles are moved over by
        // the difference.
        const MVPoint toVertex = v[index].point - halves.middle;
        v[index].before = halves.firstEnd + toVertex;
        v[index].after = halves.secondStart + toVertex;
    });
}

void MVVertexPath::ClearHandles(size_t index) {
    EditArrays([&](MVVertices& vertices, bool) {
        // Applies to the offsets too: control points that change exactly like their vertex stay on
        // it at all times.
        if (index < vertices.size()) vertices[index] = MakeCorner(vertices[index].point);
    });
}

bool MVVertexPath::HasHandles(size_t index) const {
    const auto has = [&](const MVVertices& vertices) {
        if (index >= vertices.size()) return false;
        const MVPathVertex& vertex = vertices[index];
        return !IsSamePoint(vertex.before, vertex.point) || !IsSamePoint(vertex.after, vertex.point);
    };
    if (!HasKeys()) return has(constant);
    // One key with a handle is enough, even if others show a corner.
    return std::ranges::any_of(Keys(), [&](const Key& key) { return has(key.value); });
}

void MVVertexPath::ConvertFlatLayout() {
    if (!IsFlat()) return;
    // Vertex 0 ends no segment once the way back is skipped, so it is put in beforehand.
    // KeepElements ignores it if the path is empty.
    std::vector<size_t> kept = {0};  // the vertices that aren't control points
    const auto forEachSegment = [&](size_t count, auto action) {
        ForEachSegment(count, [&](const Segment& segment) {
            if (!segment.IsWayBack()) action(segment);
        });
    };
    forEachSegment(GetVertexCount(), [&](const Segment& segment) { kept.push_back(segment.end); });
    selection_.resize(GetVertexCount());
    // Uses the old numbering, so it has to happen while the flags still describe the old layout.
    KeepElements(selection_, kept, selection_.size());

    EditArrays([&](MVVertices& vertices, bool) {
        if (vertices.empty()) return;
        MVVertices converted = {MakeCorner(vertices[0].point)};
        forEachSegment(vertices.size(), [&](const Segment& segment) {
            const auto [p0, p1, p2, p3] = segment.In(vertices);
            // The control points move from the chain into the vertices at its ends: four vertices
            // 0 to 3 become two, with 1 as the `after` of the first and 2 as the `before` of the
            // second. A straight line gives control points on the vertices.
            converted.back().after = p1;
            converted.push_back({p2, p3, p3});
        });
        vertices = std::move(converted);
    });
    // Set only now, because the walks above needed the old flags. The flat layout never leads
    // back, so the path has to start as open to look the same.
    openPath = true;
    flatLayout = smoothedStroke = false;
    // Entries here would keep the layout flat even without flatLayout.
    curveFlags.clear();
    figureEnds.clear();
    // Cuts or fills the list to the new number, so that its last entry belongs to the last vertex
    // when CloseLoop reads it.
    SetSelection(std::move(selection_));
    // With a gap of 0, only ends at the same point are joined.
    CloseLoop(0);
}

void MVVertexPath::CloseLoop(double gap) {
    const auto meets = [=](const MVVertices& vertices) {
        // A key without vertices doesn't prevent closing, but one or two vertices make no loop.
        if (vertices.size() < 3) return vertices.empty();
        const MVPoint way = vertices.back().point - vertices.front().point;
        const MVRectangle box = GetBox(vertices);
        // Relative to the diagonal of the box: with a gap of 0.05 and a box of 30 by 40, the ends
        // must be less than 2.5 apart.
        return IsSamePoint(way, {}) || std::hypot(way.x, way.y) < gap * std::hypot(box.width(), box.height());
    };
    const auto isLoop = [&](const Key& key) { return meets(key.value); };
    // One key with ends apart is enough to leave the path open, because the layout is the same for
    // all keys.
    if (!openPath || GetVertexCount() == 0 || !(HasKeys() ? std::ranges::all_of(Keys(), isLoop) : meets(constant)))
        return;
    EditArrays([](MVVertices& vertices, bool) {
        if (vertices.empty()) return;
        // The first vertex inherits the incoming handle of the last one, moved by the gap: if the
        // last is at 10 with `before` at 8 and the first at 11, it becomes 9.
        vertices.front().before = vertices.back().before + vertices.front().point - vertices.back().point;
        vertices.pop_back();
    });
    // The first vertex now stands for both ends, so it is selected if either was. SetSelection
    // below then drops the surplus entry.
    if (!selection_.empty()) selection_.front() |= selection_.back();
    openPath = false;
    SetSelection(std::move(selection_));
}
