/*
 * Keeps earlier states of a slide show, so that a row of slides that was there before gets its old
 * state back instead of a new arrangement. Pages have numbers that go with them from show to show,
 * and a new row is looked up by these. A state that fits is copied and gets what was edited,
 * deleted and added since then; if something doesn't fit, null is returned. Edits have to be
 * reported before a row changes, since KeepPlaces checks them against the places until then.
 * KeepTimes must follow a new arrangement.
 */
#include "editor/commands/slide_history.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <ranges>
#include <set>
#include <utility>

#include "editor/commands/slide_arrangement.h"
#include "editor/commands/slide_flags.h"
#include "editor/commands/slide_keys.h"
#include "editor/commands/slide_objects.h"
#include "editor/commands/slide_parts.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "project/project_items.h"

namespace {

// Remember drops the oldest show when this many are there already.
constexpr size_t kMostShows = 30;
constexpr size_t kMostWithAdded = 10;  // each of them gets new photos, which takes as long as in the current show

// {100, 50} is the same as {100.6, 49.5}, but not as {101, 50}. Lists with different counts are
// not the same.
bool AreSame(const std::vector<double>& lengths, const std::vector<double>& others) {
    return std::ranges::equal(lengths, others, [](double a, double b) { return std::abs(a - b) < 1; });
}

double GetSum(const std::vector<double>& lengths) { return std::accumulate(lengths.begin(), lengths.end(), 0.0); }

// When the pages of two shows begin; equal places in both lists stand for the same page.
struct PageStarts {
    // Map uses the index that it finds in one list for the other, so both need the same count.
    // ReturningShow fills them together and leaves out pages that the current show no longer has.
    std::vector<MVTimeSpan> earlier, now;

    // The time in one show of what is at that time in the other one; none if its page isn't there.
    static std::optional<double> Map(double time, const std::vector<MVTimeSpan>& from,
                                     const std::vector<MVTimeSpan>& to) {
        for (size_t i = 0; i < from.size(); ++i) {  // keys may lie beside a frame
            // A page from 100 to 200 that begins at 300 in the other show maps 99.6 to 299.6,
            // while 199.6 already counts as part of the next page. The result isn't cut at the end
            // of the other page, which may be shorter.
            if (time >= from[i].start - 0.5 && time < from[i].end - 0.5) return time - from[i].start + to[i].start;
        }
        return {};
    }

