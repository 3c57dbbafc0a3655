#include "editor/slides/slide_objects.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <ranges>
#include <utility>

#include "editor/commands/composition_commands.h"
#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_keys.h"
#include "editor/slides/slide_music.h"
#include "editor/slides/slide_pictures.h"
#include "editor/slides/slide_songs.h"
#include "editor/slides/slide_sounds.h"
#include "model/time_math.h"

namespace {

// True for a white slide, for example after the copy of a photo was deleted there. What also lies over photos, such as
// a heading or a title of the whole show, doesn't count.
bool IsEmptySlide(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page) {
    const auto isOnIt = [&](const MVObject& object) {
        const MVSlideRange home = show.FindHome(object);
        const bool isHeading = !(object.flags & kHasPoses) && (home.first < page || show.IsForWholeShow(object)) &&
                               std::ranges::any_of(show.GetPages(home), &MVPage::ShowsPhoto);
        return !IsNeverSeen(object) && home.Has(page) && !(object.flags & kWasOnAll) && !isHeading;
    };
    const bool mayBeFilled = show.pages[page].isDrawn || show.pages[page].hasLostPhoto;
    return mayBeFilled && std::ranges::none_of(composition.Objects(), isOnIt);
}

// In front of the other photos, or if there are none, behind the title that was over those
size_t FindPlaceForPhoto(const MVSourceComposition& composition, const MVObject* others) {
    if (others) return composition.IndexOfChild(*others);
    size_t place = 0;
    for (const MVObject& title : composition.Objects()) {
        if (title.flags & kWasOnAll) place = composition.IndexOfChild(title) + 1;
    }
    return place;
}

// The slides that new photos fill: the one that is shown, if it is empty or has lost its photo, and others like it
// beside that. As photos follow each other, all of them have to find room there, or go on behind the last slide. None
// if they need slides of their own, also since a ground would hide them there.
MVSlideRange FindSlidesToFill(const MVSourceComposition& composition, size_t photos) {
    const MVSlideArrangement show = KeepSlides(composition);
    if (photos == 0 || show.pages.empty() || composition.currentTime >= composition.duration) return {};
    const auto mayBeFilled = [&](size_t page) {
        const auto hidesPhoto = [&](const MVObject& left) {
            return show.FindHome(left).Has(page) && HidesPhotos(composition, left);
        };
        const MVObject* const title =
            show.pages[page].isTitle ? composition.FindObject(show.pages[page].photo) : nullptr;
        const bool hasLostPhoto = show.pages[page].hasLostPhoto || (title && RemembersPhoto(*title));
        return (hasLostPhoto || IsEmptySlide(composition, show, page)) &&
               std::ranges::none_of(composition.Objects(), hidesPhoto);
    };
    const size_t shown = FindPageAtTime(show.pages, static_cast<double>(composition.currentTime));
    MVSlideRange found{shown, shown};
    while (found.last < show.pages.size() && found.Count() < photos && mayBeFilled(found.last)) ++found.last;
    while (found.Count() > 0 && found.Count() < photos && found.first > 0 && mayBeFilled(found.first - 1))
        --found.first;
    return found.Count() == photos || found.last == show.pages.size() ? found : MVSlideRange();
}

// The photo lies behind what was in front of the old one. An image lasts as long as the slide, which gets the length of
// a video, and isn't shorter than an image if it was empty; but in a long show, the time behind the last one may stay
// empty. Returns the photo's place.
size_t FillSlide(MVProject& project, MVSourceComposition& composition, std::unique_ptr<MVObject>& photo, size_t page) {
    const MVSlideArrangement before = KeepSlides(composition);
    const bool isEmpty = IsEmptySlide(composition, before, page);
    const MVObject* const others = FindPhotoBefore(composition, before, page);
    size_t place = FindPlaceForPhoto(composition, others);
    for (MVObject& left : composition.Objects()) {
        const double start = before.pages[page].start - static_cast<double>(left.origin);
        const MVKey* const mark = left.GetTransform().GetAnchor().FindKeyAtTime(start);  // not that of another page
        const bool isMarked = mark && mark->flags & kLostPhoto;
        const bool isAdded = !IsNeverSeen(left) && before.FindHome(left).Has(page);
        if (isMarked ? ForgetLostPhoto(left) : isAdded) place = std::max(place, composition.IndexOfChild(left) + 1);
        if (IsSame(GetTimeSpan(left).end, before.pages[page].start)) DropWaysToDeleted(left);
    }
    MakeSlide(*photo, before.pages[page].start, composition.GetAspect());
    RememberPhoto(*photo);  // also if it is the only one
    const auto length = static_cast<double>(photo->duration), newLength = before.GetLengthFor(length, page);
    SetTimeSpan(*photo, photo->GetStart(), RoundToInteger(before.pages[page].start + newLength));
    const MVObject& added = composition.InsertChild(place, std::move(photo));
    MVSlideArrangement show = KeepSlides(composition);
    const bool isClip = IsPlayed(added);
    const size_t newPage = FindPageAtTime(show.pages, GetTimeSpan(added).start);  // among photos, a fade is no page
    if (isClip || (isEmpty && length > newLength)) show.row[newPage].SetLength(length);
    ArrangeObjects(project, composition, show);
    place = composition.IndexOfChild(added);
    photo.reset(static_cast<MVObject*>(composition.TakeChild(added).release()));
    return place;
}

bool IsSeen(const std::unique_ptr<MVObject>& object) { return !IsSound(*object); }

// Takes back a new photo that was among the others for a moment. The new ones then come to one place, behind what is in
// front of any of them: returns that, if `place` is the one for those that were taken back before.
size_t TakeOut(MVSourceComposition& composition, const MVObject& placed, std::unique_ptr<MVObject>& photo,
               size_t place) {
    const size_t own = composition.IndexOfChild(placed);
    photo.reset(static_cast<MVObject*>(composition.TakeChild(placed).release()));
    return std::max(own, place - (own < place));
}

// What finds no room there comes behind them.
size_t FillSlides(MVProject& project, MVSourceComposition& composition, std::span<std::unique_ptr<MVObject>> added,
                  const MVSlideRange& slides) {
    std::ranges::stable_partition(added, IsSeen);
    const std::span photos = added.first(slides.Count()), others = added.subspan(slides.Count());
    std::vector<const MVObject*> placed;
    size_t place = 0, page = slides.first;
    for (auto& photo : photos) {
        place = FillSlide(project, composition, photo, page);
        placed.push_back(&composition.InsertChild(place, std::move(photo)));
        page = FindPageAtTime(KeepSlides(composition).pages, GetTimeSpan(*placed.back()).start) + 1;
    }
    if (!others.empty()) place = PlaceOnSlides(project, composition, others);
    for (size_t i = placed.size(); i-- > 0;) place = TakeOut(composition, *placed[i], photos[i], place);
    return place;
}

bool IsShortSound(const std::unique_ptr<MVObject>& object) {
    return IsSound(*object) && static_cast<double>(object->duration) <= kLongestSpeech;
}
bool IsSentence(const std::unique_ptr<MVObject>& object) { return IsShortSound(object) && !IsStereo(*object); }

// Sentences that are added together follow each other on the current slide, or on the first new one.
size_t PlaceWithSentences(MVProject& project, MVSourceComposition& composition,
                          std::span<std::unique_ptr<MVObject>> added, size_t sentences, std::optional<size_t> nextSlide,
                          bool areRecorded) {
    const std::span first = added.first(std::max<size_t>(added.size() - sentences, 1));
    size_t place = PlaceOnSlides(project, composition, first, nextSlide, areRecorded);
    std::vector<MVObject*> placed;
    for (auto& object : first) placed.push_back(&composition.InsertChild(place + placed.size(), std::move(object)));
    const auto photo = std::ranges::find_if_not(placed, [](const MVObject* each) { return IsSound(*each); });
    if (photo != placed.end()) composition.currentTime = (*photo)->GetStart();
    PlaceOnSlides(project, composition, added.subspan(first.size()), nextSlide, areRecorded);
    place = 0;
    for (size_t i = first.size(); i-- > 0;) place = TakeOut(composition, *placed[i], first[i], place);
    return place;
}

// Each new photo gets a page, which comes to that place in the row.
void AddPages(const MVSourceComposition& composition, const std::vector<MVObject*>& photos, size_t place,
              MVSlideArrangement& show) {
    std::vector<MVNewPage> pages;
    auto time = static_cast<double>(FindTimeForPages(composition));
    for (MVObject* const photo : photos) {
        const MVSlide slide{time, time + static_cast<double>(photo->duration)};
        MakeSlide(*photo, time, composition.GetAspect());
        show.pages.push_back({slide, {show.slides.size(), show.slides.size() + 1}, photo->Serial()});
        show.slides.push_back(slide);
        pages.push_back(show.Keep(show.pages.size() - 1));
        pages.back().isNewPhoto = true;
        time = slide.end;
    }
    show.row.insert(show.row.begin() + static_cast<ptrdiff_t>(place), pages.begin(), pages.end());
}

}  // namespace

