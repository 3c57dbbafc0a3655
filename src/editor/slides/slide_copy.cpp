/*
 * Clones a composition and marks in the clone what its objects were on their slides, for use when
 * the copies are pasted. CloneForCopying reads pages and contents from a first clone with its own
 * parts, and writes flags, shortened times and additional selections to a second, exact one.
 * Serials link the two: what is found in the first is looked up in the second. CloneFromTimeline
 * needs one clone, and marks opening titles, photos with a page, and the objects of a show that
 * was selected as a whole. The caller's composition isn't changed.
 */
#include "editor/slides/slide_copy.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "editor/slides/slide_contents.h"
#include "editor/slides/slide_cut.h"
#include "editor/slides/slide_division.h"
#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_keys.h"
#include "editor/slides/slide_music.h"
#include "editor/slides/slide_parts.h"
#include "editor/slides/slide_pictures.h"
#include "model/time_math.h"

namespace {

// Words belong to the photo on their page, or else to its titles. When these are cut, the words remain on an empty
// slide. They are copied, too, as users delete that slide.
void CopyWordsThatStay(MVSourceComposition& clone, const MVSlideArrangement& show,
                       const std::vector<std::vector<MVObject*>>& contents) {
    for (const std::vector<MVObject*>& content : contents) {
        const auto isPhoto = [&](const MVObject* object) { return IsLargePicture(clone, *object); };
        const bool hasPhoto = std::ranges::any_of(content, isPhoto);
        // What the words belong to: the large pictures if the page has any, else everything but
        // sounds.
        const auto hasWords = [&](const MVObject* object) { return hasPhoto ? isPhoto(object) : !IsSound(*object); };
        const auto keepsWords = [&](const MVObject* object) { return hasWords(object) && !object->selected; };
        const auto isOnlyHere = [&](const MVObject* object) {
            const MVSlideRange home = show.FindHome(*object);
            return hasWords(object) && home.last <= show.GetPagesLike(home.first).last;
        };
        // The words are taken along if nothing they belong to stays, and at least one of these
        // things is on this page alone. If one of two photos isn't selected, the words stay with
        // it.
        if (std::ranges::none_of(content, isOnlyHere) || std::ranges::any_of(content, keepsWords)) continue;
        for (const MVObject* const object : content) {
            if (object->selected || !IsSound(*object)) continue;
            MVObject& words = *clone.FindObject(object->Serial());
            words.selected = true;
            words.flags |= kStayed;
        }
    }
}

// Titles that were there without a photo, before the first one that is copied, keep a page of their own.
void MarkOpening(const MVSourceComposition& clone, const MVSlideArrangement& show) {
    double firstPhoto = -HUGE_VAL;
    for (size_t i = show.pages.size(); i-- > 0;) {
        const MVObject* const photo = clone.FindObject(show.pages[i].photo);
        // Going backwards, the last value set is that of the first selected photo. If none is
        // selected, minus infinity remains, and no title is marked. If the photo's page starts at
        // 40 and fades in for 10, titles that end by 50, plus the tolerance, can be an opening.
        if (photo && photo->selected) firstPhoto = show.pages[i].start + show.pages[i].fadeIn;
    }
    for (MVObject& object : clone.Objects()) {
        const MVTimeSpan span = GetTimeSpan(object);
        if (!object.selected || IsSound(object) || span.end > firstPhoto + show.tolerance) continue;
        const MVSlideRange home = show.FindHome(object);
        bool isAlone = true;
        for (size_t i = home.first; i < home.last; ++i) isAlone &= show.pages[i].photo == 0;
        if (isAlone) object.flags |= kHadPage | kKeepsDistance;
    }
}

// Lets the copies remember if they had a slide of their own, and if something remains on it.
void MarkPages(const MVSourceComposition& composition, const MVSlideArrangement& show,
               const std::vector<std::vector<MVObject*>>& contents, bool isCut, MVSourceComposition& clone) {
    const std::vector<MVPage>& pages = show.pages;
    RememberPages(clone, pages);
    size_t last = pages.size();  // the page after the last photo
    while (last > 1 && !pages[last - 1].photo) --last;
    for (MVObject& object : clone.Objects()) {
        const MVTimeSpan span = GetTimeSpan(object);
        if (show.FindHome(span).last >= last && span.end < show.end - show.tolerance) object.flags |= kEndedEarly;
    }
    MarkOpening(clone, show);
    for (const MVMusic& music : ListMusic(composition, show)) {
        if (!music.isWords) continue;
        // The first part stays unmarked, as it is the one that the others follow.
        for (const MVObject* const sound : music.sounds | std::views::drop(1))  // a recording may be in parts
            clone.FindObject(sound->Serial())->flags |= kFollowsWords;
    }
    bool keepsDistance = true;
    for (size_t i = 0; i < pages.size(); i = show.GetPagesLike(i).last) {
        MVObject* const photo = clone.FindObject(pages[i].photo);
        // A photo keeps its distance if the photo before it is selected, too, or if there is none.
        // When the first and third of three are selected, the first is marked, but the third
        // isn't. Pages without a photo pass this on if all of their contents are selected, which
        // is also true of empty ones.
        if (photo && photo->selected && keepsDistance) photo->flags |= kKeepsDistance;
        keepsDistance =
            photo ? photo->selected : keepsDistance && std::ranges::all_of(contents[i], &MVObject::selected);
    }
    for (size_t i = 0; i < pages.size(); ++i) {
        for (const MVObject* const object : contents[i])
            clone.FindObject(object->Serial())->flags |= GetPhotoMark(pages[i].photo);
        MVObject* const photo = clone.FindObject(pages[i].photo);
        const MVObject* const next = i + 1 < pages.size() ? composition.FindObject(pages[i + 1].photo) : nullptr;
        // In a cut, a title that stands for its page but leaves something else there becomes a
        // caption, without a page of its own. Pictures keep theirs in any case.
        const bool isCaption =
            isCut && photo && photo->selected && !IsCutWithPage(photo, contents[show.GetPagesLike(i).first]);
        if (photo && !isCaption) photo->flags |= kHadPage;
        if (!photo || (next && next->selected)) continue;
        const int64_t end = RoundToInteger(pages[i].end + pages[i].lentEnd);
        // On a page that ends at 100 and has lent nothing, a photo that lasts until 110 is copied
        // up to 100. One that ends earlier isn't made longer.
        photo->duration = std::min(photo->duration, end - photo->GetStart());
        for (const MVObject* const object : contents[show.GetPagesLike(i).first]) {
            // What lasted to the end of the page has to end with the photo again, or it would
            // outlast the shortened one. What ended earlier keeps its time.
            const bool endsWithPhoto = !IsSound(*object) && GetTimeSpan(*object).end > pages[i].end - show.tolerance;
            if (endsWithPhoto && object->Serial() != pages[i].photo) SetEnd(*clone.FindObject(object->Serial()), end);
        }
    }
}

// Slides behind the end of a show that was made shorter aren't copied, and neither is the rest of the last one.
void LeaveOutHidden(MVObject& object, int64_t showEnd) {
    if (object.GetStart() >= showEnd) {
        object.selected = false;
    } else if (object.flags & kHasPoses && object.GetEnd() > showEnd) {
        // Other objects keep their length, even if they last beyond the end of the show.
        SetTimeSpan(object, object.GetStart(), showEnd);
    }
}

}  // namespace

