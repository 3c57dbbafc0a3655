#include "editor/commands/slide_pasted_objects.h"

#include <algorithm>
#include <cmath>

#include "editor/commands/slide_fades.h"
#include "editor/commands/slide_keys.h"
#include "editor/commands/slide_music.h"
#include "editor/commands/slide_objects.h"
#include "model/time_math.h"

namespace {

// Several objects keep their order, as in a countdown: on a shorter page, they come and go faster, at this pace. None
// for a single one, or if they went on behind their page.
std::optional<double> FindCommonPace(const std::vector<MVObject*>& objects, const MVTimeSpan& source,
                                     const MVTimeSpan& page, double tolerance) {
    double seen = 0;  // how much of the page they need
    int count = 0;
    for (const MVObject* const object : objects) {
        if (IsSound(*object) || object->flags & kFilledPage) continue;
        seen = std::max(seen, GetTimeSpan(*object).end - source.start);
        ++count;
    }
    if (count < 2 || seen >= source.GetLength() + tolerance) return {};
    return std::min(page.GetLength() / seen, 1.0);
}

std::vector<MVObject*> ListPastedSongs(const MVSourceComposition& composition, const MVSlideArrangement& show) {
    std::vector<MVObject*> songs;
    for (const MVMusic& music : ListMusic(composition, show)) {
        if (!music.isWords) std::ranges::copy_if(music.sounds, std::back_inserter(songs), &MVObject::selected);
    }
    return songs;
}

// Unlike a caption that fades in, a figure with poses keeps its time. A single key may only have begun a slide.
bool HasKeysOfPoses(MVObject& object) {
    return std::ranges::any_of(kSlideLooks, [&](const MVSlideLook& look) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        return look.id != MVPropertyId::Opacity && parameter && parameter->KeyList().size() > 1;
    });
}

// What lay on drawn slides is an ordinary caption on a photo, where its only pose, or its mark, would begin a page.
void LeaveDrawnSlides(MVObject& object) {
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        if (!parameter || parameter->KeyList().size() != 1) continue;
        if (!(object.flags & kHasPoses || parameter->KeyList()[0].flags & kBeginsDrawnPage)) continue;
        VisitParameter(*parameter, [&](auto& value) { value.DropKeys(static_cast<double>(object.inPoint)); });
    }
    if (!HasSlideKeys(object)) object.flags &= ~kHasPoses;
}

double GetStartOfFirst(const std::vector<MVObject*>& objects) {
    return objects.empty() ? 0 : GetTimeSpan(**std::ranges::min_element(objects, {}, &MVObject::GetStart)).start;
}

// A group whose objects come and go at different times does the same on that page, faster or slower.
void FitGroup(const std::vector<MVObject*>& objects, const MVTimeSpan& page) {
    MVTimeSpan all{HUGE_VAL, -HUGE_VAL};
    bool isOneTime = true;
    for (const MVObject* const object : objects) {
        if (IsSound(*object) || IsNeverSeen(*object)) continue;
        const MVTimeSpan span = GetTimeSpan(*object);
        isOneTime &= all.end < 0 || span == all;
        all = {std::min(all.start, span.start), std::max(all.end, span.end)};
    }
    if (isOneTime) return FillPage(objects, page);
    const double pace = page.GetLength() / all.GetLength();
    for (MVObject* const object : objects) {
        if (IsSound(*object)) continue;
        const auto start = static_cast<double>(object->inPoint);
        for (MVAnimationBase* const parameter : CollectParameters(*object)) {
            VisitParameter(*parameter, [=](auto& value) {
                for (auto& key : value.Keys()) {
                    key.time = start + std::round((key.time - start) * pace);
                    key.previous.time *= pace;
                    key.next.time *= pace;
                }
            });
        }
        const MVTimeSpan span = GetTimeSpan(*object);
        const double newStart = page.start + (span.start - all.start) * pace;
        SetTimeSpan(*object, RoundToInteger(newStart), RoundToInteger(newStart + span.GetLength() * pace));
    }
}

// The slides among which the objects were copied. The first one begins with the film. A film without any is one, and so
// is their time if it isn't known.
MVSlideArrangement ListSlidesOf(const MVSourceComposition* film, const std::vector<MVObject*>& objects) {
    MVSlideArrangement show = film ? KeepSlides(*film) : MVSlideArrangement();
    if (!show.pages.empty()) {
        show.pages[0].start = show.slides[0].start = 0;
        return show;
    }
    MVPage& page = show.pages.emplace_back();
    page.start = film ? 0 : GetStartOfFirst(objects);
    page.end = film ? static_cast<double>(film->duration) : HUGE_VAL;
    page.slides = {0, 1};
    show.slides = {MVSlide{page}};
    return show;
}

}  // namespace

void FillPage(const std::vector<MVObject*>& objects, const MVTimeSpan& page) {
    for (MVObject* const object : objects) {
        if (IsSound(*object)) continue;
        for (const MVSlideLook& look : kSlideLooks) {  // poses of other slides would make some here
            MVAnimationBase* const parameter = object->flags & kHasPoses ? FindLook(*object, look.id) : nullptr;
            const auto start = static_cast<double>(object->inPoint);
            if (parameter && parameter->HasKeys())
                VisitParameter(*parameter, [=](auto& value) { value.DropKeys(start); });
        }
        object->origin = RoundToInteger(page.start) - object->inPoint;
        SetEnd(*object, RoundToInteger(page.end));
    }
}