    // False if the page that is there now has another length than before: a way may end with it.
    bool HasSameLength(double time) const {
        for (size_t i = 0; i < now.size(); ++i) {
            if (time >= now[i].start - 0.5 && time < now[i].end - 0.5)
                return std::abs(now[i].GetLength() - earlier[i].GetLength()) < 1;
        }
        // Also for a time on a page that the earlier show doesn't have.
        return false;
    }
};

// The times of the handles may differ by less than 1, but their values must be exactly equal.
template <class T>
bool HaveSameHandles(const MVAnimationKey<T>& key, const MVAnimationKey<T>& other) {
    const auto isSame = [](const MVControlPoint<T>& a, const MVControlPoint<T>& b) {
        return std::abs(a.time - b.time) < 1 && a.value == b.value;
    };
    return isSame(key.previous, other.previous) && isSame(key.next, other.next);
}

// The keys are those of the earlier show again, with the values that they have got since then. False if the user has
// moved some.
template <class T>
bool ReturnKeys(const MVKeyedValue<T>& earlier, double earlierOrigin, MVKeyedValue<T>& value, double origin,
                const PageStarts& pages) {
    // These flags are taken from the key as it is now; the others come back from the earlier show.
    constexpr uint64_t kOfUser = MVKey::Automatic | MVKey::Selected;
    std::vector<MVAnimationKey<T>> keys(earlier.Keys().begin(), earlier.Keys().end());
    // One of the two has keys and the other has none. That fits only if the keys on either side
    // rest at the value that is seen now. With a constant 5 now, earlier keys that are all 5
    // return; if they were all 3, their change can't be told from one by the user, and the show is
    // given up.
    if (earlier.HasKeys() != value.HasKeys()) {  // they may only mark where slides begin
        const auto rests = [look = value.GetValueAtTime(0)](const auto& key) { return key.value == look; };
        if (!std::ranges::all_of(value.Keys(), rests) || !std::ranges::all_of(keys, rests)) return false;
        value.constant = value.GetValueAtTime(0);
        value.ReplaceKeys(std::move(keys));
        return true;
    }
    for (MVAnimationKey<T>& key : keys) {
        // Keys count from the origin of their object. With an earlier origin of 1000, a key at 200
        // lies at 1200; if its page began at 1000 then and begins at 4000 now, a key is expected
        // at 4200. Keys on pages that are gone now have nothing to be compared with and stay as
        // they were.
        const std::optional<double> time = PageStarts::Map(earlierOrigin + key.time, pages.earlier, pages.now);
        if (!time) continue;
        const auto isSame = [=](const MVKey& now) { return std::abs(origin + now.time - *time) < 1; };
        const auto now = std::ranges::find_if(value.Keys(), isSame);
        // A key that is missing at its place was moved or deleted. One that isn't automatic must
        // also have its old handles, as these would be lost when the earlier key takes its place.
        if (now == value.Keys().end() || (!now->Has(MVKey::Automatic) && !HaveSameHandles(key, *now))) return false;
        if (key.value != now->value) key.value = now->value;
        key.flags = (now->flags & kOfUser) | (key.flags & ~kOfUser);
    }
    // Keys that are there now but weren't in the earlier show. Those at which the value is what
    // the earlier show had there are set aside as marks, since they may turn out to be needless.
    // The others are a change of the look and join the keys at once.
    std::vector<MVAnimationKey<T>> marks;  // or they begin a new way
    for (const MVAnimationKey<T>& key : value.Keys()) {
        const std::optional<double> time = PageStarts::Map(origin + key.time, pages.now, pages.earlier);
        if (!time) return false;
        const double local = *time - earlierOrigin;
        const bool isOld = std::ranges::any_of(keys, [=](const MVKey& old) { return std::abs(old.time - local) < 1; });
        if (isOld) continue;
        const bool looksSame = key.value == earlier.GetValueAtTime(local);
        if (!looksSame && !pages.HasSameLength(origin + key.time)) return false;
        std::vector<MVAnimationKey<T>>& added = looksSame ? marks : keys;
        added.push_back(key);
        added.back().time = local;
    }
    // Added keys stand at the end of the list, so it is sorted before it is set. The list is kept
    // and not moved away, because marks may still join it for a second round. Handles are updated
    // after that, when the keys have their new neighbours.
    const auto replace = [&] {
        std::ranges::stable_sort(keys, {}, &MVKey::time);
        value.ReplaceKeys(keys);
        for (const MVKey& key : value.Keys()) value.UpdateKeyHandles(key);
    };
    replace();
    // A mark goes if the new curve passes through its value anyway. If the user has changed the
    // key at 0 from 1 to 4 and the curve now gives 4 at 300 too, a mark of 1 at 300 is still
    // needed: without it, the change would spread beyond it.
    std::erase_if(marks, [&](const auto& mark) { return mark.value == value.GetValueAtTime(mark.time); });
    if (marks.empty()) return true;
    std::ranges::move(marks, std::back_inserter(keys));
    replace();
    return true;
}

constexpr uint32_t kOwnFlags =  // that the user has set, and not the storyboard
    MVObject::Hidden | MVObject::Muted | MVObject::Solo | MVObject::Locked | MVObject::Collapsed;

// True if an object is as it was but for its keys and its time.
bool IsStillEqual(const MVObject& earlier, const MVObject& now) {
    // The comparison works on copies, because what may differ is made alike in them: keys are
    // removed, constants and user data are carried over, and flags are reduced to those of the
    // user. AreEqual then judges the rest. Whether the values themselves agree is left to
    // HaveSameKeys.
    const auto copy = CloneNode(earlier, MVCopy::Exact), other = CloneNode(now, MVCopy::Exact);
    const std::vector<MVAnimationBase*> values = CollectParameters(*copy), others = CollectParameters(*other);
    if (values.size() != others.size() || earlier.GetName() != now.GetName()) return false;
    for (size_t i = 0; i < values.size(); ++i) {
        if (values[i]->Type() != others[i]->Type()) return false;
        VisitParameter(*values[i], [&](auto& value) {
            auto& otherValue = static_cast<std::remove_reference_t<decltype(value)>&>(*others[i]);
            value.ReplaceKeys({});
            otherValue.ReplaceKeys({});
            otherValue.constant = value.constant;
            otherValue.userData = value.userData;
        });
    }
    copy->flags &= kOwnFlags;
    other->flags &= kOwnFlags;
    other->stillFrom = copy->stillFrom;
    return AreEqual(*copy, *other);
}

// Compares what they show when the page begins, and their keys on it: the next pose only changes the way to that.
bool HaveSameKeys(MVObject& object, MVObject& other, const MVTimeSpan& page) {
    const std::vector<MVAnimationBase*> looks = CollectParameters(object), otherLooks = CollectParameters(other);
    const auto isSame = [&](MVAnimationBase* look, MVAnimationBase* otherLook) {
        return VisitParameter(*look, [&](auto& value) {
            auto& otherValue = static_cast<std::remove_reference_t<decltype(value)>&>(*otherLook);
            // Times are made local to the object. For a page from 1000 to 1500 and an origin of
            // 800, they run from 200 to 700; keys after 698.5 are left out, as they belong to the
            // next pose. The start is added afterwards, so that there is something to compare even
            // without keys.
            const double start = page.start - static_cast<double>(object.origin), end = start + page.GetLength();
            std::vector<double> times = value.CopyKeyTimes();
            std::ranges::copy(otherValue.CopyKeyTimes(), std::back_inserter(times));
            std::erase_if(times, [=](double time) { return time < start || time > end - 1.5; });
            times.push_back(start);
            return std::ranges::all_of(
                times, [&](double time) { return value.GetValueAtTime(time) == otherValue.GetValueAtTime(time); });
        });
    };
    // The same local times are looked up in both objects, which means nothing unless their origins
    // are equal. Types are compared before isSame is called, since that casts one parameter to the
    // type of the other.
    if (object.origin != other.origin || looks.size() != otherLooks.size()) return false;
    for (size_t i = 0; i < looks.size(); ++i) {
        if (looks[i]->Type() != otherLooks[i]->Type() || !isSame(looks[i], otherLooks[i])) return false;
    }
    return true;
}

bool HaveSameTimes(const MVObject& object, const MVObject& other) {
    // What shows the same all the time may begin anywhere in itself.
    const bool isPlayed = object.GetSourceDuration() > 0;
    return GetTimeSpan(object) == GetTimeSpan(other) && (!isPlayed || object.inPoint == other.inPoint) &&
           object.stillFrom == other.stillFrom && object.speed == other.speed;
}

using ChangedValues = std::set<std::pair<MVPropertyId, MVPropertyId>>;  // see GetIds
std::pair<MVPropertyId, MVPropertyId> GetIds(const MVAnimationBase& parameter) {
    return {parameter.Id(), parameter.Parent()->Id()};
}

// Calls `visit` for each parameter of an object, with the same one of its earlier state; null for those of a new effect
// or mask. False as soon as `visit` returns that.
bool VisitBoth(MVObject& earlier, MVObject& now, auto visit) {
    // Both lists are walked in the same direction: a search begins behind the last match. With A,
    // B, C before and A, X, C now, A and C find each other, X gets null, and B is passed over
    // without a call. So two parameters with equal ids are paired in their order.
    const std::vector<MVAnimationBase*> before = CollectParameters(earlier);
    auto next = before.begin();
    for (MVAnimationBase* const parameter : CollectParameters(now)) {
        const auto same = std::find_if(next, before.end(), [=](const MVAnimationBase* other) {
            return other->Type() == parameter->Type() && GetIds(*other) == GetIds(*parameter);
        });
        if (same != before.end()) next = same + 1;
        const bool goesOn = VisitParameter(*parameter, [&](auto& value) {
            using Value = std::remove_reference_t<decltype(value)>;
            return visit(value, same == before.end() ? nullptr : static_cast<Value*>(*same));
        });
        if (!goesOn) return false;
    }
    return true;
}

// True if they differ in more than their keys, as far as a slide can have its own look.
bool HaveOtherLooks(MVObject& earlier, MVObject& now) {
    // A parameter that had keys passes here whatever it is now, since ReturnInTime compares or
    // restores its keys later. One without an earlier state makes the looks different, as it
    // belongs to a new effect or mask.
    const bool haveSameValues = VisitBoth(earlier, now, [](const auto& value, const auto* before) {
        return before && (before->HasKeys() || before->constant == value.constant);
    });
    const auto *shape = As<MVObjectShape>(&earlier), *shapeNow = As<MVObjectShape>(&now);
    return !haveSameValues || earlier.blendMode != now.blendMode || earlier.erasedDiscs != now.erasedDiscs ||
           (shape && shapeNow && shape->fillKind != shapeNow->fillKind);
}

template <class T>
bool AreSame(const MVKeyedValue<T>& value, const MVKeyedValue<T>& other) {
    // The lower 32 bits without Selected. A key that was merely selected, or that differs in the
    // upper bits, doesn't make its value a changed one.
    constexpr uint64_t kOfUser = (uint64_t{1} << 32) - 1 - MVKey::Selected;
    return value.constant == other.constant &&
           std::ranges::equal(value.Keys(), other.Keys(), [=](const auto& key, const auto& otherKey) {
               return key.time == otherKey.time && key.value == otherKey.value &&
                      ((key.flags ^ otherKey.flags) & kOfUser) == 0 && HaveSameHandles(key, otherKey);
           });
}

// For an object of which the user has changed some parameters since the earlier show: gives it the time that it had
// then, and all that the storyboard remembered of it. False if those have got other keys.
bool ReturnInTime(MVObject& earlier, MVObject& object, const ChangedValues& changed, const PageStarts& pages) {
    // Keys of a new effect have no earlier ones that could tell where they belong. They can stay
    // only if the object has the same part and length as before; a new effect without keys fits at
    // any time.
    const bool hasSameTime = earlier.inPoint == object.inPoint && earlier.duration == object.duration;
    // Values the user has changed are merged with their earlier keys, and the others are simply
    // set back, which undoes what arranging did to them. This has to happen before the origin is
    // overwritten below, since ReturnKeys needs the present one. After a false result the object
    // may be half changed, so the caller passes a copy.
    const bool isReturned = VisitBoth(earlier, object, [&](auto& value, const auto* before) {
        if (!before) return hasSameTime || !value.HasKeys();
        value.userData = before->userData;
        if (changed.contains(GetIds(value)))
            return ReturnKeys(*before, static_cast<double>(earlier.origin), value, static_cast<double>(object.origin),
                              pages);
        value.constant = before->constant;
        value.ReplaceKeys({before->Keys().begin(), before->Keys().end()});
        return true;
    });
    if (!isReturned) return false;
    // Hidden, Muted and the like stay as the user has them now; the remaining flags are those of
    // the earlier show.
    object.flags = (object.flags & kOwnFlags) | (earlier.flags & ~kOwnFlags);
    object.selected = earlier.selected;
    object.origin = earlier.origin;
    object.inPoint = earlier.inPoint;
    object.duration = earlier.duration;
    object.stillFrom = earlier.stillFrom;
    return true;
}

bool AreSame(const std::vector<LTimeLineBookmark>& bookmarks, const std::vector<LTimeLineBookmark>& others) {
    return std::ranges::equal(bookmarks, others, [](const LTimeLineBookmark& a, const LTimeLineBookmark& b) {
        return a.time == b.time && a.name == b.name && a.color == b.color;
    });
}

// Where something that was added is put in an earlier show, in which it is there during that time: in front of what is
// behind it now. Among what is seen at other times, moved slides have other places.
size_t FindPlaceLike(const MVObject& object, const MVTimeSpan& time, const MVSourceComposition& now,
                     const MVSourceComposition& earlier) {
    // A smaller index lies further in front. If the added N stands between T and P now, and the
    // earlier show has T and P, then T moves the place to 1 and P, which is behind N, ends the
    // search there: T, N, P.
    const size_t own = now.IndexOfChild(object);
    size_t place = 0;  // behind what is in front of it
    for (const MVObject& other : earlier.Objects()) {
        const MVObject* const same = now.FindObject(other.Serial());
        if (!same || IsSound(other) || GetSharedTime(GetTimeSpan(other), time) < 1) continue;
        if (now.IndexOfChild(*same) > own) return earlier.IndexOfChild(other);
        place = earlier.IndexOfChild(other) + 1;
    }
    return place;
}

// Puts something that was added since an earlier show on its page there. False if that has none, or is too short.
bool AddToPage(const MVObject& added, const MVSourceComposition& composition, const MVSlideArrangement& show,
               MVSourceComposition& earlier, const PageStarts& pages) {
    const MVSlideRange home = show.FindHome(added);
    MVTimeSpan span = GetTimeSpan(added);
    // Something that lasts for the whole show has no page of its own. It keeps its start, and its
    // end moves by as much as the two shows differ in length.
    if (show.pages.size() > 1 && show.IsForWholeShow(added)) {
        span.end += static_cast<double>(earlier.duration - composition.duration);
    } else {
        const auto isHome = [&](const MVTimeSpan& page) { return IsSame(page.start, show.pages[home.first].start); };
        // It must lie on exactly one page, and the earlier show must have that page too. The page
        // is found by its start, because the list of shared pages can be shorter than that of the
        // show, so that their indices differ.
        const auto now = home.Count() == 1 ? std::ranges::find_if(pages.now, isHome) : pages.now.end();
        if (now == pages.now.end()) return false;
        const MVTimeSpan& then = pages.earlier[static_cast<size_t>(now - pages.now.begin())];
        // Take a page that is at 1000 to 2000 now and was at 3000 to 3600, and an object from 1200
        // to 1900. It starts at 3200. If its rest of 100 is within the tolerance, it keeps that
        // distance and ends at 3500; otherwise it would keep its length up to 3900, and is cut at
        // 3600.
        const double way = then.start - now->start, rest = now->end - span.end;
        span = {span.start + way, rest < show.tolerance ? then.end - rest : std::min(span.end + way, then.end)};
    }
    if (span.GetLength() < 1) return false;
    const size_t place = FindPlaceLike(added, span, composition, earlier);
    MVObject& copy = earlier.InsertChild(place, CloneNode(added, MVCopy::Exact));
    copy.selected = false;  // else it would move with what was cut
    // Moving the origin takes the keys along, as their times count from it. The end is set after
    // that, and only if the page has made the object longer or shorter.
    copy.origin += RoundToInteger(span.start) - copy.GetStart();
    if (RoundToInteger(span.end) != copy.GetEnd()) SetEnd(copy, RoundToInteger(span.end));
    return true;
}

MVSerial GetParent(const MVSourceComposition& composition, const MVObject& object) {  // 0 if it has none
    const MVObject* const parent = composition.FindParentObject(object);
    return parent ? parent->Serial() : 0;
}

// An earlier show on its way back. It gets what has changed since then; what doesn't fit returns false.
struct ReturningShow {
    // `pagesNow` tells when its pages are shown now, if they are.
    ReturningShow(const MVSourceComposition& earlier, const MVSourceComposition& current,
                  const std::vector<std::optional<MVTimeSpan>>& pagesNow);
    // True for an object that has become one with another part of it. If it was edited, all parts would need that.
    bool IsJoinedNow(const MVObject& earlier) const;
    bool TakeEdited(MVObject& earlier, MVObject& edited, const ChangedValues& changed);
    bool TakeDeleted(MVSerial serial);
    bool TakeAdded(const std::set<MVSerial>& added);
    void LinkParents() const;

