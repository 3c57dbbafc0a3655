// Pasting the keys of one outline into another: how they turn into each other.
#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>
#include <utility>

#include "model/values/plane_geometry.h"
#include "model/values/vertex_matching.h"
#include "model/values/vertex_path.h"

namespace {

void TurnBack(MVVertices& vertices) {  // so that the outline runs in the other direction
    std::ranges::reverse(vertices);
    for (MVPathVertex& vertex : vertices) std::swap(vertex.before, vertex.after);
}

// Vertices that were only clicked may have short handles.
bool HasStraightSides(const MVVertices& vertices, const MVRectangle& box) {
    const double shortest = 0.02 * std::hypot(box.width(), box.height());
    const auto isShort = [=](MVPoint handle) { return std::hypot(handle.x, handle.y) <= shortest; };
    return std::ranges::all_of(vertices, [=](const MVPathVertex& vertex) {
        return isShort(vertex.before - vertex.point) && isShort(vertex.after - vertex.point);
    });
}

// `part` is from 0, at the start of the segment, to 1.
MVPoint FindPlace(const MVVertices& vertices, size_t segment, double part) {
    const MVPathVertex &from = vertices[segment], &to = vertices[(segment + 1) % vertices.size()];
    const bool isStraight = from.after == from.point && to.before == to.point;
    return isStraight ? from.point + (to.point - from.point) * part
                      : CutBezier(from.point, from.after, to.before, to.point, part).middle;
}

// Few vertices don't tell in which direction an outline runs. They get others in the middle of each segment.
constexpr size_t kFew = 8;
MVVertices AddMiddles(MVVertices vertices, bool isOpen) {
    while (vertices.size() > 1 && vertices.size() < kFew) {
        MVVertices more;
        for (size_t i = 0; i < vertices.size(); ++i) {
            more.push_back(MakeCorner(vertices[i].point));
            if (!isOpen || i + 1 < vertices.size()) more.push_back(MakeCorner(FindPlace(vertices, i, 0.5)));
        }
        vertices = std::move(more);
    }
    return vertices;
}

// 1 or -1 for an outline that clearly runs in one direction around its middle, also if it was closed by eye; else 0.
int FindDirection(const MVVertices& vertices, bool isOpen) {
    constexpr double kLeastArea = 0.2, kLargestGap = 0.3;  // in parts of its box
    const MVVertices all = AddMiddles(vertices, isOpen);
    MVPoint low = all[0].point, high = low;
    double area = 0;
    for (size_t i = 0; i < all.size(); ++i) {
        const MVPoint at = all[i].point, next = all[(i + 1) % all.size()].point;
        low = {std::min(low.x, at.x), std::min(low.y, at.y)};
        high = {std::max(high.x, at.x), std::max(high.y, at.y)};
        area += (at.x * next.y - next.x * at.y) / 2;
    }
    const MVPoint size = high - low, gap = all.back().point - all.front().point;
    if (isOpen && std::hypot(gap.x, gap.y) > kLargestGap * std::hypot(size.x, size.y)) return 0;
    return std::abs(area) <= kLeastArea * size.x * size.y ? 0 : area > 0 ? 1 : -1;
}

}  // namespace

// Adds vertices to all keys, so that they have as many as the other outline, where that has its own. The outlines stay,
// and so does the way between them.
void MVVertexPath::AddVerticesLike(const MVVertices& other, double time) {
    const MVVertices own = GetValueAtTime(time);
    if (own.size() == 1) {  // a point, which has no segments to cut
        return EditArrays(
            [&](MVVertices& vertices, bool) { vertices.assign(other.size(), MakeCorner(vertices[0].point)); });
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
        const double length = measure(matches[i], next);
        for (size_t added = matches[i] + 1; added < next; ++added) {
            const double part = length > 0 ? measure(matches[i], added) / length : 0.5;
            InsertVertex(FindPlace(own, i, part), added - 1, time);
        }
    }
    if (isOpen) return;
    EditArrays([](MVVertices& vertices, bool) {
        vertices[0].before = vertices.back().before;
        vertices.pop_back();
    });
}

