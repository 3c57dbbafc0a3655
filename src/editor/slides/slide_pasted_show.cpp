/*
 * Lifts pasted objects out of the composition into a show of their own, and merges the pages of
 * such a show into the row of the one that receives them. The constructor moves the nodes, picks
 * and sorts the photos and narrows the tolerance; FindPhotoOf depends on both results. Other
 * functions trace copies back to their originals, or tell how far an object reaches.
 * TakeWordsAlong and AddPastedPages share the map of filled pages: the first leaves those in the
 * row, the second puts pasted pages in their place.
 */
#include "editor/slides/slide_pasted_show.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "editor/slides/slide_contents.h"
#include "editor/slides/slide_cut.h"
#include "editor/slides/slide_drawings.h"
#include "editor/slides/slide_music.h"
#include "editor/slides/slide_parts.h"
#include "editor/slides/slide_pictures.h"
#include "model/time_math.h"

namespace {

// True if the pasted object needs a slide of its own.
bool IsSlide(const MVSourceComposition& composition, const MVObject& object) {
    // The first key decides: at or before the in point, it shows that a slide began with the
    // object. The flag is enough by itself, even for a small picture.
    const auto keys = object.GetTransform().GetPosition().Keys();  // its start may have been cut off later
    const bool beginsSlide = !keys.empty() && keys.front().time <= static_cast<double>(object.inPoint) + kTolerance;
    return object.flags & kHadPage || (beginsSlide && IsLargePicture(composition, object));
}

}  // namespace

bool IsMarkOfSlide(const MVObject& object) {
    return object.Type() == MVNodeType::NullObject && object.flags & kIsSlide;
}

void MoveObjects(MVSourceComposition& from, const std::vector<MVObject*>& objects, MVSourceComposition& to,
                 const MVObject* behind) {
    // The nodes themselves change hands, in the order of `objects`, so pointers to them stay good.
    // The constructor goes on using `pasted` after this.
    MVModelNode::Children taken;
    for (const MVObject* const object : objects) taken.push_back(from.TakeChild(*object));
    to.SpliceObjectList(std::move(taken), behind);
}

MVPastedShow::MVPastedShow(MVSourceComposition& composition, const std::vector<MVObject*>& pasted)
    : tolerance(GetSlideTolerance(composition)) {
    // Whether a picture is large depends on the aspect, so both shows need the same one.
    objects.aspect = composition.aspect;
    objects.format.frameRate = composition.format.frameRate;
    MoveObjects(composition, pasted, objects);
    const auto isSlide = [&](const MVObject* object) { return IsSlide(composition, *object); };
    // Small ones come onto the current page, whatever they had.
    if (!HasOnlySmallPictures(composition, pasted)) std::ranges::copy_if(pasted, std::back_inserter(photos), isSlide);
    // FindPhotoOf does a binary search here, so the list must stay sorted by start.
    std::ranges::stable_sort(photos, {}, &MVObject::GetStart);
    // At most half of the shortest photo: if that lasts 10, a tolerance of 12 becomes 5.
    // Otherwise, an object that begins with a short photo could be taken for one on the next.
    for (const MVObject* const photo : photos) tolerance = std::min(tolerance, GetTimeSpan(*photo).GetLength() / 2);
    // Elsewhere, the background of drawn slides is a photo.
    const bool hasDrawnSlides = HasDrawnSlides(composition) || HasDrawnSlides(objects);
    for (MVObject* const photo : photos) {
        // IsPhoto refuses pictures with this flag, so it goes if neither side has drawn slides.
        if (IsPicture(*photo) && !hasDrawnSlides) photo->flags &= ~kHasPoses;
        if (!IsPicture(*photo) || !HasSlideKeys(*photo))
            photo->GetTransform().GetAnchor().AddKeyAtTime(static_cast<double>(photo->inPoint));
    }

    const auto wasSlide = std::ranges::find_if(pasted, [](const MVObject* object) { return IsMarkOfSlide(*object); });
    if (wasSlide != pasted.end()) slide = *wasSlide;
    if (slide) tolerance = std::min(tolerance, GetTimeSpan(*slide).GetLength() / 2);
    for (MVObject* const object : pasted) {
        // With this note, IsPhoto also accepts a picture that is small by now.
        if (slide && IsPicture(*object) && object->flags & kHadPage) RememberPhoto(*object);
    }
    // A slide may outlast what is on it, while sounds don't count: a slide until 200, a title
    // until 150 and a song until 900 make 200.
    objects.duration = slide ? slide->GetEnd() : 0;
    for (const MVObject* const object : pasted)
        objects.duration = std::max(objects.duration, IsSound(*object) ? 0 : object->GetEnd());
    const auto wasInShow = [](const MVObject* object) { return object->flags & kWasInShow; };
    areSlides = slide || (photos.empty() && std::ranges::all_of(pasted, wasInShow) && ListSlides(objects).size() > 1);
    const auto isSeen = [](const MVObject& object) { return !IsSound(object); };
    // In these two cases, the marks of slides stay as they were copied. The pasted objects have
    // already left the composition, so it's judged by what else is there.
    if (areSlides || std::ranges::none_of(composition.Objects(), isSeen)) return;
    UnmarkSlides(objects);
    for (MVObject& object : objects.Objects()) {                // it may have begun later than its slide
        if (std::ranges::count(photos, &object) > 0) continue;  // there, the mark stands for the start of the photo
        for (MVAnimationBase* const mark : FindSlideMarks(object)) {
            // With an in point of 100, a first key at 99.5 stays, but one at 99 doesn't.
            if (mark->KeyList()[0].time > static_cast<double>(object.inPoint) - 1) continue;
            VisitParameter(*mark, [](auto& value) { value.DropKeys(0); });
        }
    }
}