    // Handed over by MVEarlierShow::Return when all has been taken; until then it may be half
    // changed.
    std::unique_ptr<MVSourceComposition> returned;

private:
    // The index is that of a page in the earlier show. A page that the list doesn't reach counts
    // as gone.
    bool IsGone(size_t page) const { return page >= pagesNow_.size() || !pagesNow_[page]; }  // from the current show
    bool IsAnyGone(const MVSlideRange& home) const {
        return std::ranges::any_of(std::views::iota(home.first, home.last), [&](size_t page) { return IsGone(page); });
    }

    // This and the list below are references, so both must outlive the returning show.
    const MVSourceComposition& current_;
    const std::vector<std::optional<MVTimeSpan>>& pagesNow_;
    // Read from the copy before anything in it changes, so that FindHome keeps telling the pages
    // of the earlier show. It depends on `returned` being declared, and thus initialized, before
    // it.
    const MVSlideArrangement slides_;
    PageStarts pages_;                      // those that are in both
    // Kept by serial, because links can't survive while objects are replaced. LinkParents sets
    // them at the end.
    std::map<MVSerial, MVSerial> parents_;  // of all objects; 0 for none
};

ReturningShow::ReturningShow(const MVSourceComposition& earlier, const MVSourceComposition& current,
                             const std::vector<std::optional<MVTimeSpan>>& pagesNow)
    : returned(CloneNode(earlier, MVCopy::Exact)),
      current_(current),
      pagesNow_(pagesNow),
      slides_(KeepSlides(*returned)) {
    for (size_t i = 0; i < slides_.pages.size(); ++i) {
        if (IsGone(i)) continue;
        pages_.earlier.push_back(slides_.pages[i]);
        pages_.now.push_back(*pagesNow[i]);
    }
    for (const MVObject& object : returned->Objects()) parents_[object.Serial()] = GetParent(*returned, object);
}

bool ReturningShow::IsJoinedNow(const MVObject& earlier) const {
    // The object isn't in the current show, although the first page on which it was is still
    // shown. The caller has already ruled out that it was deleted.
    const MVSlideRange home = slides_.FindHome(earlier);
    return !current_.FindObject(earlier.Serial()) && home.Count() > 0 && !IsGone(home.first);
}

bool ReturningShow::TakeEdited(MVObject& earlier, MVObject& edited, const ChangedValues& changed) {
    // A new parent can't be carried over to the earlier show, so it has to be the same as then.
    if (GetParent(current_, edited) != parents_[edited.Serial()]) return false;
    // It may have several parts now. All of them must have been changed alike.
    const MVSlideRange home = slides_.FindHome(earlier);
    const std::vector<MVSerial> parts = ListEqualParts(edited);
    // Looks at the pages that the object had in the earlier show. Those that are gone pass; on
    // each of the others, the edited object or an equal part must be seen for at least 1. If a
    // heading went over three pages and its parts now cover just the first and the third, the
    // second fails.
    const auto hasChanged = [&](size_t page) {
        return IsGone(page) || std::ranges::any_of(current_.Objects(), [&](const MVObject& part) {
                   const bool isEqual = &part == &edited || std::ranges::count(parts, part.Serial()) > 0;
                   return isEqual && GetSharedTime(GetTimeSpan(part), *pagesNow_[page]) >= 1;
               });
    };
    if (!std::ranges::all_of(std::views::iota(home.first, home.last), hasChanged)) return false;
    // On the slide that returns, a copied figure looks as it did there.
    if (IsAnyGone(home) && earlier.flags & kHasPoses && HaveOtherLooks(earlier, edited)) return false;
    // The current show stays untouched, and if the object can't return in time, the half changed
    // copy is dropped.
    auto object = CloneNode(edited, MVCopy::Exact);
    if (!ReturnInTime(earlier, *object, changed, pages_)) return false;
    // The place must be read while the old object is still in the row. After it has been taken
    // out, `earlier` must not be used any more.
    const size_t place = returned->IndexOfChild(earlier);
    returned->TakeChild(earlier);
    returned->InsertChild(place, std::move(object));
    return true;
}

bool ReturningShow::TakeDeleted(MVSerial serial) {
    MVObject* const object = returned->FindObject(serial);
    // Nothing is left to do if this show doesn't have it.
    if (!object) return true;
    if (IsAnyGone(slides_.FindHome(*object))) return false;  // it is still there
    returned->TakeChild(*object);
    // LinkParents uses a child without asking whether it is there, so the entry of a deleted
    // object has to go. Entries of its children go as well, which leaves them without a parent.
    std::erase_if(parents_, [=](const auto& each) { return each.first == serial || each.second == serial; });
    return true;
}

bool ReturningShow::TakeAdded(const std::set<MVSerial>& added) {
    // Worked out once for all added objects, as they are in the same show. The first one that
    // doesn't fit ends the loop and makes the whole return fail.
    const MVSlideArrangement now = KeepSlides(current_);
    return std::ranges::all_of(added, [&](MVSerial serial) {
        const MVObject* const object = current_.FindObject(serial);
        if (!object || !AddToPage(*object, current_, now, *returned, pages_)) return false;
        if (const MVSerial parent = GetParent(current_, *object)) parents_[serial] = parent;
        return true;
    });
}

void ReturningShow::LinkParents() const {
    // A parent that isn't in the returned show is passed over. Children have to be there, which
    // TakeDeleted ensures by removing their entries.
    for (const auto& [child, parent] : parents_) {
        if (parent && returned->FindObject(parent))
            returned->FindObject(child)->GetTransform().LinkParent(&returned->FindObject(parent)->GetTransform());
    }
}

// Gives an earlier show its new row.
std::unique_ptr<MVSourceComposition> Arrange(std::unique_ptr<MVSourceComposition> composition,
                                             MVSlideArrangement& show) {
    // The arrangement changes the length by way of a project, so the show gets one of its own and
    // the user's project isn't touched. It is moved out again before that project ends with this
    // function.
    MVProject alone;  // gives it its length
    MVSourceComposition& arranged = *alone.compositions.emplace_back(std::move(composition));
    ArrangeObjects(alone, arranged, show);
    JoinParts(arranged);
    return std::move(alone.compositions[0]);
}

}  // namespace

