#include "editor/slides/slide_borders.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_own_lengths.h"
#include "editor/slides/slide_pictures.h"

namespace {

// Puts a photo in front of the one before it, together with its captions and headings, or with a ground behind that.
void PutBeside(MVSourceComposition& composition, const MVObject& earlier, const MVObject& later, bool inFront) {
    const size_t place = composition.IndexOfChild(later), target = composition.IndexOfChild(earlier);
    if ((place < target) == inFront) return;
    const std::vector<MVObject*> objects = composition.ListObjects();
    const double tolerance = GetSlideTolerance(composition);
    std::vector<const MVObject*> moved;
    for (size_t i = std::max(place, target) + 1; i-- > std::min(place, target);) {
        const MVObject& object = *objects[i];
        const MVTimeSpan span = GetTimeSpan(object), photo = GetTimeSpan(later);
        const bool isOnlyOnLater =
            !IsPicture(object) && GetSharedTime(span, photo) > 0 && GetSharedTime(span, GetTimeSpan(earlier)) <= 0;
        // Balloons in front of a heading stay there.
        const auto isCovered = [&](const MVObject* other) {
            return other != &later && !IsPicture(object) && GetSharedTime(span, GetTimeSpan(*other)) > tolerance;
        };
        const bool isOnPhoto = isOnlyOnLater || IsMostlyWithin(span, photo) || IsMostlyWithin(photo, span) ||
                               (inFront && std::ranges::any_of(moved, isCovered));
        const bool goesAlong = isOnPhoto && !IsSound(object) && (inFront || CoversFrame(composition, object));
        if (&object == &later || (goesAlong && &object != &earlier)) moved.push_back(&object);
    }
    MVModelNode::Children taken;
    for (const MVObject* const object : moved | std::views::reverse) taken.push_back(composition.TakeChild(*object));
    composition.SpliceObjectList(std::move(taken), &earlier, !inFront);
}

// What lies behind the next photo, such as a coloured ground, would hide the last one while the next one fades in.
void PutGroundsBehind(MVSourceComposition& composition, const MVObject& last, const MVObject& next) {
    const std::vector<MVObject*> objects = composition.ListObjects();
    const size_t end = composition.IndexOfChild(last);
    MVModelNode::Children grounds;
    for (size_t i = composition.IndexOfChild(next) + 1; i < end; ++i) {
        const MVTimeSpan span = GetTimeSpan(*objects[i]);
        const bool hidesLast = GetSharedTime(span, GetTimeSpan(last)) > 0 && CoversFrame(composition, *objects[i]);
        if (hidesLast && std::abs(span.start - GetTimeSpan(next).start) <= 1)
            grounds.push_back(composition.TakeChild(*objects[i]));
    }
    if (!grounds.empty()) composition.SpliceObjectList(std::move(grounds), &last, true);
}

// The next photo also fades in over what is drawn on the last one, and ends with it: returns the front of that. Titles
// stay in front of both. A small picture in front of these would stay until the end of the fade: where `isNew`, they
// come along with the photo, unless they would hide something then.
const MVObject& FindFrontOf(const MVSourceComposition& composition, const MVObject& last, const MVObject& next,
                            bool isNew) {
    const std::vector<MVObject*> objects = composition.ListObjects();
    const MVTimeSpan photo = GetTimeSpan(next);
    const MVObject* front = &last;
    std::vector<const MVObject*> titles;
    for (size_t i = composition.IndexOfChild(last); i-- > 0;) {
        const MVObject& object = *objects[i];
        const MVTimeSpan span = GetTimeSpan(object);
        const auto isBehind = [&](const MVObject* title) {
            return GetSharedTime(span, GetTimeSpan(*title)) > 0 && Overlap(object, *title);
        };
        if (IsNeverSeen(object) || IsMostlyWithin(span, photo)) continue;
        if (std::ranges::any_of(titles, isBehind)) break;
        if (span.start > photo.start) continue;  // a later photo will return, together with its captions
        if (std::abs(span.end - GetTimeSpan(last).end) <= 1) {
            if (titles.empty() || IsPicture(object) || !IsPicture(last)) front = &object;
        } else if (GetSharedTime(span, photo) > 0) {
            if (!isNew) break;
            titles.push_back(&object);
        }
    }
    return *front;
}

// What the user adds to a photo lies in front of headings and logos over several. Unless it covers them, it comes
// behind them, so that the next photo can fade in over it.
void PutBehindHeadings(MVSourceComposition& composition, const MVObject& last) {
    const std::vector<MVObject*> objects = composition.ListObjects();
    std::vector<const MVObject*> headings;
    for (size_t i = composition.IndexOfChild(last); i-- > 0;) {
        MVObject& object = *objects[i];
        const MVTimeSpan span = GetTimeSpan(object);
        const bool isFrame = last.GetTransform().IsBelow(object.GetTransform());  // of photos that are attached to it
        if (IsNeverSeen(object) || IsLargePicture(composition, object) || isFrame) continue;
        const bool endsWithLast = std::abs(span.end - GetTimeSpan(last).end) <= 1;
        const bool isOverBoth = GetSharedTime(span, GetTimeSpan(last)) > 0 && span.end > GetTimeSpan(last).end + 1;
        const auto isCovered = [&](const MVObject* heading) { return Overlap(object, *heading); };
        if (isOverBoth) headings.push_back(&object);
        if (!endsWithLast || IsPicture(object) || headings.empty()) continue;
        if (std::ranges::any_of(headings, isCovered)) {
            headings.push_back(&object);  // what lies on it stays there
        } else {
            composition.MoveInOrder({&object}, *headings.front(), true);
        }
    }
}

// True if the later photo lies behind the earlier one, and nothing is in the way to its front but other photos, and
// what lies behind these already.
bool HasOnlyPhotosBefore(const MVSourceComposition& composition, const MVObject& earlier, const MVObject& later,
                         const std::set<const MVObject*>& hidden) {
    const std::vector<MVObject*> objects = composition.ListObjects();
    const auto first = std::ranges::find(objects, &earlier), last = std::find(first, objects.end(), &later);
    return last != objects.end() && std::all_of(first + 1, last, [&](MVObject* each) {
               const MVTimeSpan span = GetTimeSpan(*each), photo = GetTimeSpan(later);
               const bool isOther = (IsPicture(*each) || hidden.contains(each)) && GetSharedTime(span, photo) <= 0;
               const bool isNext = IsPicture(*each) && span.start > photo.start && GetFadeIn(*each) > 0;  // will return
               return isOther || isNext || IsNeverSeen(*each) || IsMostlyWithin(span, photo);
           });
}

}  // namespace