// A shared mark decides before any time does, and zero means that there is none. There must be at
// least one photo, as the last line reads one in any case.
const MVObject& MVPastedShow::FindPhotoOf(const MVObject& object) const {
    const uint32_t mark = object.flags & kPhotoMark;
    const auto own = std::ranges::find(photos, mark, [](const MVObject* photo) { return photo->flags & kPhotoMark; });
    if (mark && own != photos.end()) return **own;
    const auto getStart = [](const MVObject* photo) { return GetTimeSpan(*photo).start; };
    // With photos at 0 and 100 and a tolerance of 10, an object at 92 looks up 102 and gets the
    // second one; at 85, it looks up 95 and gets the first. What begins before them all gets the
    // first, too.
    const auto next = std::ranges::upper_bound(photos, GetTimeSpan(object).start + tolerance, {}, getStart);
    return next == photos.begin() ? **next : *next[-1];
}

void UseOriginal(MVPastedShow& pasted, MVObject& object, MVObject& original) {
    // Listed before the loop, which changes these links. The children need their new parent before
    // the copy is taken out.
    const std::vector<MVTransform*> attached = object.GetTransform().GetChildTransforms();
    for (MVTransform* const child : attached) child->LinkParent(&original.GetTransform());
    pasted.objects.TakeChild(object);
}

bool LastsThroughShow(const MVObject& object, const MVSlideArrangement& show, const std::vector<MVMusic>& music) {
    const auto has = [&](const MVMusic& each) { return !each.isWords && each.Has(object); };
    return IsSound(object) ? std::ranges::any_of(music, has) : show.IsForWholeShow(object);
}

MVObject* FindOriginal(const MVClipboard& clipboard, const MVSourceComposition& composition,
                       const MVSlideArrangement& show, const MVObject& copy) {
    MVObject* const original = clipboard.FindOriginal(composition, copy);
    if (original || IsSound(copy)) return original;  // LeaveSongs has chosen those
    if (MVObject* const whole = FindWhole(composition, copy)) return whole;
    for (MVObject& object : composition.Objects()) {
        // Two texts match unless one was rewritten; any other pair must show the same file. As the
        // object must also last through the show, a picture from a single slide isn't taken for a
        // logo.
        const bool areTexts = object.Type() == MVNodeType::TextObject && copy.Type() == object.Type();
        const bool showSame = areTexts ? !IsRewritten(object, copy) : ShowSameFile(object, copy);
        if (showSame && HaveSamePlace(object, copy) && show.IsForWholeShow(object)) return &object;
    }
    return nullptr;
}

bool LiesOverPhotos(const MVObject& object, const MVSlideArrangement& show, size_t fewest) {
    const MVSlideRange home = show.FindHome(object);
    // A photo's own page doesn't count, or else it would lie over itself.
    const auto isOtherPhoto = [&](const MVPage& page) { return page.ShowsPhoto() && page.photo != object.Serial(); };
    return !IsSound(object) && home.Count() >= fewest && std::ranges::any_of(show.GetPages(home), isOtherPhoto);
}

