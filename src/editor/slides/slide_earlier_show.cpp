#include "editor/slides/slide_earlier_show.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <type_traits>

#include "editor/slides/slide_arrangement.h"
#include "editor/slides/slide_drawings.h"
#include "editor/slides/slide_flags.h"
#include "editor/slides/slide_keys.h"
#include "editor/slides/slide_objects.h"
#include "editor/slides/slide_parts.h"
#include "model/shape_object.h"
#include "model/source_object.h"

namespace {

// When the pages of two shows begin; equal places in both lists stand for the same page.
struct PageStarts {
    std::vector<MVTimeSpan> earlier, now;

    // The time in one show of what is at that time in the other one; none if its page isn't there.
    static std::optional<double> Map(double time, const std::vector<MVTimeSpan>& from,
                                     const std::vector<MVTimeSpan>& to) {
        for (size_t i = 0; i < from.size(); ++i) {  // keys may lie beside a frame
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
        return false;
    }
};

template <class T>
bool HaveSameHandles(const MVAnimationKey<T>& key, const MVAnimationKey<T>& other) {
    const auto isSame = [](const MVControlPoint<T>& a, const MVControlPoint<T>& b) {
        return std::abs(a.time - b.time) < 1 && a.value == b.value;
    };
    return isSame(key.previous, other.previous) && isSame(key.next, other.next);
}

// Music may already get quieter on the page before the words for which it is low, and does so together with them: finds
// the lower one of the keys beside that one. Other keys stay on their own pages.
template <class T>
const MVAnimationKey<T>& FindLowerBeside(const MVKeyedValue<T>& volume, size_t index) {
    const auto keys = volume.Keys();
    if constexpr (std::is_same_v<T, double>) {
        const bool wasLower = index > 0 && keys[index - 1].value < keys[index].value;
        const bool getsLower = index + 1 < keys.size() && keys[index + 1].value < keys[index].value;
        if (wasLower != getsLower) return keys[wasLower ? index - 1 : index + 1];
    }
    return keys[index];
}

// The keys are those of the earlier show again, with the values that they have got since then. False if the user has
// moved some.
template <class T>
bool ReturnKeys(const MVKeyedValue<T>& earlier, double earlierOrigin, MVKeyedValue<T>& value, double origin,
                const PageStarts& pages, bool isHeard) {
    constexpr uint64_t kOfUser = MVKey::Automatic | MVKey::Selected;
    std::vector<MVAnimationKey<T>> keys(earlier.Keys().begin(), earlier.Keys().end());
    if (earlier.HasKeys() != value.HasKeys()) {  // they may only mark where slides begin
        const auto rests = [look = value.GetValueAtTime(0)](const auto& key) { return key.value == look; };
        if (!std::ranges::all_of(value.Keys(), rests) || !std::ranges::all_of(keys, rests)) return false;
        value.constant = value.GetValueAtTime(0);
        value.ReplaceKeys(std::move(keys));
        return true;
    }
    for (MVAnimationKey<T>& key : keys) {
        const std::optional<double> time = PageStarts::Map(earlierOrigin + key.time, pages.earlier, pages.now);
        if (!time) continue;
        const auto isSame = [=](const MVKey& now) { return std::abs(origin + now.time - *time) < 1; };
        const auto now = std::ranges::find_if(value.Keys(), isSame);
        if (now == value.Keys().end() || (!now->Has(MVKey::Automatic) && !HaveSameHandles(key, *now))) return false;
        if (key.value != now->value) key.value = now->value;
        key.flags = (now->flags & kOfUser) | (key.flags & ~kOfUser);
    }
    std::vector<MVAnimationKey<T>> marks;  // or they begin a new way
    for (size_t i = 0; i < value.Keys().size(); ++i) {
        const MVAnimationKey<T>& key = value.Keys()[i];
        std::optional<double> time = PageStarts::Map(origin + key.time, pages.now, pages.earlier);
        if (!time) return false;
        double local = *time - earlierOrigin;
        const bool isOld = std::ranges::any_of(keys, [=](const MVKey& old) { return std::abs(old.time - local) < 1; });
        if (isOld) continue;
        if (isHeard) {
            const MVKey& lower = FindLowerBeside(value, i);
            time = PageStarts::Map(origin + lower.time, pages.now, pages.earlier);
            if (!time) return false;
            local = *time - earlierOrigin + key.time - lower.time;
        }
        const bool looksSame = key.value == earlier.GetValueAtTime(local);
        if (!looksSame && !pages.HasSameLength(origin + key.time)) return false;
        std::vector<MVAnimationKey<T>>& added = looksSame ? marks : keys;
        added.push_back(key);
        added.back().time = local;
    }
    const auto replace = [&] {
        std::ranges::stable_sort(keys, {}, &MVKey::time);
        value.ReplaceKeys(keys);
        for (const MVKey& key : value.Keys()) value.UpdateKeyHandles(key);
    };
    replace();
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
            const double start = page.start - static_cast<double>(object.origin), end = start + page.GetLength();
            std::vector<double> times = value.CopyKeyTimes();
            std::ranges::copy(otherValue.CopyKeyTimes(), std::back_inserter(times));
            std::erase_if(times, [=](double time) { return time < start || time > end - 1.5; });
            times.push_back(start);
            return std::ranges::all_of(
                times, [&](double time) { return value.GetValueAtTime(time) == otherValue.GetValueAtTime(time); });
        });
    };
    if (object.origin != other.origin || looks.size() != otherLooks.size()) return false;
    for (size_t i = 0; i < looks.size(); ++i) {
        if (looks[i]->Type() != otherLooks[i]->Type() || !isSame(looks[i], otherLooks[i])) return false;
    }
    return true;
}

