/*
 * Records what a cut takes from the slides, so that pasting can bring back the pages themselves.
 * FindCutPages runs on the state before the cut, but notes times as they will be after it, and
 * ReturnCut compares these with the current time. It then restores the earlier state as it was, or
 * restores it and lets MovePages take the cut pages to the place that is shown. Return does the
 * restoring, and ReturnSlide does it for a single slide when something else was edited since. If
 * ReturnCut gives false, nothing has changed.
 */
#include "editor/slides/slide_cut.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <span>

#include "editor/slides/slide_arrangement.h"
#include "editor/slides/slide_contents.h"
#include "editor/slides/slide_division.h"
#include "editor/slides/slide_drawings.h"
#include "editor/slides/slide_parts.h"
#include "editor/slides/slide_pictures.h"

namespace {

// Counts photos and poses, as page numbers differ between the state after the cut and the restored
// one.
struct Place {
    size_t photos;     // and titles, behind so many others
    size_t poses = 0;  // and behind so many pages of the next one
};

// Without a cut photo, the poses of another one may have become a single page.
Place FindPlace(const std::vector<MVPage>& pages, size_t page) {
    size_t first = page;
    while (first < pages.size() && pages[first].goesOn) --first;
    const auto others = std::span(pages).first(first);
    // For the last of the pages A, A, B, B, B, the loop stops at 2, the first B. One of the two
    // pages before it goes on with A, which gives 1 photo and 2 poses. If `page` is behind the
    // last one, the loop doesn't run, and the photos of the whole show are counted.
    return {others.size() - static_cast<size_t>(std::ranges::count(others, true, &MVPage::goesOn)), page - first};
}

size_t FindInRow(const MVSlideArrangement& show, Place place) {
    for (size_t i = 0; i < show.row.size(); ++i) {
        const bool isPose = i > 0 && show.GetPagesLike(show.row[i].source).Has(show.row[i - 1].source);
        // Further pages of the same photo don't lower the count. With 1 photo and 2 poses, in the
        // row A, A, B, B, B the first B is found at 2, and the result is 4. If there are fewer
        // pages now, it is limited to the end of the row.
        if (!isPose && place.photos-- == 0) return std::min(i + place.poses, show.row.size());
    }
    return show.row.size();
}

// The page with that slide, or those of selected photos
void MovePages(MVEditorSession& session, std::optional<size_t> slide, const Place& to, MVSlideHistory* history) {
    MVProject& project = session.GetProject();
    MVSourceComposition& composition = *session.GetComposition();
    if (!slide) KeepOwnParts(project, composition);
    MVSlideArrangement show = KeepSlides(composition);
    const auto isMoved = [&](const MVNewPage& page) {
        if (slide) return show.pages[page.source].slides.Has(*slide);
        const MVObject* const photo = composition.FindObject(show.pages[page.source].photo);
        return photo && photo->selected;
    };
    std::vector<MVNewPage> moved;
    std::ranges::copy_if(show.row, std::back_inserter(moved), isMoved);
    std::erase_if(show.row, isMoved);
    // The place was counted without the moved pages, so they have to be out of the row before it
    // is looked up.
    size_t place = FindInRow(show, to);
    if (!moved.empty()) place = show.FindPlaceFor(moved[0].source, place);
    show.row.insert(show.row.begin() + static_cast<ptrdiff_t>(place), moved.begin(), moved.end());
    // The sources are the page numbers before the move, so a sorted row means the old order.
    const bool hasMoved = !std::ranges::is_sorted(show.row, {}, &MVNewPage::source);  // else all is as before the cut
    // If the history has a state for this order, it is restored instead of arranging the objects
    // again. `show` has to be read anew then, as it described the state before.
    if (const auto earlier = hasMoved && history ? history->Follow(composition, show) : nullptr) {
        ReturnShow(session, *earlier);
        show = KeepSlides(composition);
    } else if (hasMoved) {
        ArrangeObjects(project, composition, show);
        JoinParts(composition);
        LeadToNextSlides(composition);
    }
    if (hasMoved && history) history->KeepTimes(show);
    composition.currentTime = FindSeenTime(composition, show.GetStart(place));
    if (!slide) return;
    composition.ClearSelection();
    composition.KeepObjects();  // Delete is for the slide
}

// They may have been cut while another page was shown.
void ShowSelected(MVProject& project) {
    MVSourceComposition& composition = *project.GetActiveComposition();
    const std::vector<MVObject*> selected = composition.GetSelectedObjects();
    const auto isSeen = [&](const MVObject* object) {
        return composition.IsObjectThere(*object, composition.currentTime);
    };
    // Nothing has to be shown if one of them is seen already. The search below needs at least one
    // object.
    if (selected.empty() || std::ranges::any_of(selected, isSeen)) return;
    const MVObject& first = **std::ranges::min_element(selected, {}, &MVObject::GetStart);
    composition.currentTime = FindSeenTime(composition, GetTimeSpan(first).start);
}

// Restores the state before the cut, and lets `change` adapt it. What was edited since then stays. False, without any
// change, if it doesn't fit.
bool Return(MVEditorSession& session, const std::function<void(MVProject&)>& change) {
    if (session.GetCut()) {
        session.ReturnCut(change);
        return true;
    }
    const MVSourceComposition& composition = *session.GetComposition();
    // Tried before the edit begins, so that no edit is left behind if it doesn't fit.
    const auto before = session.GetEditedCut()->before->Return(composition, {});
    if (!before) return false;
    MVEdit edit(session, "Вставить объекты");
    ReturnShow(session, edit, *before);
    // Set before `change` runs, as that may choose another time.
    session.GetComposition()->currentTime = before->currentTime;
    change(session.GetProject());
    return true;
}

// After something else was edited: in front of the slide that is shown. False, without any change, if it doesn't fit.
bool ReturnSlide(MVEditorSession& session, const MVCutPages& cut, double time) {
    const auto page = cut.pages.find(session.GetComposition()->Serial());
    if (page == cut.pages.end()) return false;
    // Works on a copy of the history, which the session gets only if the page could be returned.
    const auto history = session.CopySlideHistory();
    const auto returned = history->ReturnPage(*session.GetComposition(), page->second, time);
    if (!returned) return false;
    {
        MVEdit edit(session, "Вставить объекты");
        ReturnShow(session, edit, *returned);
        MVSourceComposition& composition = *session.GetComposition();
        composition.currentTime = returned->currentTime;
        composition.ClearSelection();
        composition.KeepObjects();  // Delete is for the slide
    }
    session.KeepSlideHistory(history);
    return true;
}

}  // namespace