// Builds the row anew from old and pasted pages. With a row of 0 to 4, `place` 1 and a photo that
// fills page 2, it keeps 0 and 1, skips 2, adds the new page, and then keeps 3 and 4.
void AddPastedPages(const MVSlideArrangement& added, const MVFilledPages& filled, size_t place,
                    MVSlideArrangement& show) {
    const size_t firstSlide = show.slides.size(), firstPage = show.pages.size();
    std::vector<MVNewPage> row;
    auto next = show.row.begin();
    // Needs sources that rise along the row. As `next` doesn't go back, filled pages must not lie
    // before `place`, and must come in the order of the pasted photos.
    const auto keepUntil = [&](size_t page) {
        while (next != show.row.end() && next->source < page) row.push_back(*next++);
    };
    keepUntil(place);
    show.slides.insert(show.slides.end(), added.slides.begin(), added.slides.end());
    for (MVPage page : added.pages) {
        const auto lost = std::ranges::find(filled, page.photo, &MVFilledPages::value_type::second);
        // A photo may go on over several pages. Only the first of these replaces the lost one, or
        // `next` would skip others as well.
        const bool isNext = row.empty() || show.pages[row.back().source].photo != page.photo;
        if (lost != filled.end() && isNext) {
            keepUntil(lost->first);
            ++next;
        }
        // Pasted slides are appended: if the show had 4, a range from 0 to 2 becomes 4 to 6.
        page.slides = {page.slides.first + firstSlide, page.slides.last + firstSlide};
        show.pages.push_back(page);
        row.push_back(show.Keep(show.pages.size() - 1));
    }
    keepUntil(firstPage);
    show.row = std::move(row);
}

MVObject* FindWordsThatStayed(const MVClipboard& clipboard, const MVSourceComposition& composition,
                              const MVObject& copy) {
    return copy.flags & kStayed ? clipboard.FindOriginal(composition, copy) : nullptr;
}

void TakeWordsAlong(const MVClipboard& clipboard, MVPastedShow& pasted, MVSourceComposition& composition,
                    const MVFilledPages& filled, MVSlideArrangement& show) {
    // By their originals: an entry goes when its original is deleted below, so those left at the
    // end are copies whose originals stay, and these copies are taken out.
    std::map<MVObject*, const MVObject*> copies;
    for (const MVObject* const copy : pasted.objects.ListObjects()) {
        if (MVObject* const words = FindWordsThatStayed(clipboard, composition, *copy)) copies[words] = copy;
    }
    std::set<size_t> used;
    for (MVObject& title : composition.Objects()) {  // also those over several slides
        if (IsNeverSeen(title) || show.IsForWholeShow(title)) continue;
        const MVSlideRange home = show.FindHome(title);
        for (size_t i = home.first; i < home.last; ++i) used.insert(i);
    }
    const std::vector<std::vector<MVObject*>> contents = ListContents(composition, show);
    for (size_t i = 0; i < contents.size(); ++i) {
        const bool isEmpty = !used.contains(i), hasLostPhoto = show.pages[i].hasLostPhoto;
        if (!(isEmpty || hasLostPhoto) || filled.contains(i)) continue;
        size_t left = contents[i].size();
        for (MVObject* const object : contents[i]) {
            if (copies.erase(object) == 0) continue;
            composition.DeleteObject(*object);
            --left;
        }
        // A page closes if it had contents and all of them went along. One that listed nothing
        // from the start stays in the row.
        if (left == 0 && !contents[i].empty() && isEmpty && hasLostPhoto)
            std::erase_if(show.row, [&](const MVNewPage& page) { return page.source == i; });
    }
    for (const auto& [words, copy] : copies) pasted.objects.TakeChild(*copy);
}

void LeaveOutBefore(const MVObject& first, double tolerance, MVSlideArrangement& added) {
    // With a first object at 100 and a tolerance of 10, a page that ends at 105 goes, and one that
    // ends at 110 stays. The first one left has no page before it from which it could go on.
    const double start = GetTimeSpan(first).start + tolerance;
    std::erase_if(added.pages, [=](const MVPage& each) { return each.end < start; });
    if (!added.pages.empty()) added.pages[0].goesOn = false;
}