bool HaveSameTimes(const MVObject& object, const MVObject& other) {
    // What shows the same all the time may begin anywhere in itself.
    const bool isPlayed = IsPlayed(object);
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
    const bool haveSameValues = VisitBoth(earlier, now, [](const auto& value, const auto* before) {
        return before && (before->HasKeys() || before->constant == value.constant);
    });
    const auto *shape = As<MVObjectShape>(&earlier), *shapeNow = As<MVObjectShape>(&now);
    return !haveSameValues || earlier.blendMode != now.blendMode || earlier.erasedDiscs != now.erasedDiscs ||
           (shape && shapeNow && shape->fillKind != shapeNow->fillKind);
}

template <class T>
bool AreSame(const MVKeyedValue<T>& value, const MVKeyedValue<T>& other) {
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
    const bool hasSameTime = earlier.inPoint == object.inPoint && earlier.duration == object.duration;
    const bool isReturned = VisitBoth(earlier, object, [&](auto& value, const auto* before) {
        if (!before) return hasSameTime || !value.HasKeys();
        value.userData = before->userData;
        if (changed.contains(GetIds(value)))
            return ReturnKeys(*before, static_cast<double>(earlier.origin), value, static_cast<double>(object.origin),
                              pages, IsSound(object));
        value.constant = before->constant;
        value.ReplaceKeys({before->Keys().begin(), before->Keys().end()});
        return true;
    });
    if (!isReturned) return false;
    object.flags = (object.flags & kOwnFlags) | (earlier.flags & ~kOwnFlags);
    object.selected = earlier.selected;
    object.origin = earlier.origin;
    object.inPoint = earlier.inPoint;
    object.duration = earlier.duration;
    object.stillFrom = earlier.stillFrom;
    return true;
}

// True for the same bookmark, perhaps at another time: each gets a colour of its own.
bool IsSameBookmark(const LTimeLineBookmark& a, const LTimeLineBookmark& b) {
    return a.name == b.name && a.color == b.color;
}

void ListChanged(const std::vector<LTimeLineBookmark>& bookmarks, const std::vector<LTimeLineBookmark>& others,
                 std::vector<LTimeLineBookmark>& changed) {
    std::ranges::copy_if(bookmarks, std::back_inserter(changed), [&](const LTimeLineBookmark& each) {
        return std::ranges::none_of(others, [&](const LTimeLineBookmark& other) {
            return IsSameBookmark(each, other) && each.time == other.time;
        });
    });
}

