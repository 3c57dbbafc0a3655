#include "editor/slides/slide_pages.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_pictures.h"
#include "editor/slides/slide_scenes.h"
#include "model/time_math.h"

namespace {

// True if it has rested until then, and moves while the slide lasts, and perhaps while the next photo fades in.
bool LeavesOn(MVObject& object, const MVSlide& slide) {
    if (GetTimeSpan(object).end < slide.end - 1) return false;
    const auto leaves = [start = slide.start - static_cast<double>(object.origin)](const auto& value) {
        const auto keys = value.Keys();
        const size_t last = keys.size() - 1;
        return keys.size() > 1 && std::abs(keys[last - 1].time - start) < 1 &&
               !(keys[last].value == keys[last - 1].value) &&
               (last == 1 || keys[last - 2].value == keys[last - 1].value);
    };
    return std::ranges::any_of(kSlideLooks, [&](const MVSlideLook& look) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        return parameter && VisitParameter(*parameter, leaves);
    });
}

// In or out
bool DoesAnythingFade(const MVSourceComposition& composition, const MVTimeSpan& slide) {
    const double least = std::min(kBesideFade, slide.GetLength() / 2);
    return std::ranges::any_of(composition.Objects(), [&](MVObject& object) {
        const MVTimeSpan span = GetTimeSpan(object);
        return GetSharedTime({span.start, GetSeenTime(object)}, slide) > least ||
               GetSharedTime({span.end - GetFadeOut(object), span.end}, slide) > least || LeavesOn(object, slide);
    });
}

// Which slides begin with more than a fade, on which something that was drawn or typed gets another pose, and which
// were made without a photo
struct Marks {
    std::vector<bool> isPage, isPose, isDrawn;
    std::vector<MVTimeSpan> changing;  // when there is what changes there, but neither comes nor goes
};

Marks FindMarks(const MVSourceComposition& composition, const std::vector<MVSlide>& slides) {
    const std::vector<bool> none(slides.size());
    Marks marks{none, none, none, std::vector<MVTimeSpan>(slides.size(), {HUGE_VAL, -HUGE_VAL})};
    VisitSlideKeys(composition, [&](MVObject& object, MVPropertyId look, const MVKey& key, double time) {
        const auto found = std::ranges::lower_bound(slides, time - kTolerance, {}, &MVSlide::start);
        if (found == slides.end() || !IsSame(found->start, time)) return;
        const auto slide = static_cast<size_t>(found - slides.begin());
        if (key.flags & kBeginsDrawnPage) marks.isDrawn[slide] = true;
        const MVTimeSpan span = GetTimeSpan(object);
        const bool mayBegin = object.flags & kHasPoses || look == MVPropertyId::Anchor;
        const bool isWithin = !mayBegin && time > span.start + 1 && time < span.end - 1;
        // A logo over several slides may fade on one of them.
        const MVTimeSpan own = look == MVPropertyId::Opacity ? MVTimeSpan{time, time + 1} : span;
        MVTimeSpan& changing = marks.changing[slide];
        changing = isWithin ? MVTimeSpan{std::min(changing.start, own.start), std::max(changing.end, own.end)}
                            : MVTimeSpan{-HUGE_VAL, HUGE_VAL};
        const double lastFrame = span.end - std::min(GetSlideTolerance(composition), span.GetLength() / 2);
        const bool isAtEnd = time > lastFrame && !(key.flags & kBeginsAnySlide);
        if (look == MVPropertyId::Opacity || isAtEnd) return;
        marks.isPage[slide] = true;
        // Photos may zoom, and what lies on them may fly in and grow. That isn't another slide.
        const bool isCopied = object.flags & kHasPoses;
        if (isCopied ? HasPose(object, time) : !IsPicture(object) && CountStateKeys(object, time) == 3)
            marks.isPose[slide] = true;
    });
    return marks;
}