// The lists of edited and deleted objects point into `before`, which must live as long as they are
// used. With hasOthers, the earlier shows of this composition can't return any more; changesUses
// does the same to shows in which it is nested.
MVShowEdits::MVShowEdits(const MVSourceComposition& before, const MVSourceComposition& now)
    : composition(now.Serial()),
      hasOthers(before.duration != now.duration || !AreSame(before.bookmarks, now.bookmarks)),
      changesUses(before.duration != now.duration || before.aspect != now.aspect || before.name != now.name) {
    size_t last = 0;  // the place of the last one that is still there
    for (const MVObject& object : before.Objects()) {
        const MVObject* const same = now.FindObject(object.Serial());
        if (!same) {
            deleted.push_back(&object);
            hasOthers |= IsSound(object) || IsPicture(object);  // they decide how long pages last
            continue;
        }
        const bool isEqual = AreEqual(object, *same) && HaveSameTimes(object, *same) &&
                             object.GetName() == same->GetName() && GetParent(before, object) == GetParent(now, *same);
        if (!isEqual) edited.push_back(&object);
        const size_t place = now.IndexOfChild(*same);
        // If A, B, C became B, A, C, then A is found at 1 and B at 0, which is less. Something new
        // in front of them all only raises the places and isn't taken for a move.
        hasOthers |= place < last;  // the user has moved one in front of another
        last = place;
    }
    for (const MVObject& object : now.Objects()) {
        if (before.FindObject(object.Serial())) continue;
        added.push_back(object.Serial());
        hasOthers |= IsSound(object) || GetWhole(object) != object.Serial();  // a part of what was divided
    }
}