// The time in an earlier show of what is seen now at that time
int64_t FindEarlierTime(const MVSourceComposition& earlier, const MVSourceComposition& now, int64_t time) {
    const MVObject* seen = nullptr;  // what lasts for the shortest time belongs to the page
    for (const MVObject& object : now.Objects()) {
        const bool isThere = !IsSound(object) && now.IsObjectThere(object, time) && earlier.FindObject(object.Serial());
        if (isThere && (!seen || object.duration < seen->duration)) seen = &object;
    }
    const int64_t way = seen ? earlier.FindObject(seen->Serial())->GetStart() - seen->GetStart()
                             : (time < now.duration ? 0 : earlier.duration - now.duration);
    return FindFrameFrom(static_cast<double>(time + way), earlier.format.frameRate);
}

// Where something that was added is put in an earlier show, in which it is there during that time: in front of what is
// behind it now. Among what is seen at other times, moved slides have other places.
size_t FindPlaceLike(const MVObject& object, const MVTimeSpan& time, const MVSourceComposition& now,
                     const MVSourceComposition& earlier) {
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
    if (show.pages.size() > 1 && show.IsForWholeShow(added)) {
        span.end += static_cast<double>(earlier.duration - composition.duration);
    } else {
        const auto isHome = [&](const MVTimeSpan& page) { return IsSame(page.start, show.pages[home.first].start); };
        const auto now = home.Count() == 1 ? std::ranges::find_if(pages.now, isHome) : pages.now.end();
        if (now == pages.now.end()) return false;
        const MVTimeSpan& then = pages.earlier[static_cast<size_t>(now - pages.now.begin())];
        const double way = then.start - now->start, rest = now->end - span.end;
        span = {span.start + way, rest < show.tolerance ? then.end - rest : std::min(span.end + way, then.end)};
    }
    if (span.GetLength() < 1) return false;
    const size_t place = FindPlaceLike(added, span, composition, earlier);
    MVObject& copy = earlier.InsertChild(place, CloneNode(added, MVCopy::Exact));
    copy.selected = false;  // else it would move with what was cut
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
    // False if something would be missing on a page where it is now: only a part of it was deleted, or added.
    bool ShowsAll() const;
    void TakeBookmarks(const std::vector<LTimeLineBookmark>& changed) const;
    void LinkParents() const;

    std::unique_ptr<MVSourceComposition> returned;

private:
    bool IsGone(size_t page) const { return page >= pagesNow_.size() || !pagesNow_[page]; }  // from the current show
    bool IsAnyGone(const MVSlideRange& home) const {
        return std::ranges::any_of(std::views::iota(home.first, home.last), [&](size_t page) { return IsGone(page); });
    }

    const MVSourceComposition& current_;
    const std::vector<std::optional<MVTimeSpan>>& pagesNow_;
    const MVSlideArrangement slides_;
    PageStarts pages_;                      // those that are in both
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
    const MVSlideRange home = slides_.FindHome(earlier);
    return !current_.FindObject(earlier.Serial()) && home.Count() > 0 && !IsGone(home.first);
}

bool ReturningShow::TakeEdited(MVObject& earlier, MVObject& edited, const ChangedValues& changed) {
    if (GetParent(current_, edited) != parents_[edited.Serial()]) return false;
    // It may have several parts now. All of them must have been changed alike.
    const MVSlideRange home = slides_.FindHome(earlier);
    const std::vector<MVSerial> parts = ListEqualParts(edited);
    const auto hasChanged = [&](size_t page) {
        return IsGone(page) || std::ranges::any_of(current_.Objects(), [&](const MVObject& part) {
                   const bool isEqual = &part == &edited || std::ranges::count(parts, part.Serial()) > 0;
                   return isEqual && GetSharedTime(GetTimeSpan(part), *pagesNow_[page]) >= 1;
               });
    };
    if (!std::ranges::all_of(std::views::iota(home.first, home.last), hasChanged)) return false;
    // On the slide that returns, a copied figure looks as it did there.
    if (IsAnyGone(home) && earlier.flags & kHasPoses && HaveOtherLooks(earlier, edited)) return false;
    auto object = CloneNode(edited, MVCopy::Exact);
    if (!ReturnInTime(earlier, *object, changed, pages_)) return false;
    const size_t place = returned->IndexOfChild(earlier);
    returned->TakeChild(earlier);
    returned->InsertChild(place, std::move(object));
    return true;
}