size_t FindPlaceInRow(const MVSlideArrangement& show, std::optional<size_t> nextSlide) {
    if (!nextSlide) return show.row.size();
    const auto isNext = [&](const MVPage& page) {  // also if the photo before is still seen on its first slide
        const bool isSeenThen =
            page.fadeIn > 0 && page.slides.Has(*nextSlide) && show.slides[*nextSlide].start < page.seen + 1;
        return !page.goesOn && (isSeenThen || page.slides.first >= *nextSlide);
    };
    return static_cast<size_t>(std::ranges::find_if(show.pages, isNext) - show.pages.begin());
}

void MakeSlide(MVObject& picture, double start, double aspect) {
    picture.origin = RoundToInteger(start) - picture.inPoint;
    MVTransform& transform = picture.GetTransform();
    transform.GetPosition().AddKeyAtTime(static_cast<double>(picture.inPoint));
    const double scale = GetScaleOfSlide(picture, aspect);
    if (scale > 0) transform.GetScale().constant = {scale, scale};
}

double GetScaleOfSlide(const MVObject& picture, double aspect) {
    const MVRectangle bounds = picture.GetBoundsAtTime(0);
    return bounds.empty() ? 0 : std::min(aspect / bounds.width(), 1 / bounds.height());
}

double FindEndOfCaptions(const MVSourceComposition& composition, const MVPage& page,
                         const std::vector<MVObject*>& added) {
    const double fadeEnd = page.seen > page.start ? page.seen + kBesideFade : page.start;
    const double latest = std::min(fadeEnd, (page.start + page.end) / 2);
    double end = page.start;
    for (MVObject& object : composition.Objects()) {
        const MVTimeSpan span = GetTimeSpan(object);
        const bool isCaption = !IsPicture(object) && !IsNeverSeen(object) && std::ranges::count(added, &object) == 0;
        if (isCaption && span.start < page.start && span.end <= latest) end = std::max(end, span.end);
    }
    return end;
}