// Time and change are left out: a page that was merely shifted by others is still the same one.
bool MVSlideHistory::Page::operator==(const Page& other) const {
    return number == other.number && AreSame(lengths, other.lengths);
}

// All earlier shows are forgotten, since their numbers mean nothing for the new pages. The counter
// goes on and isn't set back, so a number isn't given twice.
void MVSlideHistory::Begin(const MVSlideArrangement& show) {
    earlier_.clear();
    pages_.clear();
    for (size_t i = 0; i < show.CountPages(); ++i)
        pages_.push_back({.number = count_++, .lengths = ListLengths(show, i), .time = show.pages[i]});
}

std::vector<double> MVSlideHistory::ListLengths(const MVSlideArrangement& show, size_t page) {
    // If the last page has a length of 4000, followed by 500 that are empty and 300 with only
    // words, it counts as 4800.
    std::vector<double> lengths = show.Keep(page).lengths;
    // A length that is typed for the last slide takes the place of all that comes behind it.
    if (page + 1 == show.CountPages()) lengths.back() += show.empty + show.onlyWords;
    return lengths;
}

bool MVSlideHistory::AddPages(std::vector<Page>& pages, const MVSlideArrangement& before, const MVSlideArrangement& now,
                              size_t place, const std::vector<size_t>& numbers) {
    // Both arrangements have to match the list, as pages are found by their index from here on.
    // False tells the caller that this show can't be followed any further.
    if (before.CountPages() != pages.size() || now.CountPages() != pages.size() + numbers.size()) return false;
    for (size_t i = 0; i < pages.size(); ++i) {  // words may have made one longer
        // Pages from `place` on have moved behind the new ones: with three photos added at 2, the
        // old page 2 is now page 5.
        const std::vector<double> lengths = ListLengths(now, i < place ? i : i + numbers.size()),
                                  lengthsBefore = ListLengths(before, i);
        if (IsSame(GetSum(lengths), GetSum(lengthsBefore))) continue;  // the next photo's fade may divide it elsewhere
        pages[i].lengths = lengths;
        // The remembered change would set lengths that are no longer right. Without it, SetRow
        // refuses the page where its lengths differ, instead of restoring the wrong ones.
        pages[i].change = nullptr;
    }
    for (size_t i = 0; i < numbers.size(); ++i) {
        Page page{.number = numbers[i], .lengths = ListLengths(now, place + i)};
        pages.insert(pages.begin() + static_cast<ptrdiff_t>(place + i), std::move(page));
    }
    return true;
}

void MVSlideHistory::Add(const MVSourceComposition& before, const MVSourceComposition& now, const MVAddedMedia& media) {
    const MVSlideArrangement then = KeepSlides(before), show = KeepSlides(now);
    if (earlier_.empty() || pages_.size() != then.CountPages()) Begin(then);
    // Must happen while `before` still has its old places. Once the photos are in, objects have
    // moved, and that would look like a move by the user.
    KeepPlaces(before);
    if (earlier_.size() > kMostWithAdded) earlier_.erase(earlier_.begin(), earlier_.end() - kMostWithAdded);
    const auto isPhoto = [](const auto& object) { return !IsSound(*object); };
    std::vector<size_t> numbers(static_cast<size_t>(std::ranges::count_if(media.objects, isPhoto)));
    // Drawn once for all shows: the same photo must have the same number in each of them, or a row
    // couldn't be recognized later.
    for (size_t& number : numbers) number = count_++;
    const size_t place = FindPlaceInRow(then, media.nextSlide);
    // The new list is built apart, because canAdd below still needs the pages without the photos
    // to find the right place in the earlier shows.
    std::vector<Page> pages = pages_;
    // Without earlier shows, the next call begins a new history, so the outdated pages do no harm.
    if (!AddPages(pages, then, show, place, numbers)) return earlier_.clear();
    const auto find = [](const std::vector<Page>& others, size_t number) {
        return static_cast<size_t>(std::ranges::find(others, number, &Page::number) - others.begin());
    };
    const size_t current = FindPageAtTime(then.pages, static_cast<double>(before.currentTime));
    const auto canAdd = [&](Show& each) {
        // Seeks the next page of the current row that the earlier show has too, and puts the
        // photos in front of it. If the row is 1, 2, 3, the photos go before 2, and the show had
        // 1, 3, they come before 3 there. If none is found, they go to the end.
        size_t next = place;
        while (next < pages_.size() && find(each.pages, pages_[next].number) == each.pages.size()) ++next;
        const size_t placeThen = next < pages_.size() ? find(each.pages, pages_[next].number) : each.pages.size();
        const size_t currentThen = find(each.pages, pages_[current].number);
        // The media may depend on the current page, so a show without that page is dropped.
        if (currentThen == each.pages.size()) return false;
        // Beside a page that is away, headings would come to lie over the new one.
        const bool isBesideGone = placeThen > 0 && find(pages_, each.pages[placeThen - 1].number) == pages_.size();
        if (!numbers.empty() && isBesideGone) return false;
        const MVSlideArrangement earlier = each.show.GetSlides();
        each.show.Add(media, media.nextSlide ? std::optional(placeThen) : std::nullopt, currentThen, now);
        return AddPages(each.pages, earlier, each.show.GetSlides(), placeThen, numbers);
    };
    std::erase_if(earlier_, [&](Show& each) { return !canAdd(each); });
    // Without the photos, all is as before.
    if (numbers.size() == media.objects.size()) {
        Remember(before, std::move(pages));
    } else {
        // Something else than photos was added, such as sound, so `before` isn't kept as a show to
        // return to. The earlier ones have received the media and stay.
        pages_ = std::move(pages);
    }
    KeepTimes(show);
}