std::unique_ptr<MVSourceComposition> CloneForCopying(const MVSourceComposition& whole, bool isCut) {
    // Has to live until the function returns, as the lists of contents and of selected objects
    // point into it.
    const std::unique_ptr<MVSourceComposition> own = CloneWithOwnParts(whole, isCut);
    const MVSourceComposition& composition = *own;
    const MVSlideArrangement show = KeepSlides(composition);
    // The copies must have the same serials, since MarkPages and CopyWordsThatStay find them by
    // these.
    auto clone = std::make_unique<MVSourceComposition>(composition, MVCopy::Exact);
    RememberWholes(composition, *clone);
    if (show.pages.empty()) {  // what is there will be the first slide
        const double end = FindStillEnd(composition);
        for (MVObject& object : clone->Objects()) {
            // An end of 0 means that there is nothing to fill, and no object is marked.
            const bool isOnAll = object.GetStart() <= 0 && end > 0 && GetTimeSpan(object).end >= end;
            if (isOnAll && !IsSound(object)) object.flags |= kFilledPage;
        }
        return clone;
    }
    const std::vector<MVObject*> selected = composition.GetSelectedObjects();
    const auto isSelected = [](const MVObject* object) { return object->selected; };
    const std::vector<std::vector<MVObject*>> contents = ListContents(composition, show, isSelected);
    const bool isWholeShow = whole.selectionDetails & MVSourceComposition::AllChosen;
    for (MVObject& object : clone->Objects()) {
        isWholeShow ? object.flags |= kWasInShow : object.flags &= ~kWasOnAll;
        // Comes before the home is looked up, so that an object is compared with its page by the
        // time that is really copied.
        if (isWholeShow && !isCut) LeaveOutHidden(object, composition.duration);
        const MVSlideRange home = show.FindHome(object);
        if (IsSound(object) || home.Count() == 0 || home.last > show.GetPagesLike(home.first).last) continue;
        if (IsThereFor(object, show.GetTime(home), show.tolerance)) object.flags |= kFilledPage;
    }
    // Without a photo, copies become captions, also that of a title with a page of its own.
    if (isCut || std::ranges::any_of(selected, [](const MVObject* each) { return IsPicture(*each); }))
        MarkPages(composition, show, contents, isCut, *clone);
    if (isCut && !composition.HasSelectedParts()) CopyWordsThatStay(*clone, show, contents);
    return clone;
}

std::unique_ptr<MVSourceComposition> CloneFromTimeline(const MVSourceComposition& composition) {
    auto clone = std::make_unique<MVSourceComposition>(composition, MVCopy::Exact);
    const MVSlideArrangement show = KeepSlides(composition);
    MarkOpening(*clone, show);
    const bool isWholeShow = composition.selectionDetails & MVSourceComposition::AllChosen;  // with drawn slides
    for (MVObject& object : clone->Objects()) object.flags |= isWholeShow ? kWasInShow : 0;
    for (const MVPage& page : show.pages) {
        // Skips pages without a photo, for which there would be no object to find in the clone.
        if (!(page.ShowsPhoto() || (isWholeShow && page.photo))) continue;
        MVObject& photo = *clone->FindObject(page.photo);
        photo.flags |= kHadPage;
        RememberFade(photo, page.fadeIn == 0, page.fadeIn);  // on a slide, it fades in over the one before again
    }
    return clone;
}