double GetFadeForCaptions(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page,
                          const std::vector<MVObject*>& added) {
    const bool mayLieBelow =
        std::ranges::all_of(added, [](const MVObject* object) { return MayLieBelowText(*object); });
    const auto coversFade = [&](const MVObject& object) {  // also if it would wait for its photo elsewhere
        return std::ranges::count(added, &object) == 0 && !IsNeverSeen(object) && !IsPicture(object) &&
               MayLieBelowText(object) == mayLieBelow && show.FindHome(object).first == page + 1 &&
               (GetWaitForFade(object) > 0 || IsBeforePhoto(composition, show.pages[page + 1], object));
    };
    const bool isCovered = page + 1 < show.pages.size() && std::ranges::any_of(composition.Objects(), coversFade);
    const MVObject* const photo = composition.FindObject(show.pages[page].photo);
    const bool isCutOff = photo && GetTimeSpan(*photo).end < show.pages[page].end + 1;  // it only fades elsewhere
    return isCovered || isCutOff ? 0 : show.GetFadeAfter(page);
}

void PutOnSlide(const MVEditorSession& session, const std::vector<MVObject*>& added) {
    const MVSourceComposition& composition = *session.GetComposition();
    const MVSlideArrangement show = session.showsStoryboard ? KeepSlides(composition) : MVSlideArrangement();
    if (show.pages.empty() || static_cast<double>(composition.currentTime) < std::floor(show.begin)) return;
    const size_t index = FindPageAtTime(show.pages, static_cast<double>(composition.currentTime));
    const MVPage& page = show.pages[index];
    // The end shows the moment before it.
    const auto now =
        static_cast<double>(composition.currentTime - (composition.currentTime == GetLastEnd(composition)));
    // Behind the last page, a long show is empty, and so is a page behind a film whose end was cut in the timeline.
    constexpr double kShortestGap = 1000;  // in milliseconds
    const double photoEnd = page.end - page.rest;
    MVTimeSpan span = FindPart(composition, show.slides, page, now);
    if (show.empty > 0 && now >= page.end) {
        span = {page.end, show.end};
    } else if (page.ShowsPhoto() && page.rest >= kShortestGap && now >= photoEnd) {
        span.start = photoEnd;
    } else if (page.ShowsPhoto() && now < photoEnd && IsPlayed(*composition.FindObject(page.photo))) {
        span.end = std::min(span.end, photoEnd);  // behind a clip, only its words go on
    }
    if (span.start == page.start) {
        const double captionsEnd = FindEndOfCaptions(composition, page, added);
        if (captionsEnd <= now) span.start = captionsEnd;  // users have to see what they add
    }
    if (page.ShowsPhoto() && span.end == page.end) span.end += GetFadeForCaptions(composition, show, index, added);
    const int64_t start = RoundToInteger(span.start), end = RoundToInteger(span.end);
    for (MVObject* const object : added) {
        SetTimeSpan(*object, start, std::min(start + object->duration, end));
        if (end == RoundToInteger(page.end)) show.LetSceneStay(composition, *object, index);
        if (span.start >= photoEnd)  // a slide of its own
            object->GetTransform().GetAnchor().AddKeyAtTime(static_cast<double>(object->inPoint));
    }
}