std::unique_ptr<MVSourceComposition> MVSlideHistory::Follow(const MVSourceComposition& composition,
                                                            const MVSlideArrangement& show) {
    if (ListSlides(composition).empty()) {  // the first one is about to be made
        earlier_.clear();
        return nullptr;
    }
    if (earlier_.empty() || pages_.size() != show.CountPages()) Begin(show);
    // Equal numbers mean equal pages, so the row can be compared with those of earlier shows. For
    // null, the caller has to arrange the row itself.
    std::vector<Page> pages = NumberPages(show);
    // Without any slides, or if something else has changed, such as a fade, a new history begins.
    if (pages_.empty() || pages.empty() || pages == pages_) {
        earlier_.clear();
        return nullptr;
    }
    const Show* const earlier = FindShowLike(pages);
    auto returned = earlier ? Return(*earlier, composition) : nullptr;
    // The earlier show may have the right pages but other lengths, or some that are deleted now.
    // Then its own row is set to the wanted one and arranged; if the pages agree completely, it
    // returns as it is.
    if (returned && earlier->pages != pages) {
        MVSlideArrangement row = KeepSlides(*returned);
        const bool fits = row.row.size() == earlier->pages.size() && SetRow(row, *earlier, pages);
        returned = fits ? Arrange(std::move(returned), row) : nullptr;
    }
    // What was edited may fill a page there, or no longer do so.
    if (returned && KeepSlides(*returned).row.size() != pages.size()) returned = nullptr;
    // The show that is left is kept in either case, so that the user can go back to it. This may
    // move or remove the entries of earlier_, so `earlier` must not be used after it. The pages
    // still have their old times until KeepTimes is called.
    Remember(composition, std::move(pages));
    return returned;
}

std::vector<MVSlideHistory::Page> MVSlideHistory::NumberPages(const MVSlideArrangement& show) {
    std::vector<Page> pages;
    std::set<size_t> sources;
    for (const MVNewPage& page : show.row) {
        // A source is an index in the current row. Pages without one there get a new number, and
        // so does the second use of the same source: with the numbers 4, 5 and the sources 1, 0,
        // 1, the result is 5, 4, 6 if the counter is at 6.
        const bool isOld = page.source < pages_.size();
        Page next = isOld ? pages_[page.source] : Page();
        if (!isOld || !sources.insert(page.source).second) next.number = count_++;
        if (!isOld || !AreSame(page.lengths, show.Keep(page.source).lengths)) {
            next.lengths = page.lengths;
            // SetRow needs the whole page, and not just its lengths, to make the same change in an
            // earlier show. It is shared by the copies of this page in other lists.
            next.change = std::make_shared<MVNewPage>(page);
            next.hasTypedEnd = show.hasTypedEnd;
        }
        pages.push_back(std::move(next));
    }
    return pages;
}

const MVSlideHistory::Show* MVSlideHistory::FindShowLike(const std::vector<Page>& pages) const {
    const auto isSame = [&](const std::vector<Page>& others) { return others == pages; };
    const auto hasSameOrder = [&](const std::vector<Page>& others) {  // some pages may have got another length
        return std::ranges::equal(pages, others, {}, &Page::number, &Page::number);
    };
    const auto hadSameOrder = [&](std::vector<Page> others) {  // together with pages that are deleted now
        std::erase_if(others,
                      [&](const Page& page) { return std::ranges::count(pages, page.number, &Page::number) == 0; });
        return hasSameOrder(others);
    };
    const auto findLast = [&](const auto& isLike) -> const Show* {
        // If only a length was changed, the current show has the wanted order itself, and it needs
        // no return.
        if (isLike(pages_)) return nullptr;  // then the current show is nearer
        const auto found = std::ranges::find_if(earlier_.rbegin(), earlier_.rend(), isLike, &Show::pages);
        return found == earlier_.rend() ? nullptr : &*found;
    };
    // From the strictest comparison to the loosest, the latest show first. If 2, 1 becomes 1, 2
    // and the earlier show was 1, 2, 3, the first two find nothing, while the last one leaves out
    // the deleted 3 and finds it.
    if (const Show* const same = findLast(isSame)) return same;
    const Show* const like = findLast(hasSameOrder);
    return like ? like : findLast(hadSameOrder);
}

void MVSlideHistory::DivideAsBefore(MVSlideArrangement& show) const {
    // Sources are used as indices in pages_, which is right only if both have the same pages.
    if (pages_.size() != show.CountPages()) return;
    for (MVNewPage& page : show.row) {
        const double length = page.GetLength();
        if (std::abs(length - show.Keep(page.source).GetLength()) < 1) continue;
        // Keeps the division that a page had when it was as long as it shall be now: if it gets a
        // length of 200 and once had {160, 40}, it gets these again. The loop goes on after a
        // match, so the latest show decides.
        for (const Show& earlier : earlier_) {
            const auto then = std::ranges::find(earlier.pages, pages_[page.source].number, &Page::number);
            if (then == earlier.pages.end() || then->lengths.size() != page.lengths.size()) continue;
            if (std::abs(GetSum(then->lengths) - length) < 1) page.lengths = then->lengths;
        }
    }
}

void MVSlideHistory::Remember(const MVSourceComposition& composition, std::vector<Page> next) {
    // The composition must be the one that pages_ describes. Edits of the older shows are settled
    // with it first; then it is stored together with these pages, and `next` becomes the current
    // row.
    if (earlier_.size() == kMostShows) earlier_.erase(earlier_.begin());
    KeepPlaces(composition);
    earlier_.push_back({MVEarlierShow(composition), std::exchange(pages_, std::move(next))});
}

std::optional<size_t> MVSlideHistory::FindLastTaken() const {
    if (earlier_.empty()) return {};
    // Looks at the last step alone, and takes the first of its pages that is no longer shown.
    for (const Page& page : earlier_.back().pages) {
        if (std::ranges::count(pages_, page.number, &Page::number) == 0) return page.number;
    }
    return {};
}

bool MVSlideHistory::SetRow(MVSlideArrangement& returned, const Show& show, const std::vector<Page>& pages) {
    std::vector<MVNewPage> row;
    for (const Page& page : pages) {
        const auto earlier = std::ranges::find(show.pages, page.number, &Page::number);
        if (earlier == show.pages.end()) return false;
        const auto source = static_cast<size_t>(earlier - show.pages.begin());
        // The page is taken over with its earlier lengths. Only if others are wanted does the
        // remembered change replace it, and then it must have as many lengths.
        row.push_back(returned.Keep(source));
        if (AreSame(page.lengths, earlier->lengths)) continue;
        if (!page.change || page.change->lengths.size() != row.back().lengths.size()) return false;
        row.back() = *page.change;
        // The change counts its source in the row where it was made, so the index in this show has
        // to replace it.
        row.back().source = source;
        if (source + 1 < show.pages.size()) continue;
        // The length of the last page already contains what was empty behind it, see ListLengths.
        // It would be counted twice otherwise.
        returned.empty = 0;
        returned.hasTypedEnd = page.hasTypedEnd;
    }
    returned.row = std::move(row);
    return true;
}