void MVSlideBorders::Add(MVObject& object, const MVPlacement& place, const MVTimeSpan& span) {
    before_[&object] = span;
    const bool isOverNext = place.fadeOut > 0 && !IsNeverSeen(object);
    const bool isOnTitle = place.pages.Count() == 1 && !show_.pages[show_.row[place.pages.first].source].photo;
    const bool beginsIt = isOnTitle && std::abs(GetTimeSpan(object).start - show_.GetStart(place.pages.first)) < 1;
    if (beginsIt && !IsNeverSeen(object)) titles_.try_emplace(place.pages.first, &object);
    if (place.isPhoto) {
        photos_[place.pages.first] = last_[place.pages.last] = &object;
        const bool isNew = span.start >= show_.end;
        if (!IsPicture(object) || object.isSketch || isNew) return;
        if (front_) laterInFront_ += span.start <= *front_ ? 1 : -1;
        front_ = span.start;
    } else if (isOverNext && !show_.pages[show_.row[place.pages.last - 1].source].photo) {
        drawn_[place.pages.last] = &object;
    }
}

void MVSlideBorders::LetPhotosFade() {
    for (const auto& [page, photo] : photos_) {
        std::vector<MVObject*> adapted = ListBeside(composition_, *photo);
        adapted.push_back(photo);
        if (page == 0 && show_.row[0].source == 0) adapted.clear();  // begins the show as before
        for (MVObject* const each : adapted) AdaptFadeIn(*each, page == 0);
        RememberOwnLength(*photo, show_.row[page]);
    }
    for (const auto& [page, title] : titles_) RememberOwnLength(*title, show_.row[page]);
    // First those that come in front of drawings: the next photos have to be in front of them, too.
    for (const auto& [page, object] : drawn_) {
        const auto next = photos_.find(page);
        if (next != photos_.end() && GetFadeIn(*next->second) > 0)
            PutBeside(composition_, FindFrontOf(composition_, *object, *next->second, !show_.HasSameNext(page - 1)),
                      *next->second, true);
    }
    for (const auto& [page, photo] : last_) {
        const auto next = photos_.find(page);
        if (next == photos_.end()) continue;
        AdaptWayOut(*photo, *next->second);
        FadeOverPhoto(*photo, *next->second, page);
    }
}

