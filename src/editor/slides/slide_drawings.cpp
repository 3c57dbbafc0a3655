#include "editor/slides/slide_drawings.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <ranges>
#include <utility>

#include "editor/slides/slide_flags.h"
#include "editor/slides/slide_list.h"
#include "editor/slides/slide_pages.h"
#include "editor/slides/slide_parts.h"
#include "model/text_object.h"
#include "model/time_math.h"
#include "model/values/plane_geometry.h"
#include "model/values/vertex_matching.h"

namespace {

using Parts = std::vector<MVObject*>;  // of one drawing, in order of time

// 0 if it was never divided. Words note something else there.
uint32_t GetDrawing(const MVObject& object) {
    return IsSound(object) ? 0 : GetNote(object.GetTransform().GetScale().userData);
}

void SetDrawing(MVObject& part, const MVObject& first) {
    SetNote(part.GetTransform().GetScale().userData, first.Serial());
}

// True if both are in the same coordinates.
bool HaveSameParent(MVObject& part, MVObject& next) {
    const MVTransform* const parent = part.GetTransform().GetParentTransform();
    const MVTransform* const nextParent = next.GetTransform().GetParentTransform();
    if (parent == nextParent || !parent || !nextParent) return parent == nextParent;
    const uint32_t drawing = GetDrawing(static_cast<const MVObject&>(*parent->Parent()));
    return drawing != 0 && drawing == GetDrawing(static_cast<const MVObject&>(*nextParent->Parent()));
}

// Drops the keys at its end that only hold the last value. True if no others are there: then it rests, but not if it
// was on its way to the next slide when another text was written there.
template <class T>
bool DropRest(MVAnimatedValue<T>& value, const MVObject& part) {
    const auto end = static_cast<double>(part.inPoint + part.duration);
    const auto hasEnd = [&] { return value.Keys().size() > 1 && value.Keys().back().time > end - 1 - kTolerance; };
    const auto getLast = [&]() -> MVKey& { return value.Keys().rbegin()[hasEnd()]; };  // before the end
    if (value.HasKeys() && getLast().flags & kMovesOn) return false;
    while (hasEnd() && value.Keys().back().value == value.Keys().rbegin()[1].value)
        value.RemoveKey(value.Keys().back());
    if (hasEnd()) getLast().flags |= kMovesOn;
    return !hasEnd();
}

// Without a next part, it stays where it is. Where it rests on several pages, it only leaves the last one of these.
template <class T>
void Lead(MVAnimatedValue<T>& value, const MVObject& part, const std::optional<T>& next,
          const std::vector<MVPage>& pages) {
    const auto start = static_cast<double>(part.inPoint), end = start + static_cast<double>(part.duration);
    const auto endsWay = [=](const MVKey& key) { return key.flags & kEndsWay && IsSame(key.time + 1, end); };
    const bool leads = next && !(value.userData & kRestsUntilNext) && std::ranges::none_of(value.Keys(), endsWay);
    for (size_t i = value.Keys().size(); i-- > 0;) {
        const MVAnimationKey<T>& key = value.Keys()[i];
        if (key.flags & kLeadsOn && !(leads && IsSame(key.time, end))) value.RemoveKey(key);
    }
    if (!leads || (!value.FindKeyAtTime(end) && value.GetValueAtTime(end) == *next)) return;
    const double page =
        pages[FindPageAtTime(pages, GetTimeSpan(part).end - 1)].start - static_cast<double>(part.origin);
    if (!value.HasKeys() || value.Keys().back().time < page - 1) value.AddKeyAtTime(std::max(start, page));
    MVAnimationKey<T>& key = value.SetKeyAtTime(*next, end);
    key.flags |= kLeadsOn;
    value.UpdateKeyHandles(key);
}

template <class T>
const MVAnimationKey<T>* FindLeadingKey(const MVKeyedValue<T>& value) {
    return value.HasKeys() && value.Keys().back().flags & kLeadsOn ? &value.Keys().back() : nullptr;
}

// Texts keep their middle, or their right edge, in its place when other words are written there.
double FindAlignedEdge(const MVObject& object, double time) {
    const auto* const text = As<MVObjectText>(&object);
    if (!text || text->alignment == MVTextAlign::Left) return 0;
    const MVRectangle bounds = text->GetBoundsAtTime(time);
    return text->alignment == MVTextAlign::Centre ? bounds.middle().x : bounds.right;
}

// Where the anchor of the part is on the next slide, though the next part may have another one
MVPoint FindNextPlace(const MVObject& part, const MVObject& next) {
    const auto start = static_cast<double>(next.inPoint), end = static_cast<double>(part.inPoint + part.duration);
    const MVTransform& transform = next.GetTransform();
    MVPoint anchor = part.GetTransform().GetAnchor().GetValueAtTime(end);
    if (IsRewritten(part, next)) anchor.x += FindAlignedEdge(next, start) - FindAlignedEdge(part, end);
    return anchor == transform.GetAnchor().GetValueAtTime(start) ? transform.GetPosition().GetValueAtTime(start)
                                                                 : transform.GetLocalMatrix(start).map(anchor);
}

template <class T>
MVAnimatedValue<T>& GetLook(MVObject& part, MVPropertyId look) {
    return static_cast<MVAnimatedValue<T>&>(*FindLook(part, look));
}

// What the part looks like when the next one begins
template <class T>
T GetNextValue(const MVObject& part, MVObject& next, MVPropertyId look) {
    if constexpr (std::is_same_v<T, MVPoint>) {
        if (look == MVPropertyId::Position) return FindNextPlace(part, next);
    }
    return GetLook<T>(next, look).GetValueAtTime(static_cast<double>(next.inPoint));
}

enum class MVWayEnds { Lead, Stay };  // to the next part, or where the user has put them in the timeline

// The parts follow each other. Their automatic handles are those that a single object would have.
template <class T>
void SmoothWay(const Parts& parts, MVPropertyId look) {
    if (parts.size() == 1) {  // it may have had others beside it before
        MVAnimatedValue<T>& value = GetLook<T>(*parts[0], look);
        for (const MVKey& key : value.Keys()) value.UpdateKeyHandles(key);
        return;
    }
    std::vector<MVAnimationKey<T>> keys;
    for (size_t i = 0; i < parts.size(); ++i) {
        const MVObject* const next = i + 1 < parts.size() ? parts[i + 1] : nullptr;
        MVKeyedValue<T> own = GetLook<T>(*parts[i], look);
        own.AddKeyAtTime(static_cast<double>(parts[i]->inPoint));
        own.MapKeyTimes(-static_cast<double>(parts[i]->origin), 1);
        const double start = i > 0 ? static_cast<double>(parts[i]->GetStart()) : -HUGE_VAL;  // it may have earlier ones
        const double end = next ? static_cast<double>(next->GetStart()) : HUGE_VAL;
        std::ranges::copy_if(own.Keys(), std::back_inserter(keys), [=](const MVKey& key) {
            return key.time >= start - kTolerance && key.time < end - kTolerance;
        });
    }
    MVKeyedValue<T> all;
    all.ReplaceKeys(std::move(keys));
    for (const MVAnimationKey<T>& key : all.Keys()) all.UpdateKeyHandles(key);
    for (MVObject* const part : parts) {
        for (MVAnimationKey<T>& key : GetLook<T>(*part, look).Keys()) {
            const MVAnimationKey<T>* const joined = all.FindKeyAtTime(static_cast<double>(part->origin) + key.time);
            if (!joined || !key.Has(MVKey::Automatic)) continue;
            key.previous = joined->previous;
            key.next = joined->next;
        }
    }
}

// For a new key at the end of a part: what the user has eased there is noted where the next one begins.
template <class T>
void EaseLike(MVAnimatedValue<T>& next, double start, MVAnimationKey<T>& end) {
    const MVAnimationKey<T>* const same = next.FindKeyAtTime(start);
    if (!same || same->Has(MVKey::Automatic)) return;
    end.Set(MVKey::Automatic, false);
    end.previous = same->previous;
}

template <class T>
void Join(const Parts& parts, MVPropertyId look, MVWayEnds ends, const std::vector<MVPage>& pages) {
    Parts row;
    for (size_t i = 0; i < parts.size(); ++i) {
        MVObject &part = *parts[i], *const next = i + 1 < parts.size() ? parts[i + 1] : nullptr;
        MVAnimatedValue<T>& value = GetLook<T>(part, look);
        const std::optional<T> nextValue = next ? std::optional(GetNextValue<T>(part, *next, look)) : std::nullopt;
        const auto end = static_cast<double>(part.inPoint + part.duration);
        const bool isCopy = !part.Parent();  // of a neighbour, which only lends its keys
        if (ends == MVWayEnds::Lead && !isCopy) {
            const bool hadEnd = value.FindKeyAtTime(end);
            const bool rests = next && IsRewritten(part, *next) && DropRest(value, part);
            Lead(value, part, rests ? std::nullopt : nextValue, pages);
            MVAnimationKey<T>* const key = value.FindKeyAtTime(end);
            if (next && key && !hadEnd) EaseLike(GetLook<T>(*next, look), static_cast<double>(next->inPoint), *key);
        }
        row.push_back(&part);
        const bool leadsOn = nextValue && (isCopy || value.GetValueAtTime(end) == *nextValue);
        if (!leadsOn) SmoothWay<T>(std::exchange(row, {}), look);
    }
}

// An outline can't change into one with other vertices.
bool HaveSameVertices(MVObject& part, MVObject& next) {
    const auto& path = static_cast<const MVVertexPath&>(*FindLook(part, MVPropertyId::VertexPath));
    const auto& other = static_cast<const MVVertexPath&>(*FindLook(next, MVPropertyId::VertexPath));
    return other.GetVertexCount() == path.GetVertexCount() && MVPathLayout(other) == MVPathLayout(path);
}

// Which vertices of the next outline belong to those of the part, which may have lost some: another part can tell.
std::vector<size_t> FindKeptVertices(const Parts& drawing, const MVVertices& own, MVObject& next) {
    for (MVObject* const part : drawing) {
        if (!HaveSameVertices(*part, next)) continue;
        const auto& path = static_cast<const MVVertexPath&>(*FindLook(*part, MVPropertyId::VertexPath));
        std::vector<size_t> kept = FindSameVertices(own, path.GetValueAtTime(static_cast<double>(part->inPoint)));
        if (!kept.empty()) return kept;
    }
    const auto& path = static_cast<const MVVertexPath&>(*FindLook(next, MVPropertyId::VertexPath));
    return MatchVertices(own, path.GetValueAtTime(static_cast<double>(next.inPoint)), path.openPath);
}

// The outline without its other vertices; none if it would look different.
std::optional<MVVertices> KeepVertices(const MVVertices& all, const std::vector<size_t>& kept, double size) {
    constexpr double kHardlySeen = 0.02;  // in parts of its size
    MVVertices outline;
    for (size_t i = 0; i < kept.size(); ++i) {
        const size_t next = kept[(i + 1) % kept.size()];
        const MVPathVertex &from = all[kept[i]], &to = all[next];
        outline.push_back(from);
        for (size_t lost = (kept[i] + 1) % all.size(); lost != next; lost = (lost + 1) % all.size()) {
            const auto nearest = NearestBezierParameter(from.point, from.after, to.before, to.point, all[lost].point);
            if (std::sqrt(nearest.squaredDistance) > kHardlySeen * size) return {};
        }
    }
    return outline;
}

// The next outline may have lost a vertex, or got another one: the part turns into one that looks nearly the same, if
// its own vertices are enough for that.
void LeadToOtherVertices(const Parts& drawing, MVObject& part, MVObject& next, const std::vector<MVPage>& pages) {
    auto& path = static_cast<MVVertexPath&>(*FindLook(part, MVPropertyId::VertexPath));
    const auto& other = static_cast<const MVVertexPath&>(*FindLook(next, MVPropertyId::VertexPath));
    const auto isSingle = [](const MVPathLayout& layout) {  // and no vertex may be a control point
        return (layout.smoothedStroke || (!layout.flatLayout && layout.curveFlags.empty())) &&
               layout.figureEnds.empty();
    };
    const auto start = static_cast<double>(next.inPoint), end = static_cast<double>(part.inPoint + part.duration);
    const MVVertices own = path.GetValueAtTime(static_cast<double>(part.inPoint)), all = other.GetValueAtTime(start);
    if (!isSingle(path) || !isSingle(other) || own.empty() || all.empty()) return;
    const MVRectangle box = other.GetBoxAtTime(start);
    // Until then, it has turned into the next outline as that was with all vertices.
    Lead<MVVertices>(path, part,
                     own.size() > all.size() ? other.GetOutlineLike(path.GetValueAtTime(end), start)
                                             : KeepVertices(all, FindKeptVertices(drawing, own, next),
                                                            std::hypot(box.width(), box.height())),
                     pages);
    // Where both were one object, this key began the next slide. It has lost a vertex, too.
    const MVKey* const last = path.FindKeyAtTime(end);
    if (last && last->flags & kBeginsAnySlide && !(last->flags & kLeadsOn)) path.RemoveKey(*last);
}

// Rows of parts that follow each other and are alike
std::vector<Parts> Divide(const Parts& drawing, bool (*areAlike)(MVObject&, MVObject&)) {
    std::vector<Parts> rows;
    for (MVObject* const part : drawing) {
        if (rows.empty() || !areAlike(*rows.back().back(), *part)) rows.emplace_back();
        rows.back().push_back(part);
    }
    return rows;
}

size_t CountParents(const MVObject* part) {
    size_t count = 0;
    for (const MVTransform* each = &part->GetTransform(); each->GetParentTransform(); ++count)
        each = each->GetParentTransform();
    return count;
}

// A copy of the part before or behind this one, in the coordinates of this one
std::unique_ptr<MVObject> CopyBeside(const MVObject& part, const MVObject* other) {
    if (!other) return nullptr;
    std::unique_ptr<MVObject> copy = CloneNode(*other);
    const int64_t time = copy->inPoint + (other->GetStart() < part.GetStart() ? copy->duration : 0);
    copy->GetTransform().SetParent(part.GetTransform().GetParentTransform(), static_cast<double>(time));
    return copy;
}

void JoinPlaces(const std::vector<Parts>& drawings, MVWayEnds ends, const std::vector<MVPage>& pages) {
    struct Row {
        Parts parts;
        const MVObject *last = nullptr, *next = nullptr;  // before and behind it, with other parents
    };
    std::multimap<size_t, Row> rows;  // by the number of their parents, since what is attached moves along with these
    for (const Parts& drawing : drawings) {
        const std::vector<Parts> all = Divide(drawing, HaveSameParent);
        for (size_t i = 0; i < all.size(); ++i) {
            rows.emplace(
                std::ranges::max(std::views::transform(all[i], CountParents)),
                Row{all[i], i > 0 ? all[i - 1].back() : nullptr, i + 1 < all.size() ? all[i + 1][0] : nullptr});
        }
    }
    for (auto& [_, row] : rows) {
        const auto last = CopyBeside(*row.parts.front(), row.last), next = CopyBeside(*row.parts.back(), row.next);
        if (last) row.parts.insert(row.parts.begin(), last.get());
        if (next) row.parts.push_back(next.get());
        Join<MVPoint>(row.parts, MVPropertyId::Position, ends, pages);
        Join<MVPoint>(row.parts, MVPropertyId::Scale, ends, pages);
        Join<double>(row.parts, MVPropertyId::Rotation, ends, pages);
    }
}

using PartsByStart = std::map<std::pair<uint64_t, int64_t>, MVObject*>;  // of each drawing

bool LookAlike(MVObject& part, MVObject& other) {
    if (part.Type() != other.Type() || IsRewritten(part, other)) return false;
    return std::ranges::all_of(kSlideLooks, [&](const MVSlideLook& look) {
        MVAnimationBase *const value = FindLook(part, look.id), *const otherValue = FindLook(other, look.id);
        return !value || !otherValue || VisitParameter(*value, [&](const auto& own) {
            const auto& theirs = static_cast<decltype(own)>(*otherValue);
            return own.GetValueAtTime(static_cast<double>(part.inPoint)) ==
                   theirs.GetValueAtTime(static_cast<double>(other.inPoint));
        });
    });
}

// Slides that are copied one by one to another place follow each other there like the originals, and so do the drawings
// on them. What is attached can only go on if its parent does.
void JoinCopies(PartsByStart& parts) {
    std::multimap<int64_t, MVObject*> ends;
    std::map<double, Parts> places;
    const auto getPlace = [](const MVObject& part) {
        return part.GetTransform().GetPosition().GetValueAtTime(static_cast<double>(part.inPoint)).x;
    };
    for (const auto& [_, part] : parts) {
        ends.emplace(part->GetEnd(), part);
        places[getPlace(*part)].push_back(part);
    }
    const auto findLast = [&](MVObject& part, const auto& isLast) {
        const auto [first, last] = ends.equal_range(part.GetStart());
        const auto found = std::find_if(first, last, [&](const auto& each) { return isLast(*each.second); });
        return found == last ? nullptr : found->second;
    };
    std::vector<MVObject*> all;  // from the first one to the last, but parents before what is attached to them
    std::ranges::copy(std::views::values(parts), std::back_inserter(all));
    std::ranges::stable_sort(all, {}, CountParents);
    PartsByStart joined;
    for (MVObject* const part : all) {
        const auto isOfSame = [&](const MVObject& last) { return ArePartsOfDrawing(last, *part); };
        if (!findLast(*part, isOfSame)) {
            for (MVObject* const other : places[getPlace(*part)]) {
                if (other == part || !LookAlike(*other, *part)) continue;
                const auto isOfOther = [&](const MVObject& last) { return ArePartsOfDrawing(last, *other); };
                MVObject* const lastOfOther = findLast(*other, isOfOther);
                const auto isCopy = [&](MVObject& last) {  // that was made before this one
                    return last.Serial() < part->Serial() && lastOfOther != &last && LookAlike(last, *lastOfOther) &&
                           HaveSameParent(last, *part);
                };
                MVObject* const last = lastOfOther ? findLast(*part, isCopy) : nullptr;
                if (!last) continue;
                SetNote(part->GetTransform().GetScale().userData, GetDrawing(*last));
                break;
            }
        }
        joined.emplace(std::pair(GetDrawing(*part), part->GetStart()), part);
    }
    parts = std::move(joined);
}

void JoinDrawings(const MVSourceComposition& composition, MVWayEnds ends) {
    std::map<MVSerial, int> wholes;  // of which more than one part is there: they rest
    for (const MVObject& object : composition.Objects()) ++wholes[GetWhole(object)];
    PartsByStart parts;
    for (MVObject& object : composition.Objects()) {
        const bool isHidden = object.GetStart() >= composition.duration;  // behind the end of the show
        if (GetDrawing(object) == 0 || wholes[GetWhole(object)] > 1 || isHidden) continue;
        // In the timeline, a copy may have been pasted at the same time. It keeps its own way.
        MVObject*& part = parts[{GetDrawing(object), object.GetStart()}];
        if (!part || object.Serial() < part->Serial()) part = &object;
    }
    if (parts.empty()) return;
    if (ends == MVWayEnds::Lead) JoinCopies(parts);
    const std::vector<MVPage> pages = ListPages(composition, ListSlides(composition));
    if (pages.empty()) return;
    std::vector<Parts> drawings;
    while (!parts.empty()) {
        Parts& drawing = drawings.emplace_back();
        for (auto next = parts.begin(); next != parts.end();) {
            drawing.push_back(next->second);
            const std::pair end(next->first.first, next->second->GetEnd());
            parts.erase(next);
            next = parts.find(end);
        }
        if (!FindLook(*drawing[0], MVPropertyId::VertexPath)) continue;
        const std::vector<Parts> rows = Divide(drawing, HaveSameVertices);
        for (size_t i = 0; i < rows.size(); ++i) {
            Join<MVVertices>(rows[i], MVPropertyId::VertexPath, ends, pages);
            if (ends == MVWayEnds::Lead && i + 1 < rows.size())
                LeadToOtherVertices(drawing, *rows[i].back(), *rows[i + 1][0], pages);
        }
    }
    JoinPlaces(drawings, ends, pages);
}

}  // namespace