MVVertices MVVertexPath::GetOutlineLike(const MVVertices& other, double time) const {
    const MVVertices own = GetValueAtTime(time);
    // A ring may lack the first vertex of the other one.
    const auto first = std::ranges::find(other, own[0].point, &MVPathVertex::point);
    const ptrdiff_t turn = IsFlat() || openPath || first == other.end() ? 0 : first - other.begin();
    MVVertices turned = other;
    std::ranges::rotate(turned, turned.begin() + turn);
    MVVertexPath cut;
    static_cast<MVPathLayout&>(cut) = *this;
    cut.constant = own;
    cut.AddVerticesLike(turned, 0);
    std::ranges::rotate(cut.constant, cut.constant.end() - turn);
    if (HasStraightSides(own, GetBoxAtTime(time))) {  // they stay so on the way
        for (MVPathVertex& vertex : cut.constant) vertex = MakeCorner(vertex.point);
    }
    return cut.constant;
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

static MVRectangle GetFirstBox(const MVVertexPath& path) {
    return path.GetBoxAtTime(path.HasKeys() ? path.Keys()[0].time : 0);
}

// With the same keys, each as a path of its own, the largest one first
std::vector<std::unique_ptr<MVVertexPath>> MVVertexPath::SplitFigures() const {
    std::vector<std::unique_ptr<MVVertexPath>> figures;
    ForEachFigure(GetVertexCount(), [&](size_t first, size_t end, bool isOpen) {
        auto& figure = figures.emplace_back(std::make_unique<MVVertexPath>(*this, MVCopy::New));
        figure->EditArrays([&](MVVertices& vertices, bool) {
            vertices.resize(std::min(vertices.size(), end));
            vertices.erase(vertices.begin(),
                           vertices.begin() + static_cast<ptrdiff_t>(std::min(vertices.size(), first)));
        });
        figure->selection_.clear();
        for (size_t i = first; i < end; ++i) figure->selection_.push_back(IsVertexSelected(i));
        figure->figureEnds.clear();
        figure->openPath = isOpen;
    });
    const auto getSize = [](const auto& figure) {
        const MVRectangle box = GetFirstBox(*figure);
        return box.width() + box.height();
    };
    std::ranges::stable_sort(figures, std::greater(), getSize);
    return figures;
}

void MVVertexPath::JoinFigures(const std::vector<std::unique_ptr<MVVertexPath>>& figures) {
    static_cast<MVKeyedValue&>(*this) = *figures[0];
    openPath = figures[0]->openPath;
    figureEnds.clear();
    selection_ = figures[0]->selection_;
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
        selection_.resize(start);
        selection_.insert(selection_.end(), figure.selection_.begin(), figure.selection_.end());
        figureEnds.resize(start);
        figureEnds.back() = std::exchange(openPath, figure.openPath) ? Open : Closed;
        start = end;
    }
}

// The largest figure turns into the largest one, and so on. Those that one outline lacks grow out of a point, or shrink
// to it.
void MVVertexPath::PasteFigures(const MVVertexPath& source, double offset) {
    auto figures = SplitFigures(), others = source.SplitFigures();
    if (figures.empty() || others.empty()) return;
    if (figures.size() == 1) winding = source.winding;
    if (others.size() > 1) winding &= source.winding;  // holes may run in any direction then
    const auto addMissing = [&](auto& few, const auto& many) {
        const MVRectangle whole = GetFirstBox(*many[0]);
        while (few.size() < many.size()) {
            const MVVertexPath& other = *many[few.size()];
            const MVPoint middle = GetFirstBox(other).middle();
            auto& point = few.emplace_back(std::make_unique<MVVertexPath>(*few[0], MVCopy::New));
            const auto place = [&](MVVertices& vertices, double time) {
                const MVRectangle box = few[0]->GetBoxAtTime(time);
                const double x = whole.width() > 0 ? (middle.x - whole.left) / whole.width() : 0.5,
                             y = whole.height() > 0 ? (middle.y - whole.top) / whole.height() : 0.5;
                vertices = {MakeCorner({box.left + x * box.width(), box.top + y * box.height()})};
            };
            place(point->constant, 0);
            for (Key& key : point->Keys()) {
                place(key.value, key.time);
                key.previous.value = key.next.value = {};
            }
            point->openPath = other.openPath;
            point->SelectAllVertices(false);
        }
    };
    addMissing(figures, others);
    addMissing(others, figures);
    for (size_t i = 0; i < figures.size(); ++i) figures[i]->PasteKeys(*others[i], offset);
    JoinFigures(figures);
}

