#include "model/values/vertex_path.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>
#include <utility>

#include "model/time_math.h"
#include "model/values/plane_geometry.h"
#include "model/values/vertex_matching.h"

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
    Points In(const MVVertices& v) const {
        const MVPoint from = v[start].point, to = v[end].point;
        switch (kind) {
            case Curve: return {from, v[start].after, v[end].before, to};
            case Chain: return {from, v[start + 1].point, v[start + 2].point, to};
            case Straight: break;
        }
        return {from, from, to, to};
    }
    bool IsIn(const MVVertices& v) const { return start < v.size() && end < v.size(); }
    bool IsWayBack() const { return end < start; }  // from the last vertex of a figure to the first one
};

namespace {

MVPathVertex Corner(MVPoint p) { return {p, p, p}; }
bool IsSamePoint(MVPoint a, MVPoint b) { return IsSame(a.x, b.x) && IsSame(a.y, b.y); }

MVRectangle GetBox(const MVVertices& vertices) {  // of all points and control points; zeros without any
    if (vertices.empty()) return {};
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

// Few vertices don't tell in which direction an outline runs. They get others in the middle of each segment.
MVVertices AddMiddles(const MVVertices& vertices, bool isOpen) {
    if (vertices.size() >= 8) return vertices;
    MVVertices result;
    for (size_t i = 0; i < vertices.size(); ++i) {
        const MVPathVertex &from = vertices[i], &to = vertices[(i + 1) % vertices.size()];
        result.push_back(from);
        if (!isOpen || i + 1 < vertices.size())
            result.push_back(Corner(CutBezier(from.point, from.after, to.before, to.point, 0.5).middle));
    }
    return result;
}

// Removes the elements that aren't in `kept` from the first `count` ones. Later elements stay.
template <class T>
void KeepElements(std::vector<T>& elements, const std::vector<size_t>& kept, size_t count) {
    std::vector<T> result;
    result.reserve(elements.size());
    for (const size_t index : kept) {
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
        const char end = i + 1 < removed.size() ? layout.figureEnds[i] : char{MVPathLayout::None};
        if (!removed[i]) {
            ends.push_back(end);
        } else if (end && !ends.empty() && !ends.back()) {
            ends.back() = end;
        }
    }
    if (!ends.empty() && ends.back()) {  // nothing remains of the last figure
        layout.openPath = ends.back() == MVPathLayout::Open;
        ends.back() = MVPathLayout::None;
    }
    layout.figureEnds = std::move(ends);
}

// For lists that may be shorter than there are vertices.
void InsertZeros(std::vector<char>& list, size_t place, size_t added) {
    if (list.empty()) return;
    list.resize(std::max(list.size(), place));
    list.insert(list.begin() + static_cast<ptrdiff_t>(place), added, 0);
}

void SetVertices(MVVertexPath& path, MVVertices vertices, double time) {
    if (const MVKey* const key = path.SetValueAtTime(std::move(vertices), time)) path.UpdateKeyHandles(*key);
}

}  // namespace

MVVertexPath::MVVertexPath(MVPropertyId id) : MVAnimatedValue(id) {}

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

void MVVertexPath::Reset() { CopyFrom(MVVertexPath()); }

void MVVertexPath::SetRectangle(double x, double y, double width, double height) {
    Reset();
    constant = {Corner({x, y}), Corner({x + width, y}), Corner({x + width, y + height}), Corner({x, y + height})};
    SetSelection({});
}

void MVVertexPath::SetEllipse(MVPoint c, double radiusX, double radiusY) {
    constexpr double kQuarterHandle = 0.5522847498307935;  // of a Bezier curve that looks like a quarter of a circle
    const double kx = radiusX * kQuarterHandle, ky = radiusY * kQuarterHandle;
    const double left = c.x - radiusX, right = c.x + radiusX, top = c.y - radiusY, bottom = c.y + radiusY;
    Reset();
    constant = {{{c.x - kx, top}, {c.x, top}, {c.x + kx, top}},
                {{right, c.y - ky}, {right, c.y}, {right, c.y + ky}},
                {{c.x + kx, bottom}, {c.x, bottom}, {c.x - kx, bottom}},
                {{left, c.y + ky}, {left, c.y}, {left, c.y - ky}}};
    SetSelection({});
}

size_t MVVertexPath::GetVertexCount() const {
    if (!HasKeys()) return constant.size();
    return std::ranges::max(Keys() | std::views::transform([](const Key& key) { return key.value.size(); }));
}

std::optional<MVPoint> MVVertexPath::GetVertexPoint(size_t index, double time) const {
    MVVertices blend;
    const MVVertices& vertices = GetValueAtTime(time, blend);
    return index < vertices.size() ? std::optional(vertices[index].point) : std::nullopt;
}

// Calls the action with the first vertex, the end, and whether the figure is open.
template <class Action>
void MVVertexPath::ForEachFigure(size_t count, Action action) const {
    size_t first = 0;
    for (size_t i = 0; i + 1 < std::min(count, figureEnds.size() + 1); ++i) {
        if (EndsFigure(i)) action(std::exchange(first, i + 1), i + 1, figureEnds[i] == Open);
    }
    if (first < count) action(first, count, IsFlat() || openPath);
}

// The last segment leads back to the first vertex, also if the figure is open.
template <class Action>
void MVVertexPath::ForEachSegment(size_t first, size_t end, Action action) const {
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
    if (end - first > 1) action(Segment{IsFlat() ? Segment::Straight : Segment::Curve, end - 1, first});
}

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
        if (end - first == 1) path.LineTo(vertices[first].point);
        ForEachSegment(first, end, [&](const Segment& segment) {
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

MVRectangle MVVertexPath::GetBoxAtTime(double time) const {
    MVVertices blend;
    return GetBox(GetValueAtTime(time, blend));
}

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
            if (hit >= 0 || (isOpen && segment.IsWayBack())) return;
            const auto [p0, p1, p2, p3] = segment.In(vertices);
            LPathBuilder path;
            path.AddBezier(toPoint.map(p0), toPoint.map(p1), toPoint.map(p2), toPoint.map(p3));
            if (path.HitTestStroke(&withEnds, point, 2 * distance)) hit = static_cast<int>(segment.start);
        });
    });
    return hit;
}

