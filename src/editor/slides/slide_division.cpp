/*
 * Finds objects that reach beyond the current page and need a part of their own there, then has
 * them split. DivideShared changes no object: it only lists their serials in `divided` of a show,
 * from which ArrangeObjects makes the parts. KeepOwnParts does both on the composition itself.
 * CloneWithOwnParts does so on a clone and then shortens the ways of the parts with DropWayOut.
 * The tests for single objects depend on `show.ownPage`, so that has to be set before they run.
 */
#include "editor/slides/slide_division.h"

#include <algorithm>

#include "editor/slides/slide_flags.h"
#include "editor/slides/slide_hidden.h"
#include "model/project.h"

namespace {

// A title page doesn't count, so what stands there in place of a photo can still be divided.
bool IsPhotoOfPage(const MVSlideArrangement& show, const MVObject& object) {
    return std::ranges::any_of(show.pages,
                               [&](const MVPage& page) { return page.photo == object.Serial() && !page.isTitle; });
}

// True for a copy of the page before, until it gets a photo of its own.
bool IsCopyOfLast(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page) {
    const MVObject* const photo = composition.FindObject(show.pages[page].photo);
    const MVObject* const last = page > 0 ? composition.FindObject(show.pages[page - 1].photo) : nullptr;
    // If one of the two pages has no photo to compare, a drawn page of a slide show counts as a
    // copy. The first page never does.
    if (!photo || !last) return page > 0 && show.pages[page].isDrawn && show.IsSlideShow();
    // A single photo that fills both pages is one thing, not a copy.
    return photo != last && ShowSameFile(*photo, *last) && photo->inPoint == last->inPoint &&
           HaveSamePlace(*photo, *last);
}

// True if the photos of all its pages are among the objects: it goes with them, and a photo with all its poses.
bool GoesWithPhotos(const MVSlideArrangement& show, const MVSlideRange& home, const std::vector<MVObject*>& objects) {
    // One title page, or one photo that isn't among the objects, is enough for false. If a text
    // lies on pages 2 to 4 and only the photo of page 3 is deleted with it, the text doesn't go as
    // a whole.
    return std::ranges::all_of(show.GetPages(home), [&](const MVPage& page) {
        return !page.isTitle && std::ranges::count(objects, page.photo, &MVObject::Serial) > 0;
    });
}

bool HasPoses(const MVSlideArrangement& show, MVObject& object) {
    const auto hasPose = [&](const MVSlide& slide) { return HasPose(object, slide.start); };
    const bool isCopied = object.flags & kHasPoses && !(object.flags & kIsPaper);
    return isCopied || std::ranges::count_if(show.slides, hasPose) > 1;
}

// A heading over all is one thing, but a new slide gets its own text.
bool IsTextOfCopy(const MVSourceComposition& composition, const MVSlideArrangement& show, const MVObject& object) {
    return object.Type() == MVNodeType::TextObject && IsCopyOfLast(composition, show, show.ownPage);
}

}  // namespace

void DropWayOut(MVObject& object, bool isCopy) {
    const auto end = static_cast<double>(object.inPoint + object.duration);
    const bool hasPoses = object.flags & kHasPoses, standsStill = isCopy && hasPoses;
    for (const MVSlideLook& look : kSlideLooks) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        if (!parameter) continue;
        VisitParameter(*parameter, [=](auto& value) {
            // One key is always left, so a value that had keys keeps one.
            const auto leadsOn = [&] { return value.Keys().size() > 1 && value.Keys().back().time > end - 1; };
            const auto dropKeys = [&] {
                while (leadsOn()) value.RemoveKey(value.Keys().back());
            };
            if (standsStill || !leadsOn()) return dropKeys();
            // With the end at 100 and keys at 0, 60 and 140, a key is put on the curve at 100 and
            // copied to `last`, since dropKeys then removes both 140 and 100. Set again with its
            // old handle, it leaves 0, 60 and 100. A copy with poses has returned before and keeps
            // just 0 and 60.
            const auto last = value.AddKeyOnCurve(end);
            dropKeys();
            auto& key = value.SetKeyAtTime(last.value, end);
            key.previous = last.previous;
            key.Set(MVKey::Automatic, last.Has(MVKey::Automatic));
            if (hasPoses) key.flags |= kLedToDeleted;
        });
    }
}