const MVObject* FindFrontOfPage(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page) {
    if (page >= show.pages.size()) return nullptr;
    const double end = show.pages[page].end - show.tolerance, fadeEnd = end + show.GetFadeAfter(page);
    const MVObject* front = nullptr;
    for (const MVObject* const each : composition.ListObjects()) {
        if (IsNeverSeen(*each)) continue;
        const bool isLater = GetTimeSpan(*each).start >= end;
        if (isLater || !front) front = isLater ? nullptr : each;
        // New ones needn't lie on a heading or logo over both photos, as on a bar.
        const bool isOverBoth = fadeEnd > end && GetTimeSpan(*each).end > fadeEnd + 2 * show.tolerance;
        const bool isLogo = IsPicture(*each) && !IsLargePicture(composition, *each);
        if (!isLater && !(isOverBoth && (isLogo || each->Type() == MVNodeType::TextObject))) break;
    }
    return front;
}

void ShowSlideOf(MVEditorSession& session, const MVObject& object) {
    const MVSourceComposition& composition = *session.GetComposition();
    const bool isThere = composition.IsObjectThere(object, composition.currentTime);
    if (!session.showsStoryboard || isThere || object.GetStart() >= composition.duration) return;
    session.GetPlayback().Stop();
    session.SetCurrentTime(FindSeenTime(composition, GetTimeSpan(object).start));
}

void AddPoses(const MVEditorSession& session, MVObject& object) {
    const MVSourceComposition& composition = *session.GetComposition();
    const MVSlideArrangement show = session.showsStoryboard ? KeepSlides(composition) : MVSlideArrangement();
    if (show.pages.empty()) return;
    const size_t shown = FindPageAtTime(show.pages, static_cast<double>(composition.currentTime));
    MVSlideRange drawn{shown, shown};
    while (drawn.last < show.pages.size() && !show.pages[drawn.last].HasPhoto()) ++drawn.last;
    while (drawn.Count() > 0 && drawn.first > 0 && !show.pages[drawn.first - 1].HasPhoto()) --drawn.first;
    if (drawn.Count() < 2) return;
    const MVTimeSpan time = show.GetTime(drawn);
    if (drawn.Count() < show.pages.size()) SetTimeSpan(object, RoundToInteger(time.start), RoundToInteger(time.end));
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = look.isState ? FindLook(object, look.id) : nullptr;
        if (!parameter) continue;
        for (const MVPage& page : show.GetPages(drawn)) {  // a pose within one would divide it
            const double start = page.start - static_cast<double>(object.origin);
            VisitParameter(*parameter, [=](auto& value) { value.AddKeyAtTime(start); });
        }
    }
    object.flags |= kHasPoses;
    UnmarkSlides(composition);  // an empty slide may have had its mark where the object isn't now
    show.MarkSlides(composition);
}