void MVSlideBorders::FadeOverPhoto(MVObject& last, MVObject& next, size_t page) {
    // In the timeline, a photo may also have got a start before its slide.
    if (GetSharedTime(GetTimeSpan(last), GetTimeSpan(next)) < show_.tolerance) {
        // The user may let it fade in there later. If later photos mostly lie in front, this goes for all of them.
        if (laterInFront_ > 0 && IsPicture(next) && HasOnlyPhotosBefore(composition_, last, next, hidden_))
            PutBeside(composition_, last, next, true);
        return;
    }
    const bool hidLast = show_.pages[show_.row[page].source].fadeIn > 0;
    const bool inFront = hidLast || IsLaterInFront(composition_, last, next);
    std::vector<const MVObject*> beside[2];  // in front of the next photo, and behind it
    for (const MVObject* const other : ListBeside(composition_, next))
        beside[composition_.IndexOfChild(*other) > composition_.IndexOfChild(next)].push_back(other);
    if (inFront) PutBehindHeadings(composition_, last);
    PutBeside(composition_, inFront ? FindFrontOf(composition_, last, next, !show_.HasSameNext(page - 1)) : last, next,
              inFront);
    if (inFront) PutGroundsBehind(composition_, last, next);
    if (inFront && !show_.HasSameNext(page - 1)) PutTitlesInFront(last, next);
    for (const bool isBehind : {false, true}) {
        std::erase_if(beside[isBehind], [&](const MVObject* other) {
            return (composition_.IndexOfChild(*other) < composition_.IndexOfChild(last)) == inFront;
        });
        if (!beside[isBehind].empty()) composition_.MoveInOrder(beside[isBehind], next, isBehind);
    }
    const std::vector<MVObject*> objects = composition_.ListObjects();
    hidden_.insert(objects.begin() + static_cast<ptrdiff_t>(composition_.IndexOfChild(next)) + 1, objects.end());
}

void MVSlideBorders::PutTitlesInFront(const MVObject& last, const MVObject& next) {
    const std::vector<MVObject*> objects = composition_.ListObjects();
    const double fadeEnd = std::max(GetTimeSpan(last).end, GetSeenTime(next));
    std::vector<const MVObject*> titles;
    for (size_t i = composition_.IndexOfChild(next) + 1; i < composition_.IndexOfChild(last); ++i) {
        const MVObject& object = *objects[i];
        const MVTimeSpan span = GetTimeSpan(object);
        const bool isOverBoth = span.start < GetTimeSpan(next).start && span.end > fadeEnd + show_.tolerance;
        const bool wasHidden = GetSharedTime(before_[&object], before_[&next]) > 0;
        if (isOverBoth && !wasHidden && !IsNeverSeen(object) && !IsPicture(object)) titles.push_back(&object);
    }
    if (!titles.empty()) composition_.MoveInOrder(titles, next, false);
}