bool HasOnlySmallPictures(const MVSourceComposition& composition, const std::vector<MVObject*>& objects) {
    const auto isPicture = [](const MVObject* object) { return IsPicture(*object); };
    const auto isLarge = [&](const MVObject* object) { return IsLargePicture(composition, *object); };
    // Words alone don't count: there has to be a picture, and none may be large.
    return std::ranges::any_of(objects, isPicture) && std::ranges::none_of(objects, isLarge);
}

bool IsCutWithPage(const MVObject* photo, const std::vector<MVObject*>& content) {
    // A picture takes its page along even if captions stay. A title that stands for its page does
    // so only together with all the rest.
    return photo && photo->selected && (IsPicture(*photo) || std::ranges::all_of(content, &MVObject::selected));
}

MVCutPages FindCutPages(const MVSourceComposition& whole) {
    if (HasOnlySmallPictures(whole, whole.GetSelectedObjects())) return {};
    const std::unique_ptr<MVSourceComposition> own = CloneWithOwnParts(whole, true);
    const MVSourceComposition& composition = *own;
    const MVSlideArrangement show = KeepSlides(composition);
    const auto isSelected = [](const MVObject* object) { return object->selected; };
    const auto isSelectedOrSound = [](const MVObject* object) { return object->selected || IsSound(*object); };
    const std::vector<std::vector<MVObject*>> contents = ListContents(composition, show, isSelected);
    MVCutPages cut;
    bool keepsPages = false, areWhole = true, wasCut = false;
    // Follows the show as it will be, where closed pages take no time. If it begins at 0 with
    // pages of 50, 40 and 60, and the second closes, the third is noted from 50 to 110, not from
    // 90 to 150.
    double time = show.begin;  // after the cut
    for (size_t i = 0; i < contents.size(); i = show.GetPagesLike(i).last) {
        const MVObject* const photo = composition.FindObject(show.pages[i].photo);
        const MVTimeSpan page = show.GetTime({i, show.GetPagesLike(i).last});
        const bool isCut = IsCutWithPage(photo, contents[i]) && !HasFilmBehind(composition, page, isSelected);
        cut.hadPhotos |= isCut;
        keepsPages |= !isCut && !show.pages[i].hasLostPhoto;
        // Has to agree with what ClosePage does, or the times of the pages behind it would be
        // wrong.
        const bool isClosed = isCut && std::ranges::all_of(contents[i], isSelected) &&
                              !StaysWithoutPhoto(composition, show, i, isSelected);
        const bool hasOnlyWordsLeft = isCut && std::ranges::all_of(contents[i], isSelectedOrSound);
        // A cut page isn't whole if something seen stays there, and neither is the cut if a page
        // without a photo loses something but isn't cut. What is taken from a page that keeps its
        // photo doesn't matter.
        areWhole &= isCut ? isClosed || hasOnlyWordsLeft : photo || std::ranges::none_of(contents[i], isSelected);
        if (isClosed) continue;  // takes no time after the cut
        const double end = time + page.GetLength();
        if (hasOnlyWordsLeft) cut.wordsLeft.push_back({time, end});
        // The old place is meant while the page that was cut is shown, or the one behind it,
        // unless that had lost its photo before. With pages of 50, 40 and 60 and a title left on
        // the second, these are 50 to 90 and 90 to 150. Closed pages were skipped above without
        // setting wasCut, so the page behind one isn't listed for that.
        if (isCut || (wasCut && !show.pages[i].hasLostPhoto)) cut.returnTimes.push_back({time, end});
        wasCut = isCut;
        time = end;
    }
    if (wasCut) cut.returnTimes.push_back({time, HUGE_VAL});
    for (const MVObject* const object : composition.GetSelectedObjects()) {
        const MVSlideRange home = show.FindHome(*object);
        const bool areWords = IsSound(*object) && object->flags & kIsWords;  // they belong to the page where they begin
        // No page has closed here, so the times before the cut are still right.
        if (!cut.hadPhotos && home.Count() > 1 && !areWords) cut.returnTimes.push_back(show.GetTime(home));
    }
    cut.areWhole = cut.hadPhotos && (areWhole || !keepsPages);
    return cut;
}