void MVVertexPath::SelectVertex(size_t index, bool select) {
    const size_t count = GetVertexCount();
    selection_.resize(count);
    if (index < count) selection_[index] = select;
}

bool MVVertexPath::SelectAllVertices(bool select) {
    const size_t count = GetVertexCount();
    selection_.resize(count);
    const bool changes = std::ranges::any_of(selection_, [&](char byte) { return (byte != 0) != select; });
    selection_.assign(count, select);
    return changes;
}

bool MVVertexPath::HasSelectedVertices() const {
    return std::ranges::any_of(selection_, [](char byte) { return byte != 0; });
}

bool MVVertexPath::AreAllVerticesSelected() const {
    const auto unselected = std::ranges::count(selection_, 0);
    return unselected == 0 && selection_.size() == GetVertexCount();
}

void MVVertexPath::SetSelection(std::vector<char> selection) {
    selection_ = std::move(selection);
    selection_.resize(GetVertexCount());
}

// Applies a change to the vertices of the constant or of all keys, and to their handles, which are relative. A change
// that isn't linear gets a flag for handles.
template <class Edit>
void MVVertexPath::EditArrays(Edit edit) {
    if (!HasKeys()) edit(constant, false);
    for (Key& key : Keys()) {
        const size_t count = key.value.size();
        edit(key.value, false);
        for (MVVertices* offsets : {&key.previous.value, &key.next.value}) {
            if (offsets->empty()) continue;
            offsets->resize(count);  // those of the last vertices are missing if the key beside it has fewer vertices
            edit(*offsets, true);
        }
    }
}