// The objects must belong to this composition: their serials are looked up in it below, and the
// result is used without a check.
MVSlideArrangement DivideShared(const MVSourceComposition& composition, const std::vector<MVObject*>& objects,
                                MVSlideUse use, bool isNewSlide) {
    MVSlideArrangement show = KeepSlides(composition);
    if (show.pages.empty() || composition.selectionDetails & MVSourceComposition::AllChosen) return show;
    show.ownPage = FindPageAtTime(show.pages, static_cast<double>(composition.currentTime));
    // Together with a single photo, only what lies on that is meant.
    const auto isPhoto = [&](const MVObject* object) { return IsPhotoOfPage(show, *object); };
    const bool hasOnePhoto = use == MVSlideUse::Copy && std::ranges::count_if(objects, isPhoto) == 1;
    // Collected apart from `show.divided`, so that returning from within the loop leaves nothing
    // divided, even if earlier objects were already found to be shared.
    std::vector<MVSerial> shared;
    for (MVObject* const object : objects) {
        // Of a title, the end that reaches onto the current slide can be meant, but a photo is always one thing.
        const bool mayReach =
            composition.IsObjectThere(*object, composition.currentTime) && !IsPhotoOfPage(show, *object);
        const MVSlideRange home = mayReach ? show.FindHomeWith(*object, show.ownPage) : show.FindHome(*object);
        const bool isHere = home.Has(show.ownPage);
        if (use == MVSlideUse::Copy && !isHere && !IsSound(*object)) return show;
        if (!isHere || (home.Count() < 2 && !FindHiddenPose(composition, *object))) continue;
        const bool isShared = use == MVSlideUse::Delete || hasOnePhoto
                                  ? !IsSound(*object) && !GoesWithPhotos(show, home, objects)
                                  : HasPoses(show, *object) || (isNewSlide && IsTextOfCopy(composition, show, *object));
        if (isShared) shared.push_back(object->Serial());
    }
    show.divided = std::move(shared);
    // The list grows while the loop runs, so what is added here counts as a parent for the objects
    // after it.
    for (const MVObject& object : composition.Objects()) {  // what is attached to them needs the same parts as parents
        const auto isParent = [&](MVSerial parent) {
            return object.GetTransform().IsBelow(composition.FindObject(parent)->GetTransform());
        };
        const bool isPhoto = IsPhotoOfPage(show, object);
        if (!isPhoto && std::any_of(show.divided.begin(), show.divided.end(), isParent))
            show.divided.push_back(object.Serial());
    }
    return show;
}

void KeepOwnParts(MVProject& project, MVSourceComposition& composition) {
    MVSlideArrangement show = DivideShared(composition, composition.GetSelectedObjects(), MVSlideUse::Delete);
    if (!show.divided.empty()) ArrangeObjects(project, composition, show);
}

std::unique_ptr<MVSourceComposition> CloneWithOwnParts(const MVSourceComposition& composition, bool isCut) {
    auto clone = std::make_unique<MVSourceComposition>(composition, MVCopy::Exact);
    if (isCut && composition.HasSelectedParts()) return clone;
    // The selection is read from the clone, as the objects that are split must be its own.
    MVSlideArrangement show =
        DivideShared(*clone, clone->GetSelectedObjects(), isCut ? MVSlideUse::Delete : MVSlideUse::Copy);
    if (show.divided.empty()) return clone;
    // ArrangeObjects needs a project, but the one being edited must not change for a mere clone.
    MVProject none;
    ArrangeObjects(none, *clone, show);
    // This has to follow the division: DropWayOut measures from the end of the object, which until
    // then is that of the whole.
    for (const MVSerial serial : show.divided) DropWayOut(*clone->FindObject(serial), true);
    return clone;
}
