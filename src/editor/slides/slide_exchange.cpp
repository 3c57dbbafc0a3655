/*
 * Undoes the deletion of a photo and puts another photo where it was. KeepSlideBeforeDelete or
 * KeepPhotoBeforeDelete copies the whole composition and must run before the deletion, as both
 * still look for the photo among the objects. FindDeletedPhoto gets that copy from the session's
 * next slide, and ExchangePhoto, which PasteInPlace also uses, brings the copied state back,
 * deletes the other objects again, hands the old photo's start, fades and place to the new one,
 * and then fits and arranges the slides. ReplaceFile needs no such copy, but uses the same check
 * for copies beside a photo.
 */
#include "editor/slides/slide_exchange.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "editor/slides/slide_arrangement.h"
#include "editor/slides/slide_contents.h"
#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_history.h"
#include "editor/slides/slide_objects.h"
#include "editor/slides/slide_parts.h"
#include "editor/slides/slide_pictures.h"
#include "editor/slides/slide_sounds.h"
#include "editor/slides/slides.h"
#include "project/project_items.h"

namespace {

std::shared_ptr<MVDeletedPhoto> KeepPhotoOf(const MVSourceComposition& composition, const MVPage& page) {
    if (!page.ShowsPhoto()) return nullptr;
    auto deleted = std::make_shared<MVDeletedPhoto>(composition, page.photo);
    // The copy is set to the time at which this photo is seen, not to the one where the user was.
    // ReturnPhoto later shows that time.
    deleted->before.currentTime = page.FindSeenTime(page.start);
    return deleted;
}

// True if the slide was as long as a film, or as words that were deleted with it.
bool LastedForClip(const MVDeletedPhoto& deleted) {
    const MVObject& photo = *deleted.before.FindObject(deleted.photo);
    const double tolerance = GetSlideTolerance(deleted.before);
    // With a tolerance of 2, a sound that ends at 301 has set the length of a photo that ends at
    // 300, but one that ends at 320 has not. Objects that aren't found in the kept copy are passed
    // over.
    return IsPlayed(photo) || std::ranges::any_of(deleted.others, [&](MVSerial other) {
               const MVObject* const object = deleted.before.FindObject(other);
               return object && IsSound(*object) &&
                      std::abs(GetTimeSpan(*object).end - GetTimeSpan(photo).end) < tolerance;
           });
}

// All is as it was before, but for what was deleted with the photo.
void ReturnPhoto(MVEditorSession& session, MVEdit& edit, const MVDeletedPhoto& deleted) {
    ReturnShow(session, edit, deleted.before);
    MVSourceComposition& composition = *session.GetComposition();
    composition.ClearSelection();
    composition.currentTime = deleted.before.currentTime;
    // The old photo itself is still there after this: ExchangePhoto reads its start, fades and
    // place, and only then deletes it.
    DeleteObjects(session, deleted.others);
    session.KeepNextSlide({});  // the others may have been photos, too: they aren't exchanged
}

// A copied photo keeps its place and size.
void BeginWithSlide(MVObject& photo, int64_t start, double aspect) {
    if (!HasSlideKeys(photo)) return MakeSlide(photo, static_cast<double>(start), aspect);
    // Local time is the composition's time less the origin, so this puts the in-point exactly at
    // the start: for a start of 500 and an in-point of 120, the origin is 380.
    photo.origin = start - photo.inPoint;
    MVPointParameter& place = photo.GetTransform().GetPosition();
    if (place.Keys().size() == 1) place.DropKeys(0);  // its slide may have begun when it had faded in
    place.AddKeyAtTime(static_cast<double>(photo.inPoint));
}

// Who has enlarged, turned or moved the old photo wants that for the new one, too.
void TakePlace(MVObject& old, double aspect, MVObject& photo) {
    MVTransform &from = old.GetTransform(), &transform = photo.GetTransform();
    const double whole = GetScaleOfSlide(photo, aspect), wholeOld = GetScaleOfSlide(old, aspect);
    // The ratio below divides by the old scale. Without a usable one, the new photo keeps the
    // place and size it has.
    if (IsNearZero(whole) || IsNearZero(wholeOld)) return;
    transform.LinkParent(from.GetParentTransform());
    // Key times are local to each object. The difference of the in-points keeps each key as far
    // from the start of the new photo as it was from that of the old one.
    const auto take = [way = static_cast<double>(old.inPoint - photo.inPoint)](const auto& look, auto& taken) {
        taken.constant = look.constant;
        taken.ReplaceKeys({look.Keys().begin(), look.Keys().end()});
        taken.MapKeyTimes(way, 1);
    };
    take(from.GetPosition(), transform.GetPosition());
    take(from.GetRotation(), transform.GetRotation());
    take(from.GetScale(), transform.GetScale());
    // Only the enlargement is taken over, not the scale itself. If the old photo filled its slide
    // at 0.25 and the new one does at 0.5, the ratio is 2, and an old scale of 0.375, which is 1.5
    // times its whole size, becomes 0.75.
    const auto fit = [ratio = whole / wholeOld](const MVPoint& value) { return value * ratio; };
    transform.GetScale().MapValues(fit, fit);
}

// In the timeline, photos may last until the end, each below the next one. Another one there would stay behind all of
// these.
void EndWithPage(const MVSlideArrangement& show, MVObject& photo) {
    const auto page = std::ranges::find(show.pages, photo.Serial(), &MVPage::photo);
    if (page == show.pages.end() || IsPlayed(photo)) return;
    const MVSlideRange home = show.GetPagesLike(static_cast<size_t>(page - show.pages.begin()));
    // The range ends before `last`, so the fade is that after page last - 1. If the pages end at
    // 300 and that fade takes 30, a photo that lasts until 900 is cut to 330. One that ends
    // earlier isn't made longer.
    const double end = show.GetTime(home).end + show.GetFadeAfter(home.last - 1);
    if (GetTimeSpan(photo).end > end + show.tolerance) SetTimeSpan(photo, photo.GetStart(), RoundToInteger(end));
}

bool HasWords(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page) {
    // The contents of a photo with several pages are looked up at the first of them, whichever
    // page was given.
    const std::vector<std::vector<MVObject*>> contents = ListContents(composition, show);
    return std::ranges::any_of(contents[show.GetPagesLike(page).first],
                               [](const auto* each) { return IsSound(*each); });
}

// Nobody sees a fade between copies of one photo, so that captions neither wait nor stay for it.
bool IsBesideCopy(const MVSourceComposition& composition, const MVSlideArrangement& show, const MVSlideRange& home,
                  const MVObject& photo) {
    // For the first page, first - 1 wraps around to the greatest size_t. The comparison with the
    // number of pages turns that into no neighbour, just as it does for the page behind the last
    // one.
    const auto isCopy = [&](size_t page) {
        const MVObject* const other =
            page < show.pages.size() ? composition.FindObject(show.pages[page].photo) : nullptr;
        return other && ShowSameFile(*other, photo) && HaveSamePlace(*other, photo);
    };
    return home.Count() > 0 && (isCopy(home.first - 1) || isCopy(home.last));
}

}  // namespace