void MoveToPage(const MVSourceComposition& composition, std::vector<MVObject*> objects, const MVSlideArrangement& show,
                size_t place, const MVSourceComposition* film) {
    const bool isFromOther = film != &composition;
    const MVSlideArrangement other = isFromOther ? ListSlidesOf(film, objects) : MVSlideArrangement();
    const MVSlideArrangement& from = isFromOther ? other : show;
    const auto findOwnPart = [&](size_t index, double time) {
        return film ? FindPart(*film, from.slides, from.pages[index], time) : MVTimeSpan(from.pages[index]);
    };
    const auto getFadeAfter = [](const MVSlideArrangement& all, const MVTimeSpan& part, size_t index) {
        return part.end < all.pages[index].end ? 0 : all.GetFadeAfter(index);
    };
    const MVTimeSpan page =
        FindPart(composition, show.slides, show.pages[place], static_cast<double>(composition.currentTime));
    const double fade = getFadeAfter(show, page, place) > 0 ? GetFadeForCaptions(composition, show, place, objects) : 0;
    const auto isThere = [&](const MVObject* object) {
        if (isFromOther) return false;
        const MVTimeSpan span = GetTimeSpan(*object);
        const MVSlideRange home = show.FindHome(span);
        const bool isParent = object->Type() == MVNodeType::NullObject;  // lasts for the whole show
        const bool isOnPart = page == show.pages[place] || GetSharedTime(span, page) > show.tolerance;
        const bool isHere = isOnPart && (IsSound(*object) ? home.first == place : home.Has(place));
        return isHere && !isParent && !(object->flags & kFilledPage);
    };
    const auto isOnSeveral = [&](const MVObject* object) {
        return !IsNeverSeen(*object) && from.FindHome(GetTimeSpan(*object)).Count() > 1;
    };
    const auto isAlone = [&](const MVObject* object) { return isOnSeveral(object) && !(object->flags & kWasInShow); };
    const auto mayFill = [&](const MVObject* object) { return IsNeverSeen(*object) || isAlone(object); };
    const auto wasInShow = [](const MVObject* object) { return object->flags & kWasInShow; };
    const bool isGroup = isFromOther && std::ranges::none_of(objects, wasInShow);
    if (std::ranges::any_of(objects, isAlone) && (isGroup || std::ranges::all_of(objects, mayFill))) {
        FitGroup(objects, page);  // their parents, too, but no sounds
        std::erase_if(objects, [](const MVObject* object) { return !IsSound(*object); });
    }
    std::erase_if(objects, [&](const MVObject* object) { return isOnSeveral(object) && isThere(object); });
    if (objects.empty() || std::ranges::any_of(objects, isThere)) return;

    const double first = GetStartOfFirst(objects) + show.tolerance;
    const size_t sourcePage = FindPageAtTime(from.pages, first);
    MVTimeSpan source = findOwnPart(sourcePage, first);
    double pageStart = page.start;
    const double seen = from.pages[sourcePage].seen;
    const bool fadedIn = seen > from.pages[sourcePage].start + show.tolerance;
    if (seen > source.start + show.tolerance && seen <= first) {  // they came when their photo had faded in
        source.start = first - seen < kBesideFade ? first - show.tolerance : seen;
        pageStart = std::clamp(show.pages[place].seen, page.start, (page.start + page.end) / 2);
    } else if (show.pages[place].ShowsPhoto() && page.start == show.pages[place].start &&
               std::ranges::none_of(objects, [](MVObject* object) { return HasKeysOfPoses(*object); })) {
        pageStart = FindEndOfCaptions(composition, show.pages[place], objects);
    }
    const double room = page.end - pageStart;
    const std::optional<double> commonPace =
        FindCommonPace(objects, source, {pageStart, page.end + fade}, show.tolerance);
    const std::vector<MVObject*> songs = ListPastedSongs(composition, show);
    const double firstSong = GetStartOfFirst(songs), pace = commonPace.value_or(1);
    for (MVObject* const object : objects) {
        const MVTimeSpan span = GetTimeSpan(*object);
        const bool fills = object->flags & kFilledPage, isSound = IsSound(*object);
        double distance = (span.start - source.start) * pace;
        // A single one begins in the first half if it wouldn't fit otherwise.
        if (!commonPace || isSound) distance = std::min(distance, std::max(room - span.GetLength(), room / 2));
        // What has waited for the fade of its photo doesn't wait once more behind the captions that are there until
        // then.
        const bool hasWaited = !isSound && fadedIn && std::abs(span.start - seen) < kBesideFade;
        if (hasWaited) distance = std::min(distance, std::max(show.pages[place].seen - pageStart, 0.0));
        if (fills) distance = 0;
        if (std::ranges::count(songs, object) > 0) distance = span.start - firstSong;
        const double start = pageStart + distance;
        object->origin = RoundToInteger(start) - object->inPoint;
        if (isSound) continue;
        const MVSlideRange home = from.FindHome(span);
        double end = start + span.GetLength() * pace;
        if (fills || home.Count() == 1) {
            const MVTimeSpan own = findOwnPart(home.first, span.start + show.tolerance);  // may be from another page
            const double ownEnd = own.end + getFadeAfter(from, own, home.first);
            const bool endedWithPage = span.end > own.end - show.tolerance && span.end < ownEnd + kBesideFade;
            const bool endsWithPage = (fills || endedWithPage) && !IsPlayedToItsEnd(*object);
            end = endsWithPage ? page.end + fade : std::min(end, page.end + fade);
            if (object->GetSourceDuration() > 0)
                end = std::min(end, static_cast<double>(object->origin + object->GetFullDuration()));
        }
        if (end != start + span.GetLength()) SetEnd(*object, RoundToInteger(end));
        if (show.pages[place].ShowsPhoto()) LeaveDrawnSlides(*object);
    }
}