void MVSlideHistory::KeepTimes(const MVSlideArrangement& arranged) {
    // Index i stands for the same page in both, so this is called when pages_ is already the new
    // row. Return relies on these times to find out where a page is now.
    for (size_t i = 0; i < pages_.size(); ++i) pages_[i].time = {arranged.GetStart(i), arranged.GetStart(i + 1)};
}

std::unique_ptr<MVSourceComposition> MVSlideHistory::ReturnPage(const MVSourceComposition& current, size_t number,
                                                                double time) {
    const auto has = [=](const std::vector<Page>& pages) {
        return std::ranges::count(pages, number, &Page::number) > 0;
    };
    const auto show = std::ranges::find_if(earlier_.rbegin(), earlier_.rend(), has, &Show::pages);
    // Nothing returns if no show has the page, or if it is in the current row already. The end is
    // checked first, as there is no show to read in that case.
    auto returned = show == earlier_.rend() || has(pages_) ? nullptr : Return(*show, current);
    if (!returned) return nullptr;
    MVSlideArrangement arrangement = KeepSlides(*returned);
    // The returned show first gets the current row, with the order and lengths of now. The missing
    // page is put in after that, so the user's later changes to the other slides remain.
    if (arrangement.row.size() != show->pages.size() || !SetRow(arrangement, *show, pages_)) return nullptr;
    const auto taken = std::ranges::find(show->pages, number, &Page::number);
    const auto source = static_cast<size_t>(taken - show->pages.begin());
    // With pages that end at 1000 and 2000, a time of 1000 finds the second one, since an end
    // within 0.5 of the time counts as passed.
    const auto next = std::ranges::find_if(pages_, [=](const Page& page) { return page.time.end > time + 0.5; });
    const size_t place = arrangement.FindPlaceFor(source, static_cast<size_t>(next - pages_.begin()));
    std::vector<Page> pages = pages_;
    pages.insert(pages.begin() + static_cast<ptrdiff_t>(place), *taken);
    arrangement.row.insert(arrangement.row.begin() + static_cast<ptrdiff_t>(place), arrangement.Keep(source));
    if (pages != show->pages) returned = Arrange(std::move(returned), arrangement);
    returned->currentTime = FindSeenTime(*returned, arrangement.GetStart(place));
    // `show` and `taken` point into earlier_, which changes here, so they aren't used any more.
    // KeepTimes comes after it, when pages_ has the returned page too.
    Remember(current, std::move(pages));
    KeepTimes(arrangement);
    return returned;
}

std::unique_ptr<MVSourceComposition> MVSlideHistory::Return(const Show& show,
                                                            const MVSourceComposition& current) const {
    // In the order of the earlier show, with none for a page that is away: ReturningShow finds
    // them by that index.
    std::vector<std::optional<MVTimeSpan>> pages;
    for (const Page& page : show.pages) {
        const auto now = std::ranges::find(pages_, page.number, &Page::number);
        pages.push_back(now == pages_.end() ? std::nullopt : std::optional(now->time));
    }
    return show.show.Return(current, pages);
}

void MVSlideHistory::KeepEdited(const MVObject& object) {
    // Has to be called before the object changes, as the shows copy its state.
    for (Show& each : earlier_) each.show.KeepEdited(object);
}

void MVSlideHistory::Keep(const MVShowEdits& edits) {
    // Lost shows are removed right away, so that no search finds one that can't return.
    for (Show& each : earlier_) each.show.Keep(edits);
    std::erase_if(earlier_, [](const Show& each) { return each.show.IsLost(); });
}

void MVSlideHistory::KeepPlaces(const MVSourceComposition& current) {
    std::erase_if(earlier_, [&](Show& each) { return !each.show.KeepPlaces(current); });
}

MVAddedMedia::MVAddedMedia(std::span<const std::unique_ptr<MVObject>> media, std::optional<size_t> nextSlide,
                           bool areRecorded)
    : nextSlide(nextSlide), areRecorded(areRecorded) {
    // Copied, since the caller's objects may change or move on while the earlier shows still need
    // them as they were added.
    for (const auto& object : media) objects.push_back(CloneNode(*object, MVCopy::Exact));
}

MVEarlierShow::MVEarlierShow(const MVSourceComposition& composition)
    : composition_(CloneNode(composition, MVCopy::Exact)) {}

MVSlideArrangement MVEarlierShow::GetSlides() const { return KeepSlides(*composition_); }

void MVEarlierShow::Add(const MVAddedMedia& media, std::optional<size_t> nextPage, size_t currentPage,
                        const MVSourceComposition& names) {
    MVProject alone;  // gives it its length
    MVSourceComposition& show = *alone.compositions.emplace_back(CloneNode(*composition_, MVCopy::Exact));
    const MVSlideArrangement slides = KeepSlides(show);
    // The page that was current gets the time while the media are placed; the show's own time is
    // set back below.
    show.currentTime = FindSeenTime(show, slides.pages[currentPage].start);
    std::optional<size_t> nextSlide;
    // Pages and slides are counted separately, as a page may contain several slides. The end of
    // the row is behind the last slide.
    if (nextPage)
        nextSlide = *nextPage < slides.pages.size() ? slides.pages[*nextPage].slides.first : slides.slides.size();
    // Each show needs objects of its own, because they are moved into it. They aren't noted in
    // added_, as this show has them from now on.
    MVAddedMedia added(media.objects, nextSlide, media.areRecorded);
    const size_t place = PlaceOnSlides(alone, show, added.objects, nextSlide, media.areRecorded);
    for (auto& object : added.objects) {
        if (const MVObject* const same = names.FindObject(object->Serial())) object->SetName(same->GetName());
        // All go to the same place, so a later one ends up in front of those before it.
        show.InsertChild(place, std::move(object));
    }
    show.currentTime = composition_->currentTime;
    composition_ = std::move(alone.compositions[0]);
}

void MVEarlierShow::ListChanged(MVObject& now, Edited& edited) {
    VisitBoth(*edited.before, now, [&](const auto& value, const auto* before) {
        // Ids are gathered over several steps and stay when the copy is dropped, so a value counts
        // as changed even if it was edited before the last move. True is returned to visit the
        // rest as well.
        if (!before || !AreSame(value, *before)) edited.changed.insert(GetIds(value));
        return true;
    });
}

void MVEarlierShow::KeepEdited(const MVObject& object) {
    if (object.Parent()->Serial() != composition_->Serial()) return;
    std::shared_ptr<MVObject>& before = edited_[object.Serial()].before;
    // The first copy stays until KeepPlaces, so that several edits are compared with the state
    // before all of them.
    if (!before) before = CloneNode(object, MVCopy::Exact);
}