std::shared_ptr<MVDeletedPhoto> KeepSlideBeforeDelete(const MVSourceComposition& composition,
                                                      const MVSlideArrangement& show, size_t page) {
    const auto deleted = KeepPhotoOf(composition, show.pages[page]);
    if (!deleted) return nullptr;
    const std::vector<std::vector<MVObject*>> contents = ListContents(composition, show);
    // The objects of all pages of this photo are gone through, not only those of the given page.
    for (const MVObject* const object : contents[show.GetPagesLike(page).first]) {
        const bool isPartOfLogo = !ListEqualParts(*object).empty();  // new photos have that, too
        if (object->Serial() != deleted->photo && !isPartOfLogo) deleted->others.push_back(object->Serial());
    }
    return deleted;
}

std::shared_ptr<MVDeletedPhoto> KeepPhotoBeforeDelete(const MVSourceComposition& composition,
                                                      const std::vector<MVSerial>& objects) {
    const auto isDeleted = [&](const MVObject& each) { return std::ranges::count(objects, each.Serial()) > 0; };
    const auto isPhoto = [&](const MVObject& each) { return IsPicture(each) && isDeleted(each); };
    // Asked first, so that slides and pages aren't listed for a deletion without pictures.
    if (std::ranges::none_of(composition.Objects(), isPhoto)) return nullptr;
    const std::vector<MVPage> pages = ListPages(composition, ListSlides(composition));
    if (pages.empty()) return nullptr;
    size_t page = FindPageAtTime(pages, static_cast<double>(composition.currentTime));
    const auto losesPhoto = [&](size_t each) { return std::ranges::count(objects, pages[each].photo) > 0; };
    if (page > 0 && !losesPhoto(page)) --page;  // that may be seen while the next one fades in
    // Only the page at the current time and the one before it are tried. If neither loses its
    // photo, nothing is kept, even if photos elsewhere are deleted.
    const auto deleted = losesPhoto(page) ? KeepPhotoOf(composition, pages[page]) : nullptr;
    if (deleted) std::ranges::remove_copy(objects, std::back_inserter(deleted->others), deleted->photo);
    return deleted;
}