// True if something that has come since the start of the scene is still seen after that time.
bool ShowsMore(const MVSourceComposition& composition, const MVScene& scene, double time) {
    const double tolerance = GetSlideTolerance(composition);
    return std::ranges::any_of(composition.Objects(), [&](const MVObject& object) {
        const MVTimeSpan span = GetTimeSpan(object);
        const bool isInShow = object.GetStart() < composition.duration;
        return !IsNeverSeen(object) && isInShow && span.start > scene.start - tolerance && span.end > time + tolerance;
    });
}

// True if anything is seen before and after that time.
bool GoesOn(const MVSourceComposition& composition, double time) {
    const double tolerance = GetSlideTolerance(composition);
    return std::ranges::any_of(composition.Objects(), [&](const MVObject& object) {
        const MVTimeSpan span = GetTimeSpan(object);
        return !IsNeverSeen(object) && span.start < time - tolerance && span.end > time + tolerance;
    });
}

// True if only what came with the last of these pages changes then: it was animated in the timeline after that page
// was drawn.
bool IsPartOfDrawnPage(const MVTimeSpan& changing, const std::vector<MVPage>& pages, double tolerance) {
    return !pages.empty() && pages.back().isDrawn && changing.GetLength() > 0 &&
           changing.start > pages.back().start - tolerance;
}

// Divides the slides into pages. For each scene, `firstPages` gets the one with which it begins.
std::vector<MVPage> DivideSlides(const MVSourceComposition& composition, const std::vector<MVSlide>& slides,
                                 const std::vector<MVScene>& scenes, std::vector<size_t>& firstPages) {
    const Marks marks = FindMarks(composition, slides);
    const bool haveParts = std::ranges::count(marks.isDrawn, true) > 1 || HasDrawnSlides(composition);
    std::vector<MVPage> pages;
    for (size_t i = 0; i < slides.size(); ++i) {
        const double start = slides[i].start;
        const size_t next = firstPages.size();
        const MVScene* const last = next > 0 ? &scenes[next - 1] : nullptr;
        const bool beginsScene = next < scenes.size() && scenes[next].BeginsWith(slides[i]);
        // Without a scene. The last frame of a photo may have a key.
        const double slack = std::min(GetSlideTolerance(composition), slides[i].GetLength() / 2);
        // So is a slide behind all that is left of the last photo: it may show what lies over all slides.
        const bool isWhite =
            last && last->hasLostPhoto && next == scenes.size() && !ShowsMore(composition, *last, start);
        // A title is one page, whatever moves there, but a drawn film has a page for each slide.
        constexpr double kLongestTitle = 20'000;  // in milliseconds
        const bool isFilm = last && !last->isPhoto && !last->hasLostPhoto && last->GetLength() > kLongestTitle;
        const bool isAlone = !last || last->end < start + slack || isWhite || isFilm;
        const bool isBehindPhoto = last && !last->hasLostPhoto && std::abs(start - last->end) < 1;
        // A photo that fades out may end over a drawn page, which goes on. The time behind the last photo is a page.
        const bool goesOn = isBehindPhoto && pages.back().isDrawn && GoesOn(composition, start);
        const bool isBehind = isBehindPhoto && next == scenes.size();
        const bool isPart = haveParts && IsPartOfDrawnPage(marks.changing[i], pages, GetSlideTolerance(composition));
        const bool isDrawn = !isPart && (scenes.empty() || (isAlone && marks.isPage[i]));
        const bool beginsPage =
            pages.empty() || beginsScene || marks.isDrawn[i] || marks.isPose[i] || (!goesOn && (isBehind || isDrawn));
        if (beginsScene) firstPages.push_back(pages.size());
        if (beginsPage) {
            pages.push_back({slides[i], {i, i}});
            pages.back().isDrawn = marks.isDrawn[i];
            pages.back().seen = start;  // without a fade
        }
        pages.back().slides.last = i + 1;
        pages.back().end = slides[i].end;
    }
    return pages;
}