void LengthenSlide(MVProject& project, MVSourceComposition& composition, int64_t length) {
    MVSlideArrangement show = KeepSlides(composition);
    if (show.pages.empty()) return;
    const size_t current = FindPageAtTime(show.pages, static_cast<double>(composition.currentTime));
    const double longer = std::max(static_cast<double>(length), show.row[current].GetLength());
    if (HasLargePicture(composition, show.pages[current]) || longer == show.row[current].GetLength()) return;
    show.row[current].SetLength(longer);
    ArrangeObjects(project, composition, show);
}

std::vector<MVObject*> ListWithAttached(const MVEditorSession& session, MVObject& object) {
    const MVSourceComposition& composition = *session.GetComposition();
    std::vector<MVObject*> all = composition.CollectDescendants(object);
    const MVSlideArrangement show =
        session.showsStoryboard && !all.empty() ? KeepSlides(composition) : MVSlideArrangement();
    const size_t page = FindPageAtTime(show.pages, static_cast<double>(composition.currentTime));
    const auto isElsewhere = [&](const MVObject* each) {
        const MVSlideRange home = show.FindHome(*each);
        return home.Count() > 0 && !home.Has(page);
    };
    if (!isElsewhere(&object)) std::erase_if(all, isElsewhere);
    all.push_back(&object);
    return all;
}

double GetFirstSlideLength(const MVSourceComposition& composition, double shortest) {
    const auto duration = static_cast<double>(composition.duration);
    double length = shortest;
    for (MVObject& object : composition.Objects()) {
        const MVTimeSpan span = GetTimeSpan(object);
        if (IsSound(object)) {
            const bool areWords = object.flags & kIsWords || span.end < duration;  // music was cut off there
            if (areWords && span.GetLength() <= kLongestSpeech) length = std::max(length, span.end);
            continue;
        }
        for (MVAnimationBase* const parameter : CollectParameters(object)) {
            constexpr double kLastLook = 1000;  // in milliseconds
            for (const double time : parameter->CopyKeyTimes())
                length = std::max(length, std::min(static_cast<double>(object.origin) + time + kLastLook, duration));
        }
    }
    return length;
}

size_t PlaceOnSlides(MVProject& project, MVSourceComposition& composition, std::span<std::unique_ptr<MVObject>> added,
                     std::optional<size_t> nextSlide, bool areRecorded) {
    // Noises and melodies only begin a show together with its songs.
    const bool areShort = std::ranges::all_of(added, IsShortSound);
    const size_t sentences =
        areShort ? added.size() : std::ranges::stable_partition(added, std::not_fn(IsSentence)).size();
    if (sentences > 0 && added.size() > 1)
        return PlaceWithSentences(project, composition, added, sentences, nextSlide, areRecorded);
    const auto photoCount = static_cast<size_t>(std::ranges::count_if(added, IsSeen));
    const MVSlideRange white = nextSlide ? MVSlideRange() : FindSlidesToFill(composition, photoCount);
    if (white.Count() > 0) return FillSlides(project, composition, added, white);
    std::vector<MVObject*> songs, photos;
    for (const auto& object : added) (IsSound(*object) ? songs : photos).push_back(object.get());
    MVSlideArrangement show = ListOrMakeSlides(composition, !photos.empty());
    if (added.size() == 1 && songs.size() == 1 && PutWordsOnPage(composition, *songs[0], show, areRecorded))
        songs.clear();
    const size_t first = FindPlaceInRow(show, nextSlide);
    const MVObject* const others = FindPhotoBefore(composition, show, first);
    AddPages(composition, photos, first, show);
    size_t place = FindPlaceForPhoto(composition, others);
    // For a moment, they are among the other photos, which may fade into them.
    for (auto& object : added) {
        if (!IsSound(*object)) composition.InsertChild(place, std::move(object));
    }
    if (!show.row.empty()) ArrangeObjects(project, composition, show);
    if (!photos.empty()) place = 0;
    for (auto& object : added | std::views::reverse) {
        if (object) continue;
        place = TakeOut(composition, *photos.back(), object, place);
        photos.pop_back();
    }
    PlaceSongs(composition, songs);
    return place;
}