std::shared_ptr<const MVDeletedPhoto> FindDeletedPhoto(const MVEditorSession& session) {
    const MVNextSlide& next = session.GetNextSlide();
    // All three must hold: the storyboard is shown, there is a composition, and the next slide
    // still belongs to what that shows.
    const bool isShown =
        session.showsStoryboard && session.GetComposition() && next.AreShown(*session.GetComposition());
    return isShown ? next.deleted : nullptr;
}

MVObject& ExchangePhoto(MVEditorSession& session, MVEdit& edit, const MVDeletedPhoto& deleted,
                        std::unique_ptr<MVObject> photo) {
    // This comes before anything is looked up, since the old photo exists again only in the
    // composition that it brings back.
    ReturnPhoto(session, edit, deleted);
    MVSourceComposition& composition = *session.GetComposition();
    MVObject& old = *composition.FindObject(deleted.photo);
    const MVSlideArrangement before = KeepSlides(composition);
    EndWithPage(before, old);
    const bool wasForClip = LastedForClip(deleted);
    // Read before the duration is overwritten below; a film, or a photo whose words are gone, gets
    // it back in FitPages.
    const auto length = static_cast<double>(photo->duration);
    // Must be asked before BeginWithSlide, which gives slide keys to a photo that has none. After
    // that, each would look like a copied one.
    const bool isCopied = HasSlideKeys(*photo);
    BeginWithSlide(*photo, old.GetStart(), composition.GetAspect());
    photo->duration = old.duration;  // also of a shorter film, which gets its own length below
    const MVSlideRange oldHome = before.FindHome(old);
    // The neighbours are compared while the old photo is still among them.
    const bool wasBesideCopy = IsBesideCopy(composition, before, oldHome, old);
    TakeFades(old, oldHome.Count() > 0 ? before.pages[oldHome.first].fadeIn : 0, *photo);
    // For a photo that wasn't copied, this replaces the keys of position and scale that TakeFades
    // may have just set by all of those of the old photo. The opacity stays as TakeFades left it.
    if (!isCopied) TakePlace(old, composition.GetAspect(), *photo);
    // It gets the old one's index, and so its place in the order of the objects. `photo` is empty
    // from here on.
    MVObject& added = composition.InsertChild(composition.IndexOfChild(old), std::move(photo));
    RememberPhoto(added);
    // The old one may only have lasted longer until words end, which were perhaps deleted with it. A film has its own
    // length.
    const uint32_t ownLength = IsPlayed(added) ? 0 : GetNote(old.GetTransform().GetAnchor().userData);
    SetNote(added.GetTransform().GetAnchor().userData, ownLength);
    // What was linked to the old photo is linked to the new one before DeleteObject, or it would
    // lose its parent with it. The local time is that of the current time, which ReturnPhoto has
    // set.
    for (MVObject& object : composition.Objects()) {
        MVTransform& transform = object.GetTransform();
        if (transform.GetParentTransform() == &old.GetTransform())
            transform.SetParent(&added.GetTransform(), object.GetLocalTime(composition.currentTime));
    }
    composition.DeleteObject(old);
    before.MarkSlides(composition);  // an empty one may have begun with a key of the old photo

    MVSlideArrangement show = KeepSlides(composition);
    const MVSlideRange home = show.exchanged = show.FindHome(added);
    // A photo that had lasted for words keeps that length if there still are words on its page.
    // Only without them does its own length count.
    const bool hasNewLength =
        home.Count() > 0 && (IsPlayed(added) || (wasForClip && !HasWords(composition, show, home.first)));
    if (hasNewLength) {
        // While the next photo fades in, a film shows its end. A photo lasts for so much longer.
        const double fade = IsPlayed(added) ? 0 : std::max(GetTimeSpan(added).end - show.GetTime(home).end, 0.0);
        // If the pages end at 400 and the photo at 430, the fade is 30, and a photo of 150 is
        // fitted to 180. For a film of 150, it stays 150.
        FitPages(composition, show, home, added, length + fade);
        KeepWordsApart(composition, ListMusic(composition, show), show, home.first);
    }
    // In the plain case, one photo for another of the same length between different neighbours,
    // the slides already are as they were and aren't arranged anew.
    if (hasNewLength || wasForClip || wasBesideCopy || ownLength > 0)
        ArrangeObjects(session.GetProject(), composition, show);
    return added;
}

