/*
 * Decides which pages of a slide show lose what they stood for when objects are deleted, and
 * either takes them out of the new row or notes that their photo is lost. ClosePages first has
 * ListContents find what belongs to each page, then judges the pages with LosesPhoto and
 * HasFilmBehind, and hands those that lose it to ClosePage. No object is removed here: what
 * remains is marked, and the result is in the arrangement that was passed in. Pages that share a
 * photo are closed together. RememberCaptions is separate from this and marks captions without
 * changing the arrangement.
 */
#include "editor/slides/slide_contents.h"

#include <algorithm>
#include <utility>

#include "editor/slides/slide_music.h"
#include "editor/slides/slide_parts.h"
#include "editor/slides/slide_pictures.h"

namespace {

// True for a copy at the same place. Of a clip that was divided, each part shows something else.
bool IsSameThing(const MVObject& copy, const MVObject& object) {
    if (copy.Type() != object.Type()) return false;
    // For pictures the place isn't compared, but the file and the in point, so parts with in
    // points 0 and 50 differ even if they lie at the same place.
    if (IsPicture(copy)) return copy.inPoint == object.inPoint && ShowSameFile(copy, object);
    const MVQuad place = copy.GetQuadAtTime(static_cast<double>(copy.inPoint));
    // If opposite corners coincide, the copy covers no area. An equal place would prove nothing
    // then, so it isn't taken for the same thing.
    return place.corners[0] != place.corners[2] && HaveSamePlace(copy, object);
}

// True if something else than what is deleted has keys on the page, behind its start. A photo that has moved until the
// next one had faded in doesn't count.
bool IsAnimatedWithin(const MVSourceComposition& composition, const MVPage& page, const MVDeleted& isDeleted) {
    bool isAnimated = false;
    VisitSlideKeys(composition, [&](const MVObject& object, MVPropertyId, const MVKey&, double time) {
        // A key counts until the page or its own object ends, whichever comes first, with a margin
        // of 1 at both sides. On a page from 0 to 100, an object that ends at 80 is animated by
        // keys after 1 and before 79.
        const double end = std::min(page.end, GetTimeSpan(object).end);
        isAnimated |= !isDeleted(&object) && time > page.start + 1 && time < end - 1;
    });
    return isAnimated;
}

// What remains there begins the page now, unless it is also on others, and has a pose of its own.
void MarkRemaining(const MVSlideArrangement& show, const MVPage& page, const MVSlideRange& closed,
                   const std::vector<MVObject*>& content, const MVDeleted& isDeleted) {
    bool isInFront = true;
    for (MVObject* const object : content) {
        // Seen objects that stay are listed front to back, so those before the photo lie in front
        // of it. From the photo on, this remains false.
        isInFront &= object->Serial() != page.photo;
        const MVSlideRange home = show.FindHome(*object);
        const bool isElsewhere = home.first < closed.first || home.last > closed.last;
        if (!isDeleted(object) && !(isElsewhere && HasOwnPose(*object, page))) MarkLostPhoto(*object, page, isInFront);
    }
}

// Takes it out of the new row, unless something remains there, or it stays empty.
void ClosePage(const MVSourceComposition& composition, const std::vector<MVObject*>& content,
               const MVDeleted& isDeleted, size_t index, MVSlideArrangement& show) {
    MVPage& page = show.pages[index];
    const MVSlideRange closed = show.GetPagesLike(index);
    const bool isEmptied = !content.empty() && std::ranges::all_of(content, isDeleted);
    // The row gets shorter while ClosePages goes from the last page to the first. If three pages
    // with a photo each are emptied, the third and second are erased, and at the first one the row
    // has a single entry left. So this is true there, and the show keeps one empty slide.
    const bool isOnly = closed.Count() == show.row.size();
    const bool staysEmpty = isEmptied && (isOnly || StaysWithoutPhoto(composition, show, index, isDeleted));
    // Then the page is that of the other one, and has lost nothing.
    const bool hasOtherTitle = page.isTitle && std::ranges::any_of(content, [&](const MVObject* object) {
                                   const bool begins = GetTimeSpan(*object).start < page.start + show.tolerance;
                                   return begins && !IsNeverSeen(*object) && !isDeleted(object);
                               });
    // Has to come before the loop below, which sets the photo to 0: its serial tells what lies in
    // front of it.
    if (!hasOtherTitle) MarkRemaining(show, page, closed, content, isDeleted);
    // The page now begins without a fade, but keeps the length of the one it had.
    page.lostFade = std::exchange(page.fadeIn, 0);
    if (isOnly) show.empty = 0;  // new photos take their time from the song again
    for (size_t i = closed.first; i < closed.last; ++i) {
        MVPage& left = show.pages[i];
        left.photo = 0;
        left.hasLostPhoto = !hasOtherTitle && !staysEmpty;
        // If nothing that remains moves there, one slide is enough, and the first takes the time
        // of the others up to the end of the page. Otherwise the slides stay divided as they were.
        if (!IsAnimatedWithin(composition, left, isDeleted)) {
            show.slides[left.slides.first].end = left.end;  // the end of a fade began another one
            left.slides.last = left.slides.first + 1;
            left.main = 0;
        }
        // Uses the page number as position in the row. That holds as long as no earlier page has
        // been erased.
        show.row[i] = show.Keep(i);
    }
    const auto row = show.row.begin() + static_cast<ptrdiff_t>(closed.first);
    if (isEmptied && !staysEmpty) show.row.erase(row, row + static_cast<ptrdiff_t>(closed.Count()));
}

}  // namespace

