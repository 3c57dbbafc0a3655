#include "editor/slides/slide_paste.h"

#include <algorithm>
#include <utility>

#include "editor/commands/composition_commands.h"
#include "editor/slides/slide_answers.h"
#include "editor/slides/slide_drawings.h"
#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_keys.h"
#include "editor/slides/slide_lowered_music.h"
#include "editor/slides/slide_music.h"
#include "editor/slides/slide_objects.h"
#include "editor/slides/slide_parts.h"
#include "editor/slides/slide_pasted_objects.h"
#include "editor/slides/slide_pasted_photos.h"
#include "editor/slides/slide_sounds.h"
#include "editor/slides/slides.h"
#include "model/text_object.h"
#include "model/time_math.h"
#include "project/project_items.h"

namespace {

bool IsAddedSound(const MVObject* object) { return object->flags & (kIsWords | kIsSong); }

// Slides that were copied from another film come without its music if there is some already, which goes on for most of
// that time: both would be heard at once. Behind the end of the show, songs follow each other.
void LeaveSongs(const MVEditorSession& session, MVPastedShow& pasted, const MVSourceComposition& composition,
                const MVSlideArrangement& show, size_t page) {
    if (page >= show.pages.size()) return;
    const double time = show.pages[show.GetPagesLike(page).first].start;
    double rest = 0;  // of the music there, when it gets longer with the show
    for (const MVMusic& music : ListMusic(composition, show)) {
        if (music.isWords || music.GetStart() > time || music.GetEnd() <= time) continue;
        const MVObject& last = *music.sounds.back();
        rest = std::max(rest, static_cast<double>(last.GetStart() + GetLongestDuration(last)) - time);
    }
    if (rest == 0) return;
    for (const auto& film : session.GetProject().compositions) {
        if (film.get() == &composition) continue;
        const MVSlideArrangement filmShow = KeepSlides(*film);
        const std::vector<MVMusic> filmMusic = ListMusic(*film, filmShow);
        for (const MVObject* const sound : pasted.objects.ListObjects()) {
            if (!IsSound(*sound) || GetTimeSpan(*sound).GetLength() > 2 * rest) continue;
            const MVObject* const original = session.GetClipboard().FindOriginal(*film, *sound);
            if (original && LastsThroughShow(*original, filmShow, filmMusic)) pasted.objects.TakeChild(*sound);
        }
    }
}

// Words that only came along aren't selected: Delete isn't meant for them.
void ForgetPages(const MVSourceComposition& composition) {
    for (MVObject& object : composition.Objects()) {
        if (object.flags & kStayed) object.selected = false;
        object.flags &= ~kOnlyCopied;
    }
}

// Nobody has chosen the length of a new composition. It gets that of what is pasted into it.
void FitNewComposition(MVProject& project, MVSourceComposition& composition) {
    const std::vector<MVObject*> objects = composition.ListObjects();
    const auto isSeen = [](const MVObject* object) { return !IsNeverSeen(*object); };
    if (composition.duration != kNewDuration || std::ranges::none_of(objects, isSeen)) return;
    const int64_t start = (*std::ranges::min_element(objects, {}, &MVObject::GetStart))->GetStart();
    for (MVObject* const object : objects) object->origin -= start;
    const int64_t end = (*std::ranges::max_element(objects, {}, &MVObject::GetEnd))->GetEnd();
    if (end < kNewDuration) SetCompositionDuration(project, composition, end);
}

// The gap behind a shorter clip stays away, and so does what its captions showed there.
void CutAtEnd(MVSourceComposition& pasted, int64_t end) {
    for (MVObject& object : pasted.Objects()) {
        const bool lastsForGap = object.GetStart() < end && object.GetEnd() > end;
        if (lastsForGap && !IsSound(object) && !IsPicture(object)) SetEnd(object, end);
    }
}

// Pasted slides come below what lasts through the show again, and don't bring it twice. False if they were copied
// without a title, or anything else that is seen on all of them.
bool ReturnBelowTitles(const MVClipboard& clipboard, MVPastedShow& pasted, const MVSourceComposition& composition,
                       const MVSlideArrangement& show, size_t page) {
    const std::vector<MVMusic> music = ListMusic(composition, show);
    // If the photos were cut, what is still on a single other one lay over both.
    const bool areGone = !pasted.photos.empty() && std::ranges::none_of(pasted.photos, [&](const MVObject* photo) {
        return FindOriginal(clipboard, composition, show, *photo);
    });
    bool hadTitle = false;
    std::vector<MVObject*> inFront;
    for (MVObject* const object : pasted.objects.ListObjects()) {
        MVObject* const original = FindOriginal(clipboard, composition, show, *object);
        const bool isDivided = original && original->flags & kWasOnAll;  // then each slide keeps its part
        // So does one in front of the opening, on which a logo over all photos isn't.
        const bool isBefore = original && !IsSound(*original) && page < show.FindHome(*original).first;
        // A parent has lost the pose of a slide that was cut. If nothing is attached to it now, what was attached to it
        // there brings the copy along.
        const bool hasPoses = original && original->Type() == MVNodeType::NullObject && original->flags & kHasPoses;
        const auto isParent = [](const MVObject& each) { return !each.GetTransform().GetChildTransforms().empty(); };
        const bool isLeft = hasPoses && !isParent(*original) && isParent(*object);
        // One that came from the same film with other slides isn't on these.
        const bool isPart = original && std::ranges::count(show.headings, original->Serial()) > 0;
        const bool isForAll = original && !isDivided && !isLeft && !isPart && LastsThroughShow(*original, show, music);
        if (isForAll) hadTitle |= !IsSound(*object);
        if (isForAll && !isBefore) {
            if (const auto* const text = As<MVObjectText>(object); text && pasted.slide && text->GetText().HasKeys()) {
                const double middle = static_cast<double>(text->inPoint) + GetTimeSpan(*text).GetLength() / 2;
                pasted.headings[original->Serial()] = text->GetText().GetValueAtTime(middle);
            }
            if (!IsNeverSeen(*object)) pasted.inFront.emplace_back(original->Serial(), std::exchange(inFront, {}));
            UseOriginal(pasted, *object, *original);
            continue;
        }
        if (!IsNeverSeen(*object)) inFront.push_back(object);
        if (original && LiesOverPhotos(*original, show, areGone ? 1 : 2)) {
            object->flags |= original->flags & kWasOnAll;
            RememberParts({original, object});
        }
    }
    return hadTitle;
}

void ReturnInFront(const MVPastedShow& pasted, MVSourceComposition& composition) {
    for (const auto& [serial, objects] : pasted.inFront) {
        const MVObject* const title = composition.FindObject(serial);
        if (title) MoveObjects(composition, objects, composition, title);  // without children that lay elsewhere
    }
}

// A speech that began with a slide has stayed on the next one when that was cut. In front of that, it begins with the
// slide again.
void ReturnSpeech(const MVClipboard& clipboard, MVPastedShow& pasted, MVSourceComposition& composition,
                  const MVSlideArrangement& show, size_t page) {
    for (MVObject* const copy : pasted.objects.ListObjects()) {
        if (!IsSound(*copy) || !(copy->flags & kStayed)) continue;
        MVObject* const speech = FindWordsThatStayed(clipboard, composition, *copy);
        const bool isNext = speech && page < show.pages.size() &&
                            std::abs(GetTimeSpan(*speech).start - show.pages[page].start) < show.tolerance;
        if (isNext) {
            MoveObjects(composition, {speech}, pasted.objects);
            speech->origin += copy->GetStart() - speech->GetStart();
        }
        pasted.objects.TakeChild(*copy);
    }
}

// From which the objects were copied; null if it is gone
const MVSourceComposition* FindFilm(const MVProject& project, const MVClipboard& clipboard) {
    const auto isFrom = [&](const auto& film) { return clipboard.IsFrom(*film); };
    const auto film = std::ranges::find_if(project.compositions, isFrom);
    return film == project.compositions.end() ? nullptr : film->get();
}

// Those that came with slides from that film, and lie over some of it only. In a copy of the film, a logo is on all.
std::vector<MVSerial> ListHeadingsFrom(const MVSourceComposition* film, const MVSourceComposition& composition) {
    const MVSlideArrangement show = film ? KeepSlides(*film) : MVSlideArrangement();
    std::vector<MVSerial> headings;
    for (const MVObject& object : composition.Objects()) {
        const MVObject* const whole = film ? film->FindObject(GetWhole(object)) : nullptr;
        if (GetWhole(object) != object.Serial() && (!film || (whole && !show.IsForWholeShow(*whole))))
            headings.push_back(object.Serial());
    }
    return headings;
}

// Adds whole slides in front of the page, and returns the first one.
size_t PlaceSlides(const MVSourceComposition* film, const MVClipboard& clipboard, MVPastedShow& pasted,
                   MVSourceComposition& composition, size_t page, MVSlideArrangement& show) {
    const int64_t way = FindTimeForPages(composition);
    for (MVObject& object : pasted.objects.Objects()) object.origin += way;
    pasted.objects.duration += way;
    ReturnSpeech(clipboard, pasted, composition, show, page);
    const size_t firstNew = show.pages.size();
    MVSlideArrangement added = KeepSlides(pasted.objects, true);
    if (pasted.slide) LeaveOutBefore(*pasted.slide, pasted.tolerance, added);
    if (pasted.slide && !added.IsSlideShow() && !added.pages.empty()) {  // a fade on a drawn slide is none of its own
        added.pages[0].end = added.pages.back().end;
        added.pages[0].slides.last = added.slides.size();
        added.pages.resize(1);
    }
    AddPastedPages(added, {}, page < firstNew ? show.GetPagesLike(page).first : page, show);
    show.copiesPhoto |= show.pages.size() == 1 && show.pages[0].ShowsPhoto();  // it is no background
    if (!added.pages.empty()) CutAtEnd(pasted.objects, RoundToInteger(added.pages.back().end));
    if (pasted.slide) {
        for (MVAnimationKey<double> key : pasted.slide->GetVolume().Keys()) {
            key.time += static_cast<double>(pasted.slide->origin);
            show.lowerForPasted.push_back(key);
        }
        pasted.objects.DeleteObject(*pasted.slide);
    }
    if (!clipboard.IsFrom(composition)) KeepWholes(pasted.objects.ListObjects());  // the next slides will find them
    const bool isFromOther = film != &composition;
    if (isFromOther) show.headings = ListHeadingsFrom(film, composition);
    const bool hadTitle = ReturnBelowTitles(clipboard, pasted, composition, show, page);
    const auto isPart = [](const MVObject& object) { return !IsSound(object) && GetWhole(object) != object.Serial(); };
    const bool bringParts = std::ranges::any_of(pasted.objects.Objects(), isPart);  // of titles
    for (MVNewPage& each : show.row) {  // those from another film get the title of this one
        const bool isNew = each.source >= firstNew;
        each.isUntitled = isNew && !hadTitle && !isFromOther;
        each.isNewPhoto = isNew && isFromOther && !bringParts;
    }
    MoveObjects(pasted.objects, pasted.objects.ListObjects(), composition, FindPhotoBefore(composition, show, page));
    ReturnInFront(pasted, composition);
    return firstNew;
}

// The current time; or else the end of what was pasted just before, so that slides which are fetched one by one from
// another composition keep their order.
double FindTimeBehind(const MVShownSlides& last, const MVSourceComposition& composition) {
    return last.AreShown(composition) ? last.end : static_cast<double>(composition.currentTime);
}

// As if words were recorded there, and songs were dropped
void PutSoundsOnSlide(MVProject& project, MVSourceComposition& composition, MVSourceComposition& pasted) {
    std::vector<MVObject*> words = pasted.ListObjects();
    std::ranges::stable_sort(words, {}, &MVObject::GetStart);
    ForgetPages(pasted);
    for (MVObject* const each : words) {
        each->flags &= ~kFollowsWords;
        each->GetTransform().GetAnchor().DropKeys(0);                     // the mark of their old slide
        if (!AreWords(each)) each->duration = GetLongestDuration(*each);  // the end of its show cut it off
        std::unique_ptr<MVObject> sound[] = {
            std::unique_ptr<MVObject>(static_cast<MVObject*>(pasted.TakeChild(*each).release()))};
        PlaceOnSlides(project, composition, sound, {}, AreWords(each));
        composition.AppendChild(std::move(sound[0]));
    }
}

// Sentences from the timeline of that film follow others on their new page, as recorded ones do, if they would be heard
// together with these. Noises keep their times there, and so does what was heard together with a voice before.
void MarkSentences(const MVSourceComposition& film, const std::vector<MVObject*>& sounds,
                   const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page) {
    const MVSlideArrangement before = KeepSlides(film);
    if (before.pages.empty() || page >= show.pages.size()) return;
    std::vector<MVObject*> sentences;
    bool meetOthers = false;
    for (MVObject* const sound : sounds) {
        const MVTimeSpan span = GetTimeSpan(*sound);
        if (span.GetLength() > kLongestSpeech || IsAddedSound(sound) || !IsVoice({{sound}, true}, before)) continue;
        const auto isTogether = [&](const MVObject* other) { return GetSharedTime(span, GetTimeSpan(*other)) > 0; };
        if (std::ranges::any_of(sentences, isTogether) || IsHeardWithOthers(film, *sound, span, before)) return;
        const double way = show.pages[page].start - before.pages[before.FindFirstPage(span)].start;
        meetOthers |= IsHeardWithOthers(composition, *sound, {span.start + way, span.end + way}, show);
        sentences.push_back(sound);
    }
    for (MVObject* const sentence : sentences) {
        if (meetOthers) sentence->flags |= kIsWords;
    }
}

// A caption may appear late on its slide. Users who don't see it paste it again.
void ShowPasted(MVSourceComposition& composition, std::vector<MVObject*> pasted) {
    const MVTimeSpan all{0, static_cast<double>(composition.duration)};  // copies of what was cut off are behind that
    std::erase_if(pasted, [&](const MVObject* each) {
        return IsNeverSeen(*each) || GetSharedTime(GetTimeSpan(*each), all) <= 0;
    });
    const auto first = std::ranges::min_element(pasted, {}, &MVObject::GetStart);
    const auto isThere = [&](const MVObject* each) {
        return composition.IsObjectThere(*each, composition.currentTime);
    };
    if (first != pasted.end() && std::ranges::none_of(pasted, isThere))
        composition.currentTime = std::max<int64_t>((*first)->GetStart(), 0);
}

// Places objects without a photo on the page, or else behind all of them.
void PlaceObjects(MVProject& project, const MVClipboard& clipboard, MVPastedShow& pasted,
                  MVSourceComposition& composition, size_t page, MVSlideArrangement& show) {
    const bool isOnPage = page < show.pages.size(), wasEmpty = composition.GetChildren().empty();
    const MVSlideRange kept = isOnPage ? show.GetPagesLike(page) : MVSlideRange{0, page};
    MVFilledPages filled;
    for (size_t i = kept.first; i < kept.last; ++i) filled[i] = 0;
    TakeWordsAlong(clipboard, pasted, composition, filled, show);
    std::vector<MVObject*> added = pasted.objects.ListObjects();
    if (isOnPage) std::erase_if(added, AreWords);
    const double stillEnd = wasEmpty || !show.pages.empty() ? 0 : FindStillEnd(composition);
    MoveObjects(pasted.objects, added, composition, FindFrontOfPage(composition, show, page));
    if (isOnPage) {
        const MVSourceComposition* const film = FindFilm(project, clipboard);
        if (film != &composition) {
            // Their slides are looked up there. Behind the end of a shorter composition, they have got another time.
            for (MVObject* const each : added) {
                if (const MVObject* const copied = clipboard.FindCopied(*each)) each->origin = copied->origin;
            }
        }
        MoveToPage(composition, added, show, page, film);
    }
    for (MVObject* const each : added) {
        // It is there before the photo has faded in, and so it stays.
        const bool waits = isOnPage && GetWaitForFade(*each) > 0;
        if (waits && GetTimeSpan(*each).start < show.pages[page].seen - 1) RememberWaitForFade(*each, 0);
        if (!(each->flags & kWasInShow)) DropWaysToDeleted(*each);  // there is nothing with which it would go along
    }
    if (wasEmpty) FitNewComposition(project, composition);
    if (stillEnd > 0) FillPage(added, {0, stillEnd});  // what is there already will be the first slide
    if (isOnPage) ShowPasted(composition, added);
}

// From the first new page to the end of the last one that follows it at once
MVTimeSpan FindNewPages(const MVSlideArrangement& show, size_t firstNew) {
    const auto first = std::ranges::find(show.row, firstNew, &MVNewPage::source);
    const auto isOld = [=](const MVNewPage& page) { return page.source < firstNew; };
    const auto next = std::find_if(first, show.row.end(), isOld);
    const auto getStart = [&](auto page) { return show.GetStart(static_cast<size_t>(page - show.row.begin())); };
    return {getStart(first), getStart(next)};
}

// On the pasted slide, which begins then. They already have keys for the next one.
void RepeatHeadings(const MVPastedShow& pasted, const MVSourceComposition& composition, double start) {
    for (const auto& [serial, words] : pasted.headings) {
        auto* const heading = As<MVObjectText>(composition.FindObject(serial));
        if (!heading || !heading->GetText().HasKeys()) continue;
        const double time = start - static_cast<double>(heading->origin);
        if (heading->GetText().GetValueAtTime(time) != words) heading->GetText().SetKeyAtTime(words, time);
    }
}

// What the end of its film has cut off isn't seen here, either.
void LeaveOutBehind(MVSourceComposition& pasted, int64_t end) {
    for (MVObject& object : pasted.Objects()) {
        const bool isCutOff = !IsSound(object) && object.GetStart() < end && object.GetEnd() > end;
        if (isCutOff) SetTimeSpan(object, object.GetStart(), end);
    }
    pasted.duration = std::min(pasted.duration, end);
}

void PlaceInShow(MVEditorSession& session, MVEdit& edit, const std::vector<MVObject*>& objects, bool isCopy,
                 MVShownSlides& last) {
    MVSourceComposition& composition = *session.GetComposition();
    const MVClipboard& clipboard = session.GetClipboard();
    MVProject& project = edit.ChangeProject();
    MVPastedShow pasted(composition, objects);
    if (!pasted.areSlides) SeparateDrawings(objects);
    if (pasted.areSlides && !pasted.slide) LeaveOutBehind(pasted.objects, clipboard.GetDuration());
    const bool hasPages = !pasted.photos.empty() || pasted.areSlides;
    MVSlideArrangement show = hasPages ? ListOrMakeSlides(composition) : KeepSlides(composition);
    show.isCopy = isCopy;
    const double time = hasPages ? FindTimeBehind(last, composition) : static_cast<double>(composition.currentTime);
    // New pages come behind the end of the show, but all else onto the slide that is seen there.
    const bool isAtEnd = show.pages.empty() || (hasPages && IsBehindLastPage(composition, show.pages, time));
    const size_t page = isAtEnd ? show.pages.size() : FindPageAtTime(show.pages, time);
    const std::vector<MVObject*> all = pasted.objects.ListObjects();
    const MVSourceComposition* const film = FindFilm(project, clipboard);
    if (film && std::ranges::all_of(all, [](const MVObject* each) { return IsSound(*each); }))
        MarkSentences(*film, all, composition, show, page);
    if (!show.pages.empty() && std::ranges::all_of(all, IsAddedSound))
        return PutSoundsOnSlide(project, composition, pasted.objects);
    size_t shown = page;
    const std::vector<MVAnswer> answers = hasPages ? std::vector<MVAnswer>() : ListAnswers(pasted.objects);
    if (!hasPages) {
        PlaceObjects(project, clipboard, pasted, composition, page, show);
    } else {
        LeaveSongs(session, pasted, composition, show, page);
        shown = pasted.areSlides ? PlaceSlides(film, clipboard, pasted, composition, page, show)
                                 : PlacePhotos(clipboard, pasted, composition, page, show);
    }
    ForgetPages(composition);
    if (hasPages || show.row.size() < show.pages.size()) {  // or their words have left a slide, which closes
        ArrangeObjects(project, composition, show);
        JoinParts(composition);
        const MVTimeSpan placed = FindNewPages(show, shown);
        RepeatHeadings(pasted, composition, placed.start);
        composition.currentTime = FindSeenTime(composition, placed.start);
        if (hasPages) last = {composition.Serial(), placed.start, placed.end};
    }
    PutSoundsOnSlide(project, composition, pasted.objects);  // those that came without a page
    if (LetAnswersWait(project, composition, answers)) ShowPasted(composition, composition.GetSelectedObjects());
    if (!pasted.slide) return;
    composition.ClearSelection();
    composition.KeepObjects();  // Delete is for the slide
}

}  // namespace