size_t MVVertexPath::AddVertex(MVPoint point) {
    const size_t index = GetVertexCount();
    selection_.resize(index);
    selection_.push_back(false);
    EditArrays(
        [&](MVVertices& vertices, bool isOffset) { vertices.push_back(isOffset ? MVPathVertex() : Corner(point)); });
    return index;
}

size_t MVVertexPath::InsertVertex(MVPoint near, size_t index, double time) {
    MVVertices blend;
    const MVVertices& vertices = GetValueAtTime(time, blend);
    const size_t count = vertices.size();
    if (index >= count || count < 2) return AddVertex(near);
    Segment segment{};
    ForEachSegment(count, [&](const Segment& other) {
        if (other.start <= index) segment = other;
    });
    const auto [p0, p1, p2, p3] = segment.In(vertices);
    const double part = NearestBezierParameter(p0, p1, p2, p3, near).u;

    // A chain gets the new vertex, and the control points of one more curve.
    const size_t place = segment.kind == Segment::Chain ? segment.start + 3 : segment.end;
    const size_t added = segment.kind == Segment::Chain ? 3 : 1;
    const bool isLast = segment.IsWayBack() && segment.start + 1 == count;
    EditArrays([&](MVVertices& v, bool) {
        if (isLast) segment.start = v.size() - 1;  // not every key has as many vertices
        if (!segment.IsIn(v)) return;
        const auto [a, b, c, d] = segment.In(v);
        const MVBezierHalves halves = CutBezier(a, b, c, d, part);
        const auto at = v.begin() + static_cast<ptrdiff_t>(place);
        switch (segment.kind) {
            case Segment::Straight: v.insert(at, Corner(halves.middle)); break;
            case Segment::Curve:
                v[segment.start].after = halves.firstStart;
                v[segment.end].before = halves.secondEnd;
                v.insert(at, {halves.firstEnd, halves.middle, halves.secondStart});
                break;
            case Segment::Chain:
                v[segment.start + 1] = Corner(halves.firstStart);
                v[segment.start + 2] = Corner(halves.firstEnd);
                v.insert(at, {Corner(halves.middle), Corner(halves.secondStart), Corner(halves.secondEnd)});
                break;
        }
    });

    for (std::vector<char>* list : {&selection_, &figureEnds, &curveFlags}) InsertZeros(*list, place, added);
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
    selection_.resize(GetVertexCount());
    RemoveVertices(selection_);
    std::ranges::fill(selection_, 0);
}

void MVVertexPath::RemoveVertices(const std::vector<char>& removed) {
    const size_t count = removed.size();
    std::vector<size_t> kept;
    std::vector<char> flags;
    const auto keep = [&](size_t index, char flag) {
        kept.push_back(index);
        flags.push_back(flag);
    };

    if (!IsChain()) {
        for (size_t i = 0; i < count; ++i) {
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
            const bool isCurve =
                segment.kind == Segment::Chain && !removed[segment.start + 1] && !removed[segment.start + 2];
            if (!removed[segment.start]) firstControl = isCurve ? segment.start + 1 : 0;
            if (removed[segment.end]) return;
            if (isCurve && firstControl && !kept.empty()) {
                flags.back() = true;
                keep(firstControl, false);
                keep(segment.end - 1, false);
            }
            keep(segment.end, false);
        });
    }

    EditArrays([&](MVVertices& vertices, bool) { KeepElements(vertices, kept, count); });
    selection_.resize(count);
    KeepElements(selection_, kept, count);
    if (!curveFlags.empty()) curveFlags = flags;
}