// How much of a clip's end is only seen while the next photo or title comes in over it, or while it fades out itself
double FindLentEnd(const MVScene& clip, const MVScene& next) {
    if (!IsPlayed(*clip.object)) return 0;
    const double seen = GetSeenTime(*next.object) + GetEntrance(*next.object, clip.end - next.start);
    const bool isHidden = next.isPhoto && clip.end >= seen + kBesideFade && !HasFadedOut(*clip.object);
    const auto end = static_cast<double>(clip.object->origin + clip.object->GetFullDuration());
    return isHidden ? 0 : std::max(std::min(end, clip.end) - next.start, 0.0);
}

// `next` is null if the photo ends with its last page.
void FindFades(const MVSourceComposition& composition, const MVScene& photo, const MVScene* next, MVPage* first,
               MVPage* last) {
    first->seen = std::max(first->seen, GetSeenTime(*photo.object) + GetEntrance(*photo.object));
    if (first->fadeIn == 0 && FadesOverLast(*photo.object)) first->fadeIn = GetFadeIn(*photo.object);
    if (first->fadeIn == 0) first->fadeIn = GetEntrance(*photo.object);
    if (!next) {
        const bool isCutByEnd = last->end > static_cast<double>(composition.duration) - 1;  // the rest is no fade
        last->fadeOut = std::max(isCutByEnd ? 0 : photo.end - last->end, GetCutFadeOut(*photo.object));
        return;
    }
    // A title may reach over the next photo for less than its fade.
    const double fadeIn = photo.isPhoto || !next->isPhoto ? 0 : GetFadeIn(*next->object);
    const double both = std::max(photo.end - next->start, fadeIn);
    // Where both change, the later one may only do so together with the other one for now, and through white elsewhere.
    const bool isThroughWhite = FadesOverNext(*photo.object) && FadesAlone(*next->object);
    const bool isLaterInFront = IsLaterInFront(composition, *photo.object, *next->object) && !isThroughWhite;
    MVPage& nextPage = last[1];
    if (!isLaterInFront || HasFadedOut(*photo.object)) last->fadeOut = both;
    if (isLaterInFront) {
        nextPage.fadeIn = both;
        nextPage.seen = next->start + GetEntrance(*next->object, both);
    } else {
        nextPage.seen = photo.end;
    }
    last->lentEnd = FindLentEnd(photo, *next);
    nextPage.standsStill = !ComesIn(*next->object, both);
}

// Gives the scene's photo to its pages, the first ones of `pages`. `next` is null for the last scene.
void SetPhoto(const MVSourceComposition& composition, const MVScene& scene, const MVScene* next,
              std::span<MVPage> pages) {
    const double tolerance = GetSlideTolerance(composition);
    if (next && scene.end <= next->start + tolerance) next = nullptr;
    const double end = next ? next->start : scene.end;
    MVPage *const first = &pages.front(), *last = first;
    const bool isTitle = !scene.hasLostPhoto && !scene.isPhoto;
    // What comes after a page that has lost its photo may be a page of its own. So is a drawn slide, though a photo may
    // fade out over it.
    const auto isOn = [&](const MVPage& page) {
        return page.start < end - (page.isDrawn ? page.GetLength() / 2 : tolerance);
    };
    while (!scene.hasLostPhoto && last != &pages.back() && isOn(last[1])) ++last;
    for (MVPage* page = first; page <= last; ++page) {
        page->isDrawn &= isTitle && !scene.object->isSketch;
        if (page->isDrawn) continue;  // titles come and go there
        page->hasLostPhoto = scene.hasLostPhoto;
        if (scene.hasLostPhoto) page->lostPhoto = FindLostPhoto(*scene.object)->flags >> kMarkShift & kPhotoMark;
        page->photo = scene.hasLostPhoto ? 0 : scene.object->Serial();
        page->goesOn = page != first && !isTitle;
        page->isTitle = isTitle;
    }
    last->rest = std::max(last->end - end, 0.0);
    const bool isNextTitle = next && !next->hasLostPhoto && !next->isPhoto;
    if (!scene.hasLostPhoto && !(isTitle && isNextTitle)) FindFades(composition, scene, next, first, last);
}