void PlacePasted(MVEditorSession& session, MVEdit& edit, MVShownSlides& last) {
    MVSourceComposition& composition = edit.ChangeComposition();
    const std::vector<MVObject*> objects = composition.GetSelectedObjects();
    if (!session.showsStoryboard) {
        std::vector<MVObject*> copies;  // while what was cut is still the same drawing
        for (MVObject* const object : objects) {
            if (IsMarkOfSlide(*object) || FindWordsThatStayed(session.GetClipboard(), composition, *object)) {
                composition.DeleteObject(*object);
            } else if (session.GetClipboard().FindOriginal(composition, *object)) {
                copies.push_back(object);
            }
        }
        SeparateDrawings(copies);
        return ForgetPages(composition);
    }
    session.GetPlayback().Stop();
    const auto wasInShow = [](const MVObject* object) { return (object->flags & kWasInShow) != 0; };
    const bool isCopy = objects.size() == composition.ListObjects().size() && std::ranges::all_of(objects, wasInShow);
    if (isCopy) KeepWholes(objects);
    std::vector<MVSerial> words, all;
    for (const MVObject* const object : objects) {
        all.push_back(object->Serial());
        if (object->flags & kIsWords) words.push_back(object->Serial());
    }
    PlaceInShow(session, edit, objects, isCopy, last);
    if (session.GetCopiedMusic()) session.GetCopiedMusic()->LowerForCopies(composition, session.GetClipboard(), all);
    int64_t end = composition.duration;
    for (const MVSerial serial : words) {
        const MVObject* const sound = composition.FindObject(serial);
        if (sound && sound->GetStart() < composition.duration) end = std::max(end, sound->GetEnd());
    }
    if (isCopy || end <= composition.duration) return;
    if (last.end > static_cast<double>(composition.duration) - 1) last.end = static_cast<double>(end);
    SetShowDuration(edit.ChangeProject(), composition, end);  // all of them is heard
}