void MVVertexPath::MoveSelectedVertices(MVPoint offset, double time) {
    if (!HasSelectedVertices()) return;
    MVVertices vertices = GetValueAtTime(time);
    for (size_t i = 0; i < vertices.size(); ++i) {
        if (IsVertexSelected(i)) vertices[i] = vertices[i] + MVPathVertex{offset, offset, offset};
    }
    SetVertices(*this, std::move(vertices), time);
}

void MVVertexPath::Transform(const MVMatrix& matrix) {
    EditArrays([&](MVVertices& vertices, bool isOffset) {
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
    const Segment past{Segment::Curve, before, after};
    const auto [p0, p1, p2, p3] = past.In(vertices);
    const double part = NearestBezierParameter(p0, p1, p2, p3, vertices[index].point).u;
    EditArrays([&](MVVertices& v, bool) {
        if (index >= v.size() || v.size() < 3) return;
        const auto [from, to] = GetNeighbours(index, v.size());
        const auto [a, b, c, d] = Segment{Segment::Curve, from, to}.In(v);
        const MVBezierHalves halves = CutBezier(a, b, c, d, part);
        const MVPoint toVertex = v[index].point - halves.middle;
        v[index].before = halves.firstEnd + toVertex;
        v[index].after = halves.secondStart + toVertex;
    });
}

void MVVertexPath::ClearHandles(size_t index) {
    EditArrays([&](MVVertices& vertices, bool) {
        if (index < vertices.size()) vertices[index] = Corner(vertices[index].point);
    });
}

bool MVVertexPath::HasHandles(size_t index) const {
    const auto has = [&](const MVVertices& vertices) {
        if (index >= vertices.size()) return false;
        const MVPathVertex& vertex = vertices[index];
        return !IsSamePoint(vertex.before, vertex.point) || !IsSamePoint(vertex.after, vertex.point);
    };
    if (!HasKeys()) return has(constant);
    return std::ranges::any_of(Keys(), [&](const Key& key) { return has(key.value); });
}

void MVVertexPath::ConvertFlatLayout() {
    if (!IsFlat()) return;
    std::vector<size_t> kept = {0};  // the vertices that aren't control points
    const auto forEachSegment = [&](size_t count, auto action) {
        ForEachSegment(count, [&](const Segment& segment) {
            if (!segment.IsWayBack()) action(segment);
        });
    };
    forEachSegment(GetVertexCount(), [&](const Segment& segment) { kept.push_back(segment.end); });
    selection_.resize(GetVertexCount());
    KeepElements(selection_, kept, selection_.size());

    EditArrays([&](MVVertices& vertices, bool) {
        if (vertices.empty()) return;
        MVVertices converted = {Corner(vertices[0].point)};
        forEachSegment(vertices.size(), [&](const Segment& segment) {
            const auto [p0, p1, p2, p3] = segment.In(vertices);
            converted.back().after = p1;
            converted.push_back({p2, p3, p3});
        });
        vertices = std::move(converted);
    });
    openPath = true;
    flatLayout = smoothedStroke = false;
    curveFlags.clear();
    figureEnds.clear();
    SetSelection(std::move(selection_));
    CloseLoop(0);
}

void MVVertexPath::CloseLoop(double gap) {
    const auto meets = [=](const MVVertices& vertices) {
        if (vertices.size() < 3) return vertices.empty();
        const MVPoint way = vertices.back().point - vertices.front().point;
        const MVRectangle box = GetBox(vertices);
        return IsSamePoint(way, {}) || std::hypot(way.x, way.y) < gap * std::hypot(box.width(), box.height());
    };
    const auto isLoop = [&](const Key& key) { return meets(key.value); };
    if (!openPath || GetVertexCount() == 0 || !(HasKeys() ? std::ranges::all_of(Keys(), isLoop) : meets(constant)))
        return;
    EditArrays([](MVVertices& vertices, bool) {
        if (vertices.empty()) return;
        vertices.front().before = vertices.back().before + vertices.front().point - vertices.back().point;
        vertices.pop_back();
    });
    if (!selection_.empty()) selection_.front() |= selection_.back();
    openPath = false;
    SetSelection(std::move(selection_));
}

// Adds vertices to all keys, so that they have as many as the other outline, where that has its own. The outlines stay,
// and so does the way between them.
void MVVertexPath::AddVerticesLike(const MVVertices& other, double time) {
    const MVVertices own = GetValueAtTime(time);
    if (own.size() == 1) {  // a point, which has no segments to cut
        return EditArrays(
            [&](MVVertices& vertices, bool) { vertices.assign(other.size(), Corner(vertices[0].point)); });
    }
    const bool isOpen = IsFlat() || openPath;
    const std::vector<size_t> matches = MatchVertices(own, other, isOpen);
    const auto measure = [&](size_t from, size_t to) {  // along the other outline
        double length = 0;
        for (size_t i = from; i < to; ++i) {
            const MVPoint way = other[(i + 1) % other.size()].point - other[i].point;
            length += std::hypot(way.x, way.y);
        }
        return length;
    };
    // New vertices on the way back would become the first ones.
    if (!isOpen) EditArrays([](MVVertices& vertices, bool) { vertices.push_back(MVPathVertex(vertices[0])); });
    for (size_t i = 0; i < own.size(); ++i) {
        const size_t next = i + 1 < own.size() ? matches[i + 1] : other.size();
        const MVPoint start = own[i].point, way = own[(i + 1) % own.size()].point - start;
        const double length = measure(matches[i], next);
        for (size_t added = matches[i] + 1; added < next; ++added) {
            const double part = length > 0 ? measure(matches[i], added) / length : 0.5;
            InsertVertex(start + way * part, added - 1, time);
        }
    }
    if (isOpen) return;
    EditArrays([](MVVertices& vertices, bool) {
        vertices[0].before = vertices.back().before;
        vertices.pop_back();
    });
}

// Between two keys, only the vertices that both have are drawn. So keys that have fewer than others get more of them.
void MVVertexPath::EqualizeVertexCounts() {
    const auto getCount = [](const Key& key) { return key.value.size(); };
    const Key longest = std::ranges::max(Keys(), {}, getCount);
    std::map<size_t, std::vector<Key>> others;  // those with equally many are cut together
    for (const Key& key : Keys()) {
        if (getCount(key) > 0 && getCount(key) < getCount(longest)) others[getCount(key)].push_back(key);
    }
    if (others.empty()) return;
    for (const auto& [count, keys] : others) {
        const auto isFar = [&](const Key& key) { return std::abs(key.time - longest.time); };
        MVVertexPath cut;
        static_cast<MVPathLayout&>(cut) = *this;
        cut.ReplaceKeys(keys);
        cut.AddVerticesLike(longest.value, std::ranges::min(keys, {}, isFar).time);
        auto next = cut.Keys().begin();
        for (Key& key : Keys()) {
            if (getCount(key) != count) continue;
            key.value = next->value;
            key.previous = next->previous;
            key.next = next->next;
            ++next;
        }
    }
    for (const Key& key : Keys()) UpdateKeyHandles(key);
}

// With the same keys, each as a path of its own
std::vector<std::unique_ptr<MVVertexPath>> MVVertexPath::SplitFigures() const {
    std::vector<std::unique_ptr<MVVertexPath>> figures;
    ForEachFigure(GetVertexCount(), [&](size_t first, size_t end, bool isOpen) {
        auto& figure = figures.emplace_back(std::make_unique<MVVertexPath>(*this, MVCopy::New));
        figure->EditArrays([&](MVVertices& vertices, bool) {
            vertices.resize(std::min(vertices.size(), end));
            vertices.erase(vertices.begin(),
                           vertices.begin() + static_cast<ptrdiff_t>(std::min(vertices.size(), first)));
        });
        figure->figureEnds.clear();
        figure->openPath = isOpen;
    });
    return figures;
}

void MVVertexPath::JoinFigures(const std::vector<std::unique_ptr<MVVertexPath>>& figures) {
    static_cast<MVKeyedValue&>(*this) = *figures[0];
    openPath = figures[0]->openPath;
    figureEnds.clear();
    for (size_t i = 1, start = figures[0]->GetVertexCount(); i < figures.size(); ++i) {
        const MVVertexPath& figure = *figures[i];
        const size_t end = start + figure.GetVertexCount();
        const auto append = [&](MVVertices& vertices, const MVVertices& more) {
            if (vertices.empty() && more.empty()) return;
            vertices.resize(start);
            vertices.insert(vertices.end(), more.begin(), more.end());
            vertices.resize(end);
        };
        if (!HasKeys()) append(constant, figure.constant);
        for (size_t k = 0; k < Keys().size(); ++k) {
            Key& key = Keys()[k];
            const Key& more = figure.Keys()[k];
            append(key.value, more.value);
            append(key.previous.value, more.previous.value);
            append(key.next.value, more.next.value);
        }
        figureEnds.resize(start);
        figureEnds.back() = std::exchange(openPath, figure.openPath) ? Open : Closed;
        start = end;
    }
}

// Each figure turns into the one with the same number. Those that one outline lacks grow out of a point, or shrink to
// it.
void MVVertexPath::PasteFigures(const MVVertexPath& source, double offset) {
    auto figures = SplitFigures(), others = source.SplitFigures();
    if (figures.empty() || others.empty()) return;
    if (figures.size() == 1) winding = source.winding;
    if (others.size() > 1) winding &= source.winding;  // holes may run in any direction then
    const auto getBox = [](const MVVertexPath& figure) {
        return figure.GetBoxAtTime(figure.HasKeys() ? figure.Keys()[0].time : 0);
    };
    const auto addMissing = [&](auto& few, const auto& many) {
        const MVRectangle whole = getBox(*many[0]);
        while (few.size() < many.size()) {
            const MVVertexPath& other = *many[few.size()];
            const MVPoint middle = getBox(other).middle();
            auto& point = few.emplace_back(std::make_unique<MVVertexPath>(*few[0], MVCopy::New));
            const auto place = [&](MVVertices& vertices, double time) {
                const MVRectangle box = few[0]->GetBoxAtTime(time);
                const double x = whole.width() > 0 ? (middle.x - whole.left) / whole.width() : 0.5,
                             y = whole.height() > 0 ? (middle.y - whole.top) / whole.height() : 0.5;
                vertices = {Corner({box.left + x * box.width(), box.top + y * box.height()})};
            };
            place(point->constant, 0);
            for (Key& key : point->Keys()) {
                place(key.value, key.time);
                key.previous.value = key.next.value = {};
            }
            point->openPath = other.openPath;
        }
    };
    addMissing(figures, others);
    addMissing(others, figures);
    for (size_t i = 0; i < figures.size(); ++i) figures[i]->PasteKeys(*others[i], offset);
    JoinFigures(figures);
}

void MVVertexPath::BeginLike(const MVVertexPath& other, double time, bool mayTurnBack) {
    const auto lacksVertices = [count = GetVertexCount()](const Key& key) { return key.value.size() < count; };
    if (std::ranges::any_of(Keys(), lacksVertices)) return;
    if (!figureEnds.empty() || !other.figureEnds.empty()) {
        ConvertFlatLayout();
        const auto figures = SplitFigures(), others = other.SplitFigures();
        const bool areApart = !winding || figures.size() == 1;  // else a hole that turned back might be filled
        for (size_t i = 0; i < std::min(figures.size(), others.size()); ++i)
            figures[i]->BeginLike(*others[i], time, areApart);
        if (!figures.empty()) JoinFigures(figures);
        return;
    }
    constexpr size_t kMostCompared = 200;  // of more vertices, some are enough to tell
    constexpr double kClearlyShorter = 0.9, kClosedByHand = 0.02;
    MVVertexPath like(other, MVCopy::New), turned(*this, MVCopy::New);
    for (MVVertexPath* const path : {&like, &turned}) {
        path->ConvertFlatLayout();
        path->CloseLoop(kClosedByHand);
    }
    const auto pasted = std::ranges::find_if(turned.Keys(), [](const Key& key) { return key.Has(MVKey::Selected); });
    const MVVertices all = pasted == turned.Keys().end() ? turned.GetValueAtTime(0) : pasted->value;
    const auto getStep = [](const MVVertices& vertices) { return vertices.size() / kMostCompared + 1; };
    const auto thin = [&](const MVVertices& vertices) {
        MVVertices some;
        for (size_t i = 0; i < vertices.size(); i += getStep(vertices)) some.push_back(vertices[i]);
        return some;
    };
    const MVVertices goal = AddMiddles(thin(like.GetValueAtTime(time)), like.openPath), own = thin(all);
    if (goal.size() < 2 || own.size() < 2) return;

    const auto measure = [&](MVVertices vertices) {
        if (like.openPath && !turned.openPath) vertices.push_back(MVPathVertex(vertices.front()));  // as PasteKeys does
        return MeasureWays(AddMiddles(vertices, like.openPath), goal, like.openPath);
    };
    const auto turn = [](MVVertices vertices, size_t first, bool isBackwards) {
        std::ranges::rotate(vertices, vertices.begin() + static_cast<ptrdiff_t>(first));
        if (!isBackwards) return vertices;
        std::ranges::reverse(vertices);
        for (MVPathVertex& vertex : vertices) std::swap(vertex.before, vertex.after);
        return vertices;
    };
    double shortest = kClearlyShorter * measure(own);
    size_t first = 0;
    bool isBackwards = false;
    for (const bool backwards : {false, true}) {
        if (backwards && !mayTurnBack) break;
        for (size_t i = 0; i < (turned.openPath ? 1 : own.size()); ++i) {
            const double ways = measure(turn(own, i, backwards));
            if (!(ways < shortest)) continue;
            shortest = ways;
            first = i * getStep(all);
            isBackwards = backwards;
        }
    }
    if (first == 0 && !isBackwards) return;
    turned.EditArrays([&](MVVertices& vertices, bool) { vertices = turn(std::move(vertices), first, isBackwards); });
    CopyFrom(turned);
}

bool MVVertexPath::PasteKeys(const MVAnimationBase& source, double offset) {
    if (source.Type() != Type()) return false;
    MVVertexPath pasted(static_cast<const MVVertexPath&>(source), MVCopy::New);
    if (IsFlat() != pasted.IsFlat() || smoothedStroke != pasted.smoothedStroke || curveFlags != pasted.curveFlags) {
        ConvertFlatLayout();
        pasted.ConvertFlatLayout();
    }
    const bool hadKeys = HasKeys();
    if (hadKeys && !(figureEnds.empty() && pasted.figureEnds.empty())) {
        PasteFigures(pasted, offset);
        SetSelection(std::move(selection_));
        return true;
    }
    if (hadKeys && openPath && !IsFlat() && !pasted.openPath && pasted.figureEnds.empty()) {
        pasted.EditArrays([](MVVertices& vertices, bool) {  // nothing else leads back to the start of the outline
            if (!vertices.empty()) vertices.push_back(MVPathVertex(vertices.front()));
        });
    }
    MVAnimatedValue::PasteKeys(pasted, offset);
    const bool isReplaced = !hadKeys && HasKeys() == pasted.HasKeys();
    if (isReplaced) static_cast<MVPathLayout&>(*this) = pasted;
    const bool sharesSegments = !curveFlags.empty() || !figureEnds.empty();  // with the other keys
    if (HasKeys() && !sharesSegments) EqualizeVertexCounts();
    SetSelection(std::move(selection_));
    return true;
}