bool ReturnCut(MVEditorSession& session) {
    const std::shared_ptr<const MVCutPages> cut = session.GetCut() ? session.GetCut() : session.GetEditedCut();
    if (!cut || cut->isCopied || !(session.showsStoryboard || cut->hadPhotos)) return false;
    // After other edits, a slide can return only in the storyboard. Anything else needs the state
    // before the cut, which Return uses without checking.
    if (!session.GetCut() && (cut->slide ? !session.showsStoryboard : !cut->before)) return false;
    const MVSourceComposition& composition = *session.GetComposition();
    // Read before anything is restored, as that may change the current time.
    const int64_t time = composition.currentTime;
    // The end belongs to the next page, so a time on the border doesn't count for both.
    const auto isThen = [=](const MVTimeSpan& page) { return page.start <= time && time < page.end; };
    if (!session.showsStoryboard || std::ranges::any_of(cut->returnTimes, isThen)) {
        return Return(session, [time, keepsTimes = !cut->hadPhotos](MVProject& project) {
            if (keepsTimes) project.GetActiveComposition()->currentTime = time;
            ShowSelected(project);
        });
    }
    if (!cut->areWhole || (!cut->slide && HasLostPhoto(composition, time))) return false;
    // The cut may have changed the lengths of other pages, which have to last as long as their words.
    const std::vector<MVPage> pages = ListPages(composition, ListSlides(composition));
    const bool isBehind = IsBehindLastPage(composition, pages, static_cast<double>(time));
    if (cut->slide && !session.GetCut())
        return ReturnSlide(session, *cut, isBehind ? HUGE_VAL : static_cast<double>(time) + 1);
    Place place = FindPlace(pages, isBehind ? pages.size() : FindPageAtTime(pages, static_cast<double>(time)));
    for (const MVTimeSpan& page : cut->wordsLeft) {  // these pages move, too
        // FindPlace has counted these pages, but they are among the moved ones, and out of the row
        // when the place is looked up. With 3 photos before the current time, one of them such a
        // page, 2 remain. The check for 0 keeps the unsigned number from wrapping around.
        if (page.end <= time && place.photos > 0) --place.photos;
    }
    // A copy, so that the history of the cut stays as it is if Return fails. The places are taken
    // now, while the composition is still the one after the cut.
    const auto history = cut->history ? std::make_shared<MVSlideHistory>(*cut->history) : nullptr;
    if (history) history->KeepPlaces(composition);
    const auto move = [&, slide = cut->slide](MVProject&) { MovePages(session, slide, place, history.get()); };
    if (!Return(session, move)) return false;
    session.KeepSlideHistory(history);
    return true;
}