// In the timeline, the show may have got much longer than its last drawing. A logo that was added there may last as
// long.
double FindEmptyRest(const MVSourceComposition& composition, const MVTimeSpan& page) {
    constexpr double kShortestRest = 10'000;  // in milliseconds; what is there may also be shorter than its slide
    constexpr double kEmptyPage = 5000;       // nothing tells how long a white page was
    const double earliest = page.start + GetSlideTolerance(composition);
    const bool isForSong = LastsForSong(composition);
    double seen = page.start, drawn = page.start;
    for (const MVObject& object : composition.Objects()) {
        const MVTimeSpan span = GetTimeSpan(object);
        if (IsNeverSeen(object) || GetSharedTime(span, page) <= 0) continue;
        const double end = std::min(span.end, page.end);
        seen = std::max(seen, end);
        const bool isDrawn = !IsPicture(object) && object.flags & kHasPoses;
        if (isDrawn || span.start >= page.start) drawn = std::max(drawn, end);
    }
    if (drawn > earliest) seen = drawn;
    if (seen <= earliest && !isForSong) return 0;  // a white slide is as long as the one of which it was a copy
    if (seen <= earliest) seen = page.start + kEmptyPage;
    const double rest = page.end - seen;
    return rest >= (isForSong ? 0 : kShortestRest) ? rest : 0;
}

// True for the only photo if it is there on all slides.
bool HasBackground(const MVSourceComposition& composition, const std::vector<MVScene>& scenes,
                   const std::vector<MVSlide>& slides) {
    const double tolerance = GetSlideTolerance(composition);
    return scenes.size() == 1 && !scenes[0].hasLostPhoto && !RemembersPhoto(*scenes[0].object) &&
           !(IsPlayed(*scenes[0].object) && HasOnlyFades(composition)) &&
           scenes[0].start < slides.front().start + tolerance && scenes[0].end > slides.back().start + tolerance;
}

}  // namespace

bool HasOwnPose(MVObject& object, const MVPage& page) {
    if (!HasPose(object, page.start)) return false;
    if (object.flags & kHasPoses) return true;
    const MVKey* const mark = FindLostPhoto(object);  // a title may have been deleted there before
    if (mark && IsSame(mark->time + static_cast<double>(object.origin), page.start)) return true;
    const auto keys = object.GetTransform().GetPosition().Keys();
    const auto isMoved = [&](const auto& key) { return key.value != keys.front().value; };
    return std::ranges::any_of(keys, isMoved);
}

bool HasDrawnSlides(const MVSourceComposition& composition) {
    return std::ranges::any_of(composition.Objects(),
                               [](const MVObject& object) { return !IsPicture(object) && object.flags & kHasPoses; });
}

// A photo may be shown in parts, such as its details. The last one gets longer or shorter, unless it is only there for
// a moment: words for others stay with these. A clip always goes on, or stands still, at its end. What fades in or out
// does so for as long as before.
void SetMainSlide(const MVSourceComposition& composition, const std::vector<MVSlide>& slides, MVPage& page) {
    MVObject* const photo = composition.FindObject(page.photo);
    const bool isClip = photo && IsPlayed(*photo);
    const auto beginsPart = [&](size_t slide) {
        return !photo || (!isClip && CountStateKeys(*photo, slides[slide].start) > 0);
    };
    std::vector<MVSlideRange> parts;  // since it has faded in
    for (size_t i = page.slides.first; i < page.slides.last; ++i) {
        if (slides[i].start <= page.seen - kBesideFade) continue;
        if (parts.empty() || beginsPart(i)) parts.push_back({i, i});
        parts.back().last = i + 1;
    }
    const auto getLength = [&](const MVSlideRange& part) {
        return slides[part.last - 1].end - slides[part.first].start;
    };
    MVSlideRange own;  // the part that gets longer
    double length = 0, least = 0;
    for (const MVSlideRange& part : parts) {
        if (2 * getLength(part) < length) continue;
        own = part;
        least = std::exchange(length, getLength(part)) / 2;
    }
    if (own.Count() == 0) return;
    size_t main = own.last - 1;
    while (main > own.first && DoesAnythingFade(composition, slides[main])) --main;
    page.main = main - page.slides.first;
    if (least > 0) page.shortestMain = std::max(least - (getLength(own) - slides[main].GetLength()), 1.0);
}