// An object belongs to a page if its home doesn't reach beyond the pages with the same photo. If
// pages 2 and 3 share one, an object on both is listed at 2, while an object on 3 and 4 is listed
// nowhere.
std::vector<std::vector<MVObject*>> ListContents(const MVSourceComposition& composition,
                                                 const MVSlideArrangement& show) {
    std::vector<std::vector<MVObject*>> contents(show.pages.size());
    for (MVObject& object : composition.Objects()) {
        const MVSlideRange home = show.FindHome(object);
        if (IsNeverSeen(object) || home.Count() == 0) continue;
        const MVSlideRange pages = show.GetPagesLike(home.first);
        if (home.last <= pages.last) contents[pages.first].push_back(&object);
    }
    for (const MVMusic& music : ListMusic(composition, show)) {
        if (!music.isWords || show.FindHome(*music.sounds[0]).Count() == 0) continue;
        // Words go with all of their parts to the page where they begin, even if they last beyond
        // it.
        const size_t page = show.GetPagesLike(FindFirstPage(music, show)).first;
        std::ranges::copy(music.sounds, std::back_inserter(contents[page]));
    }
    return contents;
}

std::vector<std::vector<MVObject*>> ListContents(const MVSourceComposition& composition, const MVSlideArrangement& show,
                                                 const MVDeleted& isDeleted) {
    std::vector<std::vector<MVObject*>> contents = ListContents(composition, show);
    for (MVObject& object : composition.Objects()) {  // what only it fills closes with it
        const MVSlideRange home = isDeleted(&object) && !IsNeverSeen(object) ? show.FindHome(object) : MVSlideRange();
        // Something deleted that spans several pages is added to those that show no photo.
        // Otherwise LosesPhoto might find nothing deleted there, and the page would stay.
        for (size_t i = home.first; home.Count() > 1 && i < home.last; ++i) {
            if (!show.pages[i].ShowsPhoto()) contents[i].push_back(&object);
        }
    }
    const auto losesPhoto = [&](size_t page) {
        return LosesPhoto(composition, show.pages[page], contents[page], isDeleted);
    };
    // If the photos below a title were moved apart, it has a part on each, and still belongs to none of them.
    const auto isOnOther = [&](MVSerial part) {
        const MVObject& object = *composition.FindObject(part);
        const MVSlideRange home = show.FindHome(object);
        return home.Count() > 0 && !isDeleted(&object) && !losesPhoto(show.GetPagesLike(home.first).first);
    };
    const auto isPart = [&](const MVObject* object) {
        return !isDeleted(object) && std::ranges::any_of(ListEqualParts(*object), isOnOther);
    };
    // The parts are erased from a copy, because isPart asks losesPhoto, which reads `contents` by
    // reference. Erasing there directly would change the answers for the pages that follow.
    std::vector<std::vector<MVObject*>> own = contents;
    for (std::vector<MVObject*>& content : own) std::erase_if(content, isPart);
    contents = std::move(own);
    for (MVObject& object : composition.Objects()) {
        if (IsSound(object) || isDeleted(&object)) continue;
        const MVSlideRange home = show.FindHome(object);
        std::set<size_t> pages;
        for (size_t i = home.first; i < home.last; ++i) pages.insert(show.GetPagesLike(i).first);
        if (pages.size() < 2) continue;
        const bool losesAll = !show.IsForWholeShow(object) && std::ranges::all_of(pages, losesPhoto);
        // Keeps the pages where the object is to be listed. A title over pages 2 to 4 stays on all
        // three if all of them lose their photo. If only 2 and 3 do, it is listed there just where
        // it has its own pose, and not on 4. What is for the whole show is always treated like the
        // second case.
        std::erase_if(pages, [&](size_t page) {
            return !losesAll && !(losesPhoto(page) && HasOwnPose(object, show.pages[page]));
        });
        const auto isBehind = [&](const MVObject* other) {
            return composition.IndexOfChild(*other) > composition.IndexOfChild(object);
        };
        // Inserted before the first object that lies behind it, which keeps the order that
        // MarkRemaining relies on.
        for (const size_t page : pages) contents[page].insert(std::ranges::find_if(contents[page], isBehind), &object);
    }
    return contents;
}