void MVEarlierShow::KeepDeleted(const MVObject& object) {
    const MVSerial serial = object.Serial();
    edited_.erase(serial);
    // Something that came and went since this show cancels out, and nothing has to be remembered.
    if (added_.erase(serial) > 0) return;
    // Of what was divided since then, only a part is gone.
    const auto isPart = [&](const MVObject& other) {
        return other.Serial() != serial && GetWhole(other) == GetWhole(object);
    };
    const auto& show = static_cast<const MVSourceComposition&>(*object.Parent());
    // An object that this show doesn't know, and that wasn't added, can't be taken out of it. The
    // same goes for a part whose other parts are still there, as this show may have them as one.
    isLost_ |= !composition_->FindObject(serial) || std::ranges::any_of(show.Objects(), isPart);
    deleted_.insert(serial);
}

void MVEarlierShow::Keep(const MVShowEdits& edits) {
    const bool isOther = composition_->Serial() != edits.composition;
    const auto isUse = [&](const MVObject& object) {
        const auto* const nested = As<MVObjectComposition>(&object);
        return nested && nested->GetSourceSerial() == edits.composition;
    };
    // Another composition matters only if it is nested here and its length, aspect or name has
    // changed.
    isLost_ |= isOther ? edits.changesUses && std::ranges::any_of(composition_->Objects(), isUse) : edits.hasOthers;
    if (isOther) return;
    for (const MVObject* const object : edits.edited) KeepEdited(*object);
    for (const MVObject* const object : edits.deleted) KeepDeleted(*object);
    added_.insert(edits.added.begin(), edits.added.end());
}

bool MVEarlierShow::KeepPlaces(const MVSourceComposition& current) {
    if (isLost_) return false;
    for (auto& [serial, edited] : edited_) {
        MVObject* const object = current.FindObject(serial);
        // The user has moved or trimmed the object while the row stayed the same, and the earlier
        // show couldn't tell where it belongs now, so the caller drops it.
        if (object && edited.before && !HaveSameTimes(*edited.before, *object)) return false;
        if (object && edited.before) ListChanged(*object, edited);
        // From here on, places may change by arranging. Without a copy, this isn't taken for an
        // edit, and the next KeepEdited starts from the new state.
        edited.before = nullptr;
    }
    return true;
}

std::optional<size_t> MVEarlierShow::FindSameSlide(size_t slide, const MVSourceComposition& current) const {
    if (isLost_ || composition_->Serial() != current.Serial()) return {};
    const MVSlideArrangement show = KeepSlides(*composition_);
    const MVTimeSpan page = show.pages[show.FindPageWith(slide)];
    const auto isThere = [&](const MVSourceComposition& composition, MVSerial serial) {
        const MVObject* const object = composition.FindObject(serial);
        return object && GetSharedTime(GetTimeSpan(*object), page) >= 1;
    };
    // The page is looked for at the same time in both shows. Something added there since, or
    // something deleted that was there, means that the slide looks different.
    if (std::ranges::any_of(added_, [&](MVSerial serial) { return isThere(current, serial); })) return {};
    if (std::ranges::any_of(deleted_, [&](MVSerial serial) { return isThere(*composition_, serial); })) return {};
    const bool isSame = std::ranges::all_of(edited_, [&](const auto& each) {
        if (added_.contains(each.first)) return true;
        MVObject *const earlier = composition_->FindObject(each.first), *const now = current.FindObject(each.first);
        // Times have to agree even if the object is on another page; only its look may differ
        // there. Added objects were checked above and have no earlier state.
        if (!earlier || !now || !(GetTimeSpan(*earlier) == GetTimeSpan(*now))) return false;
        return GetSharedTime(GetTimeSpan(*now), page) < 1 ||
               (IsStillEqual(*earlier, *now) && HaveSameKeys(*earlier, *now, page));
    });
    return isSame ? std::optional(FindSlideAtTime(ListSlides(current), show.slides[slide].start)) : std::nullopt;
}

std::optional<size_t> MVEarlierShow::FindShownSlide(const MVSourceComposition& current) const {
    const std::vector<MVSlide> slides = ListSlides(*composition_);
    if (slides.empty()) return {};
    return FindSameSlide(FindSlideAtTime(slides, static_cast<double>(composition_->currentTime)), current);
}

std::unique_ptr<MVSourceComposition> MVEarlierShow::Return(
    const MVSourceComposition& current, const std::vector<std::optional<MVTimeSpan>>& pagesNow) const {
    if (isLost_ || composition_->Serial() != current.Serial()) return nullptr;
    ReturningShow show(*composition_, current, pagesNow);
    const auto isJoined = [&](const MVObject& object) {
        return !deleted_.contains(object.Serial()) && show.IsJoinedNow(object);
    };
    if (!edited_.empty() && std::ranges::any_of(show.returned->Objects(), isJoined)) return nullptr;
    // The change is a copy, so ListChanged can add to it here without altering what this show
    // remembers. That lets a return be tried again later.
    for (auto [serial, change] : edited_) {
        if (added_.contains(serial)) continue;
        MVObject *const edited = current.FindObject(serial), *const earlier = show.returned->FindObject(serial);
        if (!edited && !earlier) continue;  // a copy that is no longer there
        // The object is gone without having been reported as deleted, or it was moved since its
        // copy was taken.
        if (!edited || (change.before && !HaveSameTimes(*change.before, *edited))) return nullptr;
        // A heading may have been divided since then. Both parts were changed alike.
        const auto isReturning = [&](MVSerial part) {
            return edited_.contains(part) && show.returned->FindObject(part);
        };
        // The other part, which this show does have, carries the change; TakeEdited checks that
        // all parts have it.
        if (!earlier && std::ranges::any_of(ListEqualParts(*edited), isReturning)) continue;
        if (change.before) ListChanged(*edited, change);
        if (!earlier || !show.TakeEdited(*earlier, *edited, change.changed)) return nullptr;
    }
    const auto takeDeleted = [&](MVSerial serial) { return show.TakeDeleted(serial); };
    // Deleted objects go before added ones are put in, so these find their place among what
    // remains. Parents are linked last, as edited objects were replaced by new ones.
    if (!std::ranges::all_of(deleted_, takeDeleted) || !show.TakeAdded(added_)) return nullptr;
    show.LinkParents();
    return std::move(show.returned);
}

void ReturnShow(MVEditorSession& session, MVEdit& edit, const MVSourceComposition& earlier) {
    // Called before the first change, and once more as Replaced when the objects have been
    // exchanged.
    edit.ChangeComposition();
    ReturnShow(session, earlier);
    edit.ChangeComposition(MVChange::Replaced);
}

void ReturnShow(MVEditorSession& session, const MVSourceComposition& earlier) {
    MVSourceComposition& composition = *session.GetComposition();
    // There must be a current composition. Its length is set before the objects return, and the
    // bookmarks are copied separately, as they aren't objects.
    SetCompositionDuration(session.GetProject(), composition, earlier.duration);
    session.ReturnObjects(earlier);
    composition.bookmarks = earlier.bookmarks;
}