bool ReturningShow::TakeDeleted(MVSerial serial) {
    MVObject* const object = returned->FindObject(serial);
    if (!object) return true;
    if (IsAnyGone(slides_.FindHome(*object))) return false;  // it is still there
    returned->TakeChild(*object);
    std::erase_if(parents_, [=](const auto& each) { return each.first == serial || each.second == serial; });
    return true;
}

bool ReturningShow::TakeAdded(const std::set<MVSerial>& added) {
    const MVSlideArrangement now = KeepSlides(current_);
    return std::ranges::all_of(added, [&](MVSerial serial) {
        const MVObject* const object = current_.FindObject(serial);
        if (!object || !AddToPage(*object, current_, now, *returned, pages_)) return false;
        if (const MVSerial parent = GetParent(current_, *object)) parents_[serial] = parent;
        return true;
    });
}

bool ReturningShow::ShowsAll() const {
    const MVSlideArrangement now = KeepSlides(current_);
    return std::ranges::all_of(current_.Objects(), [&](const MVObject& object) {
        const MVSlideRange pages = now.FindHome(object);
        if (IsSound(object) || pages.Count() == 0 || returned->FindObject(object.Serial())) return true;
        const MVTimeSpan home = now.GetTime(pages);
        for (size_t i = 0; i < pages_.now.size(); ++i) {
            const bool isThere = std::ranges::any_of(returned->Objects(), [&](const MVObject& other) {
                const bool isPart = GetWhole(other) == GetWhole(object) || ArePartsOfDrawing(other, object);
                return isPart && GetSharedTime(GetTimeSpan(other), pages_.earlier[i]) >= 1;
            });
            if (GetSharedTime(home, pages_.now[i]) >= 1 && !isThere) return false;
        }
        return true;
    });
}

void ReturningShow::TakeBookmarks(const std::vector<LTimeLineBookmark>& changed) const {
    const auto hasChanged = [&](const LTimeLineBookmark& bookmark) {
        return std::ranges::any_of(changed, [&](const auto& each) { return IsSameBookmark(each, bookmark); });
    };
    std::erase_if(returned->bookmarks, hasChanged);
    for (LTimeLineBookmark bookmark : current_.bookmarks) {
        if (!hasChanged(bookmark)) continue;
        bookmark.time = FindEarlierTime(*returned, current_, bookmark.time);
        returned->bookmarks.push_back(std::move(bookmark));
    }
}

void ReturningShow::LinkParents() const {
    for (const auto& [child, parent] : parents_) {
        if (parent && returned->FindObject(parent))
            returned->FindObject(child)->GetTransform().LinkParent(&returned->FindObject(parent)->GetTransform());
    }
}

}  // namespace

MVShowEdits::MVShowEdits(const MVSourceComposition& before, const MVSourceComposition& now)
    : composition(now.Serial()),
      hasOthers(before.duration != now.duration),
      changesUses(before.duration != now.duration || before.aspect != now.aspect || before.name != now.name) {
    ListChanged(before.bookmarks, now.bookmarks, bookmarks);
    ListChanged(now.bookmarks, before.bookmarks, bookmarks);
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
        hasOthers |= place < last;  // the user has moved one in front of another
        last = place;
    }
    for (const MVObject& object : now.Objects()) {
        if (before.FindObject(object.Serial())) continue;
        added.push_back(object.Serial());
        hasOthers |= IsSound(object) || GetWhole(object) != object.Serial();  // a part of what was divided
    }
}

MVAddedMedia::MVAddedMedia(std::span<const std::unique_ptr<MVObject>> media, std::optional<size_t> nextSlide,
                           bool areRecorded)
    : nextSlide(nextSlide), areRecorded(areRecorded) {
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
    show.currentTime = FindSeenTime(show, slides.pages[currentPage].start);
    std::optional<size_t> nextSlide;
    if (nextPage)
        nextSlide = *nextPage < slides.pages.size() ? slides.pages[*nextPage].slides.first : slides.slides.size();
    MVAddedMedia added(media.objects, nextSlide, media.areRecorded);
    const size_t place = PlaceOnSlides(alone, show, added.objects, nextSlide, media.areRecorded);
    for (auto& object : added.objects) {
        if (const MVObject* const same = names.FindObject(object->Serial())) object->SetName(same->GetName());
        show.InsertChild(place, std::move(object));
    }
    show.currentTime = composition_->currentTime;
    composition_ = std::move(alone.compositions[0]);
}