std::vector<MVPage> ListPages(const MVSourceComposition& composition, const std::vector<MVSlide>& slides, bool isPart) {
    std::vector<MVScene> scenes = ListScenes(composition, slides);
    if (!isPart && HasBackground(composition, scenes, slides)) scenes.clear();
    std::vector<size_t> firstPages;
    std::vector<MVPage> pages = DivideSlides(composition, slides, scenes, firstPages);
    for (size_t i = 0; i < firstPages.size(); ++i) {
        const MVScene* const next = i + 1 < firstPages.size() ? &scenes[i + 1] : nullptr;
        const size_t first = firstPages[i];
        MVScene scene = scenes[i];
        if (next && scene.goesOn) scene.end = std::max(scene.end, GetTimeSpan(*scene.object).end);
        SetPhoto(composition, scene, next, std::span(pages).subspan(first));
        if (first == 0 || !scenes[i].isPhoto) continue;
        MVPage& page = pages[first];
        const MVPage& before = pages[first - 1];
        page.cut = std::clamp<double>(scenes[i].object->inPoint, 0, before.rest);
    }
    if (!pages.empty() && !pages.back().photo) pages.back().rest = FindEmptyRest(composition, pages.back());
    // The first photo had nothing yet over which it could fade in.
    const bool isUsual = std::ranges::any_of(pages, [](const MVPage& page) { return page.fadeIn > 0; });
    MVObject* const first = isUsual ? composition.FindObject(pages[0].photo) : nullptr;
    if (first && !FadesAlone(*first)) pages[0].fadeIn = std::max(GetFadeIn(*first), GetEntrance(*first));
    for (MVPage& page : pages) SetMainSlide(composition, slides, page);
    return pages;
}

size_t FindPageAtTime(const std::vector<MVPage>& pages, double milliseconds) {
    const auto start = [](const MVPage& page) { return std::floor(page.start); };
    const auto after = std::ranges::upper_bound(pages, milliseconds, {}, start);
    return after == pages.begin() ? 0 : static_cast<size_t>(after - pages.begin()) - 1;
}

MVTimeSpan FindPart(const MVSourceComposition& composition, const std::vector<MVSlide>& slides, const MVPage& page,
                    double milliseconds) {
    constexpr double kShortestPart = 4000;  // in milliseconds
    MVObject* const photo = page.ShowsPhoto() ? composition.FindObject(page.photo) : nullptr;
    if (!photo) return page;
    std::vector<MVTimeSpan> parts;  // each begins where the photo gets another place or size, and not where it fades
    size_t poses = 0;               // it may keep its size on some of them
    for (const MVSlide& slide : std::span(slides).subspan(page.slides.first, page.slides.Count())) {
        const size_t keys = CountStateKeys(*photo, slide.start);
        if (parts.empty() || keys > 0) parts.push_back(slide);
        parts.back().end = slide.end;
        poses += keys > 1;
    }
    const auto isPart = [](const MVTimeSpan& part) { return part.GetLength() >= kShortestPart; };
    if (poses < 2 || !std::ranges::all_of(parts, isPart)) return page;
    return parts[FindSlideAtTime(parts, milliseconds)];
}

bool IsBehindLastPage(const MVSourceComposition& composition, const std::vector<MVPage>& pages, double milliseconds) {
    const auto end = static_cast<double>(composition.duration);
    return milliseconds > (pages.empty() ? end : pages.back().end - pages.back().rest) - 1;  // the sum of lengths
}

std::vector<MVSlideRange> GroupSlides(const std::vector<MVPage>& pages) {
    std::vector<MVSlideRange> groups;
    for (const MVPage& page : pages) groups.resize(page.slides.last, page.slides);
    return groups;
}