bool IsRewritten(const MVObject& part, const MVObject& next) {
    if (part.Type() != MVNodeType::TextObject || next.Type() != MVNodeType::TextObject) return false;
    const auto getWords = [](const MVObject& text) {
        const double start = static_cast<double>(text.inPoint);
        return static_cast<const MVObjectText&>(text).GetText().GetValueAtTime(start).GetText();
    };
    return getWords(part) != getWords(next);
}

void RememberDrawing(MVObject& object) {
    if (GetDrawing(object) == 0) SetDrawing(object, object);
}

bool ArePartsOfDrawing(const MVObject& object, const MVObject& other) {
    return GetDrawing(object) != 0 && GetDrawing(object) == GetDrawing(other);
}

std::vector<MVObject*> ListPartsWithSameVertices(MVObject& part) {
    std::vector<MVObject*> parts = static_cast<const MVSourceComposition&>(*part.Parent()).ListObjects();
    std::erase_if(parts, [&](MVObject* other) {
        const bool isOther = other != &part && ArePartsOfDrawing(part, *other);
        return !isOther || !FindLook(*other, MVPropertyId::VertexPath) || !HaveSameVertices(*other, part);
    });
    return parts;
}

void SeparateDrawings(const std::vector<MVObject*>& copies) {
    std::map<uint64_t, MVObject*> first;  // copies of each original drawing
    for (MVObject* const copy : copies) {
        if (GetDrawing(*copy) != 0) SetDrawing(*copy, *first.try_emplace(GetDrawing(*copy), copy).first->second);
    }
}