void MVEarlierShow::ListChanged(MVObject& now, Edited& edited) {
    VisitBoth(*edited.before, now, [&](const auto& value, const auto* before) {
        if (!before || !AreSame(value, *before)) edited.changed.insert(GetIds(value));
        return true;
    });
}

void MVEarlierShow::KeepEdited(const MVObject& object) {
    if (object.Parent()->Serial() != composition_->Serial()) return;
    std::shared_ptr<MVObject>& before = edited_[object.Serial()].before;
    if (!before) before = CloneNode(object, MVCopy::Exact);
}

void MVEarlierShow::KeepDeleted(const MVObject& object) {
    const MVSerial serial = object.Serial();
    edited_.erase(serial);
    if (added_.erase(serial) > 0) return;
    // Of what was divided since then, only a part is gone.
    const auto isPart = [&](const MVObject& other) {
        return other.Serial() != serial && GetWhole(other) == GetWhole(object);
    };
    const auto& show = static_cast<const MVSourceComposition&>(*object.Parent());
    isLost_ |= !composition_->FindObject(serial) || std::ranges::any_of(show.Objects(), isPart);
    deleted_.insert(serial);
}

void MVEarlierShow::Keep(const MVShowEdits& edits) {
    const bool isOther = composition_->Serial() != edits.composition;
    const auto isUse = [&](const MVObject& object) {
        const auto* const nested = As<MVObjectComposition>(&object);
        return nested && nested->GetSourceSerial() == edits.composition;
    };
    isLost_ |= isOther ? edits.changesUses && std::ranges::any_of(composition_->Objects(), isUse) : edits.hasOthers;
    if (isOther) return;
    for (const MVObject* const object : edits.edited) KeepEdited(*object);
    for (const MVObject* const object : edits.deleted) KeepDeleted(*object);
    added_.insert(edits.added.begin(), edits.added.end());
    std::ranges::copy(edits.bookmarks, std::back_inserter(bookmarks_));
}

bool MVEarlierShow::KeepPlaces(const MVSourceComposition& current) {
    if (isLost_) return false;
    for (auto& [serial, edited] : edited_) {
        MVObject* const object = current.FindObject(serial);
        if (object && edited.before && !HaveSameTimes(*edited.before, *object)) return false;
        if (object && edited.before) ListChanged(*object, edited);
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
    if (std::ranges::any_of(added_, [&](MVSerial serial) { return isThere(current, serial); })) return {};
    if (std::ranges::any_of(deleted_, [&](MVSerial serial) { return isThere(*composition_, serial); })) return {};
    const bool isSame = std::ranges::all_of(edited_, [&](const auto& each) {
        if (added_.contains(each.first)) return true;
        MVObject *const earlier = composition_->FindObject(each.first), *const now = current.FindObject(each.first);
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
    for (auto [serial, change] : edited_) {
        if (added_.contains(serial)) continue;
        MVObject *const edited = current.FindObject(serial), *const earlier = show.returned->FindObject(serial);
        if (!edited && !earlier) continue;  // a copy that is no longer there
        if (!edited || (change.before && !HaveSameTimes(*change.before, *edited))) return nullptr;
        // A heading may have been divided since then. Both parts were changed alike.
        const auto isReturning = [&](MVSerial part) {
            return edited_.contains(part) && show.returned->FindObject(part);
        };
        if (!earlier && std::ranges::any_of(ListEqualParts(*edited), isReturning)) continue;
        if (change.before) ListChanged(*edited, change);
        if (!earlier || !show.TakeEdited(*earlier, *edited, change.changed)) return nullptr;
    }
    const auto takeDeleted = [&](MVSerial serial) { return show.TakeDeleted(serial); };
    if (!std::ranges::all_of(deleted_, takeDeleted) || !show.TakeAdded(added_) || !show.ShowsAll()) return nullptr;
    show.TakeBookmarks(bookmarks_);
    show.LinkParents();
    return std::move(show.returned);
}