void MVVertexPath::BeginLike(const MVVertexPath& other, double time) {
    const auto lacksVertices = [count = GetVertexCount()](const Key& key) { return key.value.size() < count; };
    if (std::ranges::any_of(Keys(), lacksVertices)) return;
    if (figureEnds.empty() && other.figureEnds.empty()) return void(TurnLike(other, time, {}));
    ConvertFlatLayout();
    const auto figures = SplitFigures(), others = other.SplitFigures();
    std::optional<bool> isBackwards;
    for (size_t i = 0; i < std::min(figures.size(), others.size()); ++i) {
        const bool turns = figures[i]->TurnLike(*others[i], time, isBackwards);
        if (winding) isBackwards = turns;  // a hole that turned back alone might be filled
    }
    for (size_t i = others.size(); i < figures.size(); ++i) {
        if (isBackwards == true) figures[i]->EditArrays([](MVVertices& vertices, bool) { TurnBack(vertices); });
    }
    if (!figures.empty()) JoinFigures(figures);
}

// Returns whether it runs in the other direction now, as it must if `backwards` is true.
bool MVVertexPath::TurnLike(const MVVertexPath& other, double time, std::optional<bool> backwards) {
    constexpr size_t kMostCompared = 200;  // of more vertices, some are enough to tell
    constexpr double kClearlyShorter = 0.9, kClosedByHand = 0.02;
    MVVertexPath like(other, MVCopy::New), turned(*this, MVCopy::New);
    for (MVVertexPath* const path : {&like, &turned}) {
        path->ConvertFlatLayout();
        path->CloseLoop(kClosedByHand);
    }
    const auto pasted = std::ranges::find_if(turned.Keys(), [](const Key& key) { return key.Has(MVKey::Selected); });
    const double then = pasted == turned.Keys().end() ? 0 : pasted->time;
    if (like.openPath && !turned.openPath) turned.AddPlacesToBegin(then);
    const MVVertices all = turned.GetValueAtTime(then);
    const auto getStep = [](const MVVertices& vertices) { return vertices.size() / kMostCompared + 1; };
    const auto thin = [&](const MVVertices& vertices) {
        MVVertices some;
        for (size_t i = 0; i < vertices.size(); i += getStep(vertices)) some.push_back(vertices[i]);
        return some;
    };
    const MVVertices goal = thin(like.GetValueAtTime(time)), own = thin(all);
    if (goal.size() < 2 || own.size() < 2) {  // a point has no direction
        if (backwards == true) EditArrays([](MVVertices& vertices, bool) { TurnBack(vertices); });
        return backwards.value_or(false);
    }

    // If they ran in different directions, the outline would collapse on the way.
    const int direction = FindDirection(own, turned.openPath), wanted = FindDirection(goal, like.openPath);
    if (!backwards && direction != 0 && wanted != 0) backwards = direction != wanted;
    const auto measure = [&, goal = AddMiddles(goal, like.openPath)](MVVertices vertices) {
        if (like.openPath && !turned.openPath) vertices.push_back(MVPathVertex(vertices.front()));  // as PasteKeys does
        return MeasureWays(AddMiddles(std::move(vertices), like.openPath), goal, like.openPath);
    };
    const auto turn = [](MVVertices vertices, size_t first, bool isBackwards) {
        std::ranges::rotate(vertices, vertices.begin() + static_cast<ptrdiff_t>(first));
        if (isBackwards) TurnBack(vertices);
        return vertices;
    };
    size_t first = 0;
    bool isBackwards = backwards.value_or(false);
    double shortest = kClearlyShorter * measure(turn(own, first, isBackwards));
    for (const bool direction : {false, true}) {
        if (backwards && direction != *backwards) continue;
        for (size_t i = 0; i < (turned.openPath ? 1 : own.size()); ++i) {
            const double ways = measure(turn(own, i, direction));
            if (!(ways < shortest)) continue;
            shortest = ways;
            first = i * getStep(all);
            isBackwards = direction;
        }
    }
    if (first == 0 && !isBackwards) return false;
    turned.EditArrays([&](MVVertices& vertices, bool) { vertices = turn(std::move(vertices), first, isBackwards); });
    CopyFrom(turned);
    return isBackwards;
}

// Lines open to rings at their ends. So these need more places there than a few vertices.
void MVVertexPath::AddPlacesToBegin(double time) {
    const size_t count = GetVertexCount();
    for (size_t i = 0; i < 2 * count && count < kFew; i += 2)
        InsertVertex(FindPlace(GetValueAtTime(time), i, 0.5), i, time);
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