void ReplaceFile(MVEditorSession& session, MVEdit& edit, MVObject& object, MVMediaSource& file) {
    MVSourceComposition& composition = edit.ChangeComposition();
    const MVSlideArrangement before = KeepSlides(composition);
    // Compared before the file changes, as afterwards the object no longer shows the same file as
    // its neighbour.
    const bool wasBesideCopy =
        session.showsStoryboard && IsBesideCopy(composition, before, before.FindHome(object), object);
    const MVObject* const replaced = ReplaceSourceKeepingProperties(composition, object, file);
    if (!replaced || !wasBesideCopy) return;
    MVSlideArrangement show = KeepSlides(composition);
    show.exchanged = show.FindHome(*replaced);
    ArrangeObjects(session.GetProject(), composition, show);
}

bool PasteInPlace(MVEditorSession& session, MVEdit& edit, const MVDeletedPhoto& deleted, MVShownSlides& last) {
    MVSourceComposition& composition = *session.GetComposition();
    const std::vector<MVObject*> pasted = composition.GetSelectedObjects();
    // A single large picture is wanted here, and the next line also asks for slide keys, which
    // mark it as copied from a slide. These tests come before the first change, so that false
    // leaves all as it was pasted.
    const bool isPhoto = pasted.size() == 1 && IsPicture(*pasted[0]) && IsLargePicture(composition, *pasted[0]);
    if (!isPhoto || !HasSlideKeys(*pasted[0])) return false;
    // It is taken out first because ExchangePhoto returns to the composition from before the
    // deletion, where the pasted photo doesn't exist. The released pointer goes straight to a new
    // owner.
    std::unique_ptr<MVObject> photo(static_cast<MVObject*>(composition.TakeChild(*pasted[0]).release()));
    MVObject& added = ExchangePhoto(session, edit, deleted, std::move(photo));
    added.flags &= ~kOnlyCopied;
    added.selected = true;
    last = {composition.Serial(), GetTimeSpan(added).start, GetTimeSpan(added).end};
    return true;
}