bool LosesPhoto(const MVSourceComposition& composition, const MVPage& page, const std::vector<MVObject*>& content,
                const MVDeleted& isDeleted) {
    if (page.isDrawn) return false;
    // If there is a photo, nothing else matters. Without one, something seen must be deleted, and
    // nothing but sound may remain. So a page without contents loses nothing, and deleting just
    // its words doesn't close it.
    if (const MVObject* const photo = composition.FindObject(page.photo)) return isDeleted(photo);
    const auto isLast = [&](const MVObject* object) { return isDeleted(object) && !IsSound(*object); };
    const auto isGone = [&](const MVObject* object) { return IsSound(*object) || isDeleted(object); };
    return std::ranges::any_of(content, isLast) && std::ranges::all_of(content, isGone);
}

bool StaysWithoutPhoto(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page,
                       const MVDeleted& isDeleted) {
    const MVObject* const photo = composition.FindObject(show.pages[page].photo);
    if (photo && photo->isSketch) return true;
    const bool hasPhoto = show.pages[page].ShowsPhoto();
    const auto isOriginal = [&](const MVObject& copy, const MVObject& object) {
        const MVSlideRange home = show.FindHome(object);
        return !isDeleted(&object) && home.Has(page - 1) && !home.Has(page) && IsSameThing(copy, object);
    };
    // The page number has to be checked first, as isOriginal uses the one before, which would wrap
    // around for page 0.
    return page > 0 && std::ranges::any_of(composition.Objects(), [&](const MVObject& copy) {
               if (!isDeleted(&copy) || IsNeverSeen(copy) || !show.FindHome(copy).Has(page)) return false;
               if (hasPhoto && &copy != photo) return false;  // different photos may have equal frames
               return std::ranges::any_of(composition.Objects(),
                                          [&](const MVObject& object) { return isOriginal(copy, object); });
           });
}

bool HasFilmBehind(const MVSourceComposition& composition, const MVTimeSpan& page, const MVDeleted& isDeleted) {
    double seen = 0;
    bool isBehind = false;
    for (const MVObject& object : composition.Objects()) {
        // Objects that don't meet the page count as 0, so that a negative overlap can't reduce the
        // sum.
        const double shared = std::max(GetSharedTime(GetTimeSpan(object), page), 0.0);
        const bool isVideo = object.Type() == MVNodeType::VideoObject && IsLargePicture(composition, object);
        isBehind |= isDeleted(&object) && !IsNeverSeen(object) && shared > 0;
        // Objects come front to back, so videos that follow something deleted lie behind it. Their
        // times are added: behind an insert on a page that lasts 50, two clips with 30 and 20 are
        // enough together.
        if (isVideo && isBehind && !isDeleted(&object)) seen += shared;
    }
    return seen > page.GetLength() - GetSlideTolerance(composition);
}

bool ClosePages(const MVSourceComposition& composition, const std::set<MVSerial>& deleted, MVSlideArrangement& show) {
    bool losesPhotos = false;
    const MVDeleted isDeleted = [&](const MVObject* object) { return deleted.contains(object->Serial()); };
    const std::vector<std::vector<MVObject*>> contents = ListContents(composition, show, isDeleted);
    // Goes backwards, so that erasing pages from the row doesn't shift those that are still to be
    // judged.
    for (size_t i = contents.size(); i-- > 0;) {
        const MVPage& page = show.pages[i];
        // Such a page is handled together with the first one of its photo.
        if (page.goesOn) continue;
        // If the photo was lost earlier, it is enough that any of the rest is deleted.
        const bool losesRest = page.hasLostPhoto && std::ranges::any_of(contents[i], isDeleted);
        if (!losesRest && !LosesPhoto(composition, page, contents[i], isDeleted)) continue;
        const MVTimeSpan all = show.GetTime({i, show.GetPagesLike(i).last});
        if (HasFilmBehind(composition, all, isDeleted)) continue;
        ClosePage(composition, contents[i], isDeleted, i, show);
        losesPhotos = true;
    }
    return losesPhotos;
}

void RememberCaptions(const MVSourceComposition& composition, const std::vector<MVSerial>& deleted,
                      const MVSlideArrangement& show) {
    // Needs the deleted objects to be in the composition still, as their homes tell which captions
    // are concerned. Serials that aren't found are skipped.
    for (const MVSerial serial : deleted) {
        const MVObject* const photo = composition.FindObject(serial);
        if (!photo || !IsPicture(*photo) || !RemembersPhoto(*photo)) continue;
        const MVSlideRange pages = show.FindHome(*photo);
        for (MVObject& left : composition.Objects()) {
            const MVSlideRange home = show.FindHome(left);
            // A title that reaches beyond the pages of the photo isn't its caption alone, and
            // stays unmarked.
            const bool isOnIt = home.Count() > 0 && home.first >= pages.first && home.last <= pages.last;
            if (isOnIt && !IsNeverSeen(left) && !IsPicture(left)) RememberPhoto(left);
        }
    }
}