const MVObject* FindPhotoBefore(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page) {
    const double time = page < show.pages.size() ? show.pages[page].start : show.end;
    const MVObject* nearest = nullptr;
    const auto getDistance = [=](const MVObject& photo) {
        const MVTimeSpan span = GetTimeSpan(photo);
        return span.start < time ? std::max(time - span.end, 0.0) : span.start - time + 1;
    };
    const MVObject* inFront = nullptr;  // of a title over all slides, which new photos would hide there
    for (const MVObject& object : composition.Objects()) {
        if (show.pages.size() > 1 && !IsSound(object) && show.IsForWholeShow(object)) {
            if (nearest) inFront = std::exchange(nearest, nullptr);
            continue;
        }
        if (!IsPhoto(composition, object) && !IsLargePicture(composition, object)) continue;
        if (!nearest || getDistance(object) < getDistance(*nearest)) nearest = &object;
    }
    return nearest ? nearest : inFront;
}

MVSlideArrangement ListOrMakeSlides(MVSourceComposition& composition, bool addsPhotos) {
    MVSlideArrangement show = KeepSlides(composition, true);
    if (!show.slides.empty()) {
        // Nobody has chosen the length of a title that moves in a new composition, either.
        const auto isOwn = [](const MVPage& page) { return page.HasPhoto() || page.isDrawn; };
        const bool isNew = addsPhotos && composition.duration == kNewDuration &&
                           std::ranges::none_of(show.pages, isOwn) && FindStillEnd(composition) >= kNewDuration;
        if (isNew) {
            show.row.back().lengths.back() = GetFirstSlideLength(composition, 5000) - show.slides.back().start;
            show.empty = 0;
        }
        return show;
    }
    MVObject* first = nullptr;
    for (MVObject& object : composition.Objects()) {
        if (IsSound(object) || object.GetStart() >= composition.duration) continue;
        if (!first || object.GetStart() <= first->GetStart()) first = &object;
    }
    if (!first) return show;
    // Nobody has chosen the length of a new composition, or of an opening that lasts as long as its song.
    const auto lastsOn = [&](const MVObject& object) {
        return IsSound(object) && composition.duration > kNewDuration && object.GetEnd() >= composition.duration;
    };
    const bool isNew =
        composition.duration == kNewDuration || (addsPhotos && std::ranges::any_of(composition.Objects(), lastsOn));
    const double stillEnd = isNew ? FindStillEnd(composition) : 0;
    first->GetTransform().GetPosition().AddKeyAtTime(static_cast<double>(std::max(first->inPoint, -first->origin)));
    show = KeepSlides(composition, true);
    if (stillEnd > 0 || (isNew && composition.duration == kNewDuration)) show.empty = 0;
    if (isNew && show.row.size() == 1) {
        int64_t end = RoundToInteger(stillEnd);
        for (const MVObject& object : composition.Objects()) {  // a nested composition may be shorter than the show
            if (stillEnd == 0 && !IsSound(object)) end = std::max(end, std::min(object.GetEnd(), composition.duration));
        }
        show.slides[0].end = show.pages[0].end = static_cast<double>(end);
        show.row[0].lengths = {stillEnd >= kNewDuration ? GetFirstSlideLength(composition, 5000)
                                                        : show.pages[0].GetLength()};
    }
    return show;
}

int64_t FindTimeForPages(const MVSourceComposition& composition) {
    int64_t end = composition.duration;
    for (const MVObject& object : composition.Objects()) end = std::max(end, object.GetEnd());
    return end + 10'000;
}
