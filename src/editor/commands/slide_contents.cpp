/*
 * Sorts the objects of a show into one list for each page, and judges from such lists whether a
 * page goes when some objects are deleted. Nothing is changed here: the caller says through
 * `isDeleted` what would go, and the lists only point to objects of the composition. The variant
 * for deleting starts from the plain lists, adds deleted objects that span several pages, and only
 * then asks which pages lose their photo.
 */
#include "editor/commands/slide_contents.h"

#include <algorithm>
#include <set>

#include "editor/commands/slide_music.h"

namespace {

// True for a copy at the same place. Of a clip that was divided, each part shows something else.
bool IsSameThing(const MVObject& copy, const MVObject& object) {
    if (copy.Type() != object.Type()) return false;
    if (IsPicture(copy)) return copy.inPoint == object.inPoint && ShowSameFile(copy, object);
    const MVQuad place = copy.GetQuadAtTime(static_cast<double>(copy.inPoint));
    // If opposite corners coincide, the object covers no area, and its place can't prove that it
    // is a copy.
    return place.corners[0] != place.corners[2] && HaveSamePlace(copy, object);
}

}  // namespace

std::vector<std::vector<MVObject*>> ListContents(const MVSourceComposition& composition,
                                                 const MVSlideArrangement& show) {
    std::vector<std::vector<MVObject*>> contents(show.pages.size());
    for (MVObject& object : composition.Objects()) {
        const MVSlideRange home = show.FindHome(object);
        if (IsNeverSeen(object) || home.Count() == 0) continue;
        const MVSlideRange pages = show.GetPagesLike(home.first);
        // `last` is exclusive. If pages 2 to 4 share a photo, something on 3 and 4 goes to the
        // list of page 2, but what goes on to page 5 is left out.
        if (home.last <= pages.last) contents[pages.first].push_back(&object);
    }
    for (const MVMusic& music : ListMusic(composition, show)) {
        const MVSlideRange home = show.FindHome(*music.sounds[0]);
        if (!music.isWords || home.Count() == 0) continue;
        // The first sound decides for all parts, even if later ones begin on other pages.
        std::ranges::copy(music.sounds, std::back_inserter(contents[show.GetPagesLike(home.first).first]));
    }
    return contents;
}

bool LosesPhoto(const MVSourceComposition& composition, const MVPage& page, const std::vector<MVObject*>& content,
                const std::function<bool(const MVObject* object)>& isDeleted) {
    if (page.isDrawn) return false;
    if (const MVObject* const photo = composition.FindObject(page.photo)) return isDeleted(photo);
    const auto isLast = [&](const MVObject* object) { return isDeleted(object) && !IsSound(*object); };
    const auto isGone = [&](const MVObject* object) { return IsSound(*object) || isDeleted(object); };
    // Sounds neither keep a page nor make it vanish. An empty list gives false, because `all_of`
    // alone would be true for it.
    return std::ranges::any_of(content, isLast) && std::ranges::all_of(content, isGone);
}

bool StaysWithoutPhoto(const MVSourceComposition& composition, const MVSlideArrangement& show, size_t page,
                       const std::function<bool(const MVObject* object)>& isDeleted) {
    const MVObject* const photo = composition.FindObject(show.pages[page].photo);
    if (photo && photo->isSketch) return true;
    const auto isOriginal = [&](const MVObject& copy, const MVObject& object) {
        const MVSlideRange home = show.FindHome(object);
        // An object that spans both pages is no original, as it is on this page itself.
        return !isDeleted(&object) && home.Has(page - 1) && !home.Has(page) && IsSameThing(copy, object);
    };
    return page > 0 && std::ranges::any_of(composition.Objects(), [&](const MVObject& copy) {
               if (!isDeleted(&copy) || IsNeverSeen(copy) || !show.FindHome(copy).Has(page)) return false;
               return std::ranges::any_of(composition.Objects(),
                                          [&](const MVObject& object) { return isOriginal(copy, object); });
           });
}

bool HasFilmBehind(const MVSourceComposition& composition, const MVTimeSpan& page,
                   const std::function<bool(const MVObject* object)>& isDeleted) {
    double seen = 0;
    for (const MVObject& object : composition.Objects()) {
        const bool isVideo = object.Type() == MVNodeType::VideoObject && IsLargePicture(composition, object);
        if (isVideo && !isDeleted(&object)) seen += std::max(GetSharedTime(GetTimeSpan(object), page), 0.0);
    }
    // Clips add up: on a page of length 100, two that share 60 and 40 of it are enough. The gap
    // must be less than the tolerance.
    return seen > page.GetLength() - GetSlideTolerance(composition);
}

std::vector<std::vector<MVObject*>> ListContents(const MVSourceComposition& composition, const MVSlideArrangement& show,
                                                 const std::function<bool(const MVObject* object)>& isDeleted) {
    std::vector<std::vector<MVObject*>> contents = ListContents(composition, show);
    for (MVObject& object : composition.Objects()) {  // what only it fills closes with it
        const MVSlideRange home = isDeleted(&object) && !IsNeverSeen(object) ? show.FindHome(object) : MVSlideRange();
        for (size_t i = home.first; home.Count() > 1 && i < home.last; ++i) {
            // The plain lists leave out what spans different photos. Without this, such a page
            // could have an empty list, and LosesPhoto would keep it.
            if (!show.pages[i].ShowsPhoto()) contents[i].push_back(&object);
        }
    }
    const auto losesPhoto = [&](size_t page) {
        return LosesPhoto(composition, show.pages[page], contents[page], isDeleted);
    };
    for (MVObject& object : composition.Objects()) {
        if (IsSound(object) || isDeleted(&object)) continue;
        const MVSlideRange home = show.FindHome(object);
        std::set<size_t> pages;
        for (size_t i = home.first; i < home.last; ++i) pages.insert(show.GetPagesLike(i).first);
        // What stays within one group of pages is in its list already.
        if (pages.size() < 2) continue;
        const bool losesAll = !show.IsForWholeShow(object) && std::ranges::all_of(pages, losesPhoto);
        std::erase_if(pages, [&](size_t page) {
            // If a title spans two photos and only the second is deleted, the first page is
            // dropped here, and the second remains only if the title has its own pose there.
            return !losesAll && !(losesPhoto(page) && HasOwnPose(object, show.pages[page]));
        });
        const auto isBehind = [&](const MVObject* other) {
            return composition.IndexOfChild(*other) > composition.IndexOfChild(object);
        };
        // Goes before the first entry with a higher child index, not simply to the end.
        for (const size_t page : pages) contents[page].insert(std::ranges::find_if(contents[page], isBehind), &object);
    }
    return contents;
}