void LeadToNextSlides(const MVSourceComposition& composition) { JoinDrawings(composition, MVWayEnds::Lead); }
void SmoothDrawnWays(const MVSourceComposition& composition) { JoinDrawings(composition, MVWayEnds::Stay); }

bool LeadsOn(MVObject& part) {
    return std::ranges::any_of(kSlideLooks, [&](const MVSlideLook& look) {
        MVAnimationBase* const value = FindLook(part, look.id);
        return value && VisitParameter(*value, [](const auto& own) { return FindLeadingKey(own) != nullptr; });
    });
}

void KeepRest(MVObject& before, MVObject& part) {
    const bool isAsLong = part.inPoint == before.inPoint && part.duration == before.duration;
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const value = FindLook(part, look.id);
        if (!value) continue;
        VisitParameter(*value, [&](auto& own) {
            const auto* const old = FindLeadingKey(static_cast<decltype(own)>(*FindLook(before, look.id)));
            auto* const key = old ? own.FindKey(old->id) : nullptr;
            const auto keys = own.Keys();
            const bool standsStill = key && key == &keys.back() && keys.size() > 1 && !(key->value == old->value) &&
                                     keys.rbegin()[1].value == key->value;
            if (old && (!key || standsStill)) own.userData |= kRestsUntilNext;
            if (key && isAsLong && !IsSame(key->time, old->time))
                key->flags &= ~uint64_t{kLeadsOn};  // it's there earlier
        });
    }
}