bool IsBeforePhoto(const MVSourceComposition& composition, const MVPage& page, const MVObject& caption) {
    MVObject* const photo = composition.FindObject(page.photo);
    double fade = photo ? std::max(GetFadeIn(*photo), GetEntrance(*photo)) : 0;
    if (fade == 0 && !page.standsStill) fade = page.fadeIn;  // a mask that opens, for example
    const double slack = std::max(std::min(kBesideFade, fade / 2), GetSlideTolerance(composition));  // set by eye
    return GetTimeSpan(caption).start < page.start + fade - slack && GetWaitForFade(caption) == 0;
}

void RememberPages(const MVSourceComposition& composition, const std::vector<MVPage>& pages) {
    for (const MVPage& page : pages) {
        const bool isFirst = &page == &pages[0];
        MVObject* const photo = composition.FindObject(page.photo);
        MVObject* const last = isFirst || page.goesOn ? nullptr : composition.FindObject((&page)[-1].photo);
        // Where both change, either of them may only do so for now, together with the other one.
        if (last && page.fadeIn == 0) RememberFadeOut(*last, (&page)[-1].fadeOut > 0 && HasFadedOut(*last));
        if (!photo) continue;
        if (IsPicture(*photo)) SetSlideKeys(*photo, page.start, page.seen, GetSlideTolerance(composition));
        const bool fadesAlone = isFirst || page.fadeIn == 0;  // the latter behind a hard cut, or white
        RememberFade(*photo, fadesAlone, page.fadeIn);
        for (MVObject* const other : ListBeside(composition, *photo)) RememberFade(*other, fadesAlone, page.fadeIn);
        if (last && page.fadeIn > 0 && GetEntrance(*photo) > 0) RememberWayOut(*last, page.start);
    }
}

void RememberDrawnPages(const MVSourceComposition& composition, const std::vector<double>& starts) {
    const bool hasPictures = std::ranges::any_of(composition.Objects(), IsPicture);
    VisitSlideKeys(composition, [&](MVObject& object, MVPropertyId look, MVKey& key, double time) {
        const auto found = std::ranges::lower_bound(starts, time - 0.5);  // they may lie between two milliseconds
        // A drawing that fades begins no page of its own when photos are there.
        const bool isFade = hasPictures && look == MVPropertyId::Opacity && !IsPicture(object);
        // A zoom ends with its photo. What marks an empty slide behind that is a key of the anchor.
        const bool isEnd = IsPicture(object) && look != MVPropertyId::Anchor && IsSame(GetTimeSpan(object).end, time);
        const bool isFirst = !isFade && !isEnd && found != starts.end() && *found < time + 0.5;
        key.flags = isFirst ? key.flags | kBeginsDrawnPage : key.flags & ~uint64_t{kBeginsDrawnPage};
    });
}

void MarkLostPhoto(MVObject& remaining, const MVPage& page, bool wasInFront) {
    const double time = page.start - static_cast<double>(remaining.origin);
    MVPointParameter& anchor = remaining.GetTransform().GetAnchor();
    const MVKey* const before = anchor.FindKeyAtTime(time);
    if (before && before->flags & kLostPhoto) return;
    ForgetLostPhoto(remaining);  // that of a later page, which is now part of this one
    const uint64_t photo = page.photo ? GetPhotoMark(page.photo) : page.lostPhoto;
    uint64_t& flags = anchor.AddKeyAtTime(time).flags;
    flags = (flags & ~kWasInFront) | kLostPhoto | (wasInFront ? kWasInFront : 0) | photo << kMarkShift;
}

bool HasLostPhoto(const MVSourceComposition& composition, int64_t time) {
    const std::vector<MVPage> pages = ListPages(composition, ListSlides(composition));
    return time < composition.duration && !pages.empty() &&
           pages[FindPageAtTime(pages, static_cast<double>(time))].hasLostPhoto;
}

bool ForgetLostPhoto(MVObject& remaining, bool isNew) {
    MVPointParameter& anchor = remaining.GetTransform().GetAnchor();
    const MVKey* const mark = FindLostPhoto(remaining);
    if (!mark) return isNew;
    const bool wasInFront = mark->flags & kWasInFront;
    anchor.RemoveKey(*mark);
    return wasInFront;
}
