#include "editor/slides/slide_pasted_photos.h"

#include <algorithm>
#include <map>
#include <set>
#include <span>
#include <utility>

#include "editor/slides/slide_contents.h"
#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_keys.h"
#include "editor/slides/slide_music.h"
#include "editor/slides/slide_objects.h"
#include "model/time_math.h"

namespace {

// The first of the songs that follow each other up to this one
const MVObject& FindFirstSong(const MVSourceComposition& objects, const MVObject& song) {
    const std::vector<MVObject*> all = objects.ListObjects();
    const auto last = std::ranges::find_if(all, [&](const MVObject* other) {
        return IsSound(*other) && other->GetStart() < song.GetStart() && other->GetEnd() == song.GetStart();
    });
    return last == all.end() ? song : FindFirstSong(objects, **last);
}

// Titles and music of the whole show return to all of it, and aren't doubled. Neither are headings that lie over the
// photos on both sides of the page before which the pasted ones come.
void ReturnWhatLasts(const MVClipboard& clipboard, MVPastedShow& pasted, MVSourceComposition& composition,
                     const MVSlideArrangement& show, size_t page) {
    const bool hasOnePage = show.pages.size() < 2;  // only songs can be told from what belongs to that
    const std::vector<MVMusic> music = ListMusic(composition, show);
    const bool hasSongs = std::ranges::any_of(music, [](const MVMusic& each) { return !each.isWords; });
    std::set<const MVObject*> heard;  // in what the cut has left, or behind a song that is heard there
    for (const MVObject& object : pasted.objects.Objects()) {
        if (IsSound(object) && FindFirstSong(pasted.objects, object).GetStart() < composition.duration)
            heard.insert(&object);
    }
    const auto isMusicOfAll = [&](const MVObject& sound, const MVObject& photo) {
        const bool isSong = sound.duration > 2 * photo.duration && !(sound.flags & kIsWords);
        return isSong && !hasSongs && heard.contains(&sound);
    };
    for (MVObject* const object : pasted.objects.ListObjects()) {
        if (hasOnePage && !(object->flags & kIsSong)) continue;
        const MVObject& photo = pasted.FindPhotoOf(*object);
        const bool isLong = !IsMostlyWithin(GetTimeSpan(*object), GetTimeSpan(photo));
        const bool isForAll = IsSound(*object) ? isMusicOfAll(*object, photo)
                                               : clipboard.IsFrom(composition) && show.IsForWholeShow(*object);
        MVObject* const original = FindOriginal(clipboard, composition, show, *object);
        const bool isForShow = (isLong || IsSound(*object)) && original && LastsThroughShow(*original, show, music);
        const bool goesOnThere = original && LiesOverPhotos(*original, show, 2) &&
                                 show.FindHome(*original).Has(page - 1) && show.FindHome(*original).Has(page);
        if (isForShow || goesOnThere) {
            UseOriginal(pasted, *object, *original);
        } else if (isLong && isForAll) {
            MoveObjects(pasted.objects, {object}, composition);
        }
    }
}

// The end of the titles that follow the photo without a gap, as in a film; or else its own. If the show went on after
// its last photo, all that was copied is still there.
int64_t FindSceneEnd(const MVPastedShow& pasted, const MVObject& photo) {
    const bool endedEarly = &photo == pasted.photos.back() && photo.flags & kEndedEarly;
    std::vector<MVObject*> titles = pasted.objects.ListObjects();
    std::erase_if(titles, [&](const MVObject* each) {
        const bool isNext = each->GetStart() >= photo.GetEnd() && &pasted.FindPhotoOf(*each) == &photo;
        return IsSound(*each) || !(endedEarly || isNext);
    });
    std::ranges::stable_sort(titles, {}, &MVObject::GetStart);
    int64_t end = photo.GetEnd();
    for (const MVObject* const title : titles) {
        if (endedEarly || GetTimeSpan(*title).start < static_cast<double>(end) + pasted.tolerance)
            end = std::max(end, title->GetEnd());
    }
    return end;
}

// How long a photo that comes behind a film fades in over the end of that; 0 behind other photos, which last longer
int64_t GetFadeOverFilm(const MVObject& last, MVObject& photo) {
    const double fade = FadesOverLast(photo) ? std::max(GetFadeIn(photo), GetEntrance(photo)) : 0;
    return IsPlayed(last) && 2 * fade < GetTimeSpan(last).GetLength() ? RoundToInteger(fade) : 0;
}

// Photos that were copied from several places follow each other, and take along what was copied with them.
void CloseGaps(MVPastedShow& pasted, int64_t start) {
    struct Scene {
        int64_t end, way;
    };
    std::map<const MVObject*, Scene> scenes;  // of the photos
    Scene* last = nullptr;
    const MVObject* lastPhoto = nullptr;
    int64_t end = start, lastEnd = pasted.photos[0]->GetStart();
    pasted.objects.duration = start;
    for (MVObject* const photo : pasted.photos) {
        const bool keepsDistance = last && photo->flags & kKeepsDistance;
        if (keepsDistance) last->end = std::max(last->end, photo->GetStart());
        const bool isNewNext = lastPhoto && lastEnd == lastPhoto->GetEnd() && photo->GetStart() >= lastEnd;
        const int64_t both =
            isNewNext ? GetFadeOverFilm(*lastPhoto, *photo) : std::max<int64_t>(lastEnd - photo->GetStart(), 0);
        const int64_t way = keepsDistance ? last->way : end - both - photo->GetStart();
        lastEnd = FindSceneEnd(pasted, *photo);
        lastPhoto = photo;
        last = &(scenes[photo] = {lastEnd, way});
        end = lastEnd + way;
        pasted.objects.duration = std::max(pasted.objects.duration, end);  // an earlier one may last longer
    }
    std::vector<std::pair<MVObject*, int64_t>> moves;
    for (MVObject& object : pasted.objects.Objects()) {
        const MVObject& photo = pasted.FindPhotoOf(object);
        const Scene& scene = scenes[&photo];
        // What mostly lay on the page before begins with the photo, unless it lasted until that ended.
        const bool isBefore =
            object.GetStart() + object.duration / 2 <= photo.GetStart() && object.GetEnd() < scene.end;
        const bool isWithin = (object.GetStart() < scene.end || object.flags & kFollowsWords) && !isBefore;
        moves.emplace_back(&object, scene.way + (isWithin ? 0 : photo.GetStart() - object.GetStart()));
    }
    for (const auto& [object, way] : moves) object->origin += way;
}

// The part of a title that is seen during that time, as an object of its own
MVObject& CopyPart(MVSourceComposition& composition, const MVObject& title, const MVTimeSpan& time) {
    MVObject& part = composition.InsertChild(composition.IndexOfChild(title), CloneNode(title));
    part.MVObject::SetName(MakeCopyName(composition, title));
    const int64_t start = std::max(title.GetStart(), RoundToInteger(time.start));
    part.inPoint += start - title.GetStart();
    part.duration = std::min(title.GetEnd(), RoundToInteger(time.end)) - start;
    return part;
}

// Photos return to what they have left behind, if any of that is shown, or the page after it. But if that has lost
// another photo, it is to be filled.
MVFilledPages FindLeftPages(const MVPastedShow& pasted, const MVSlideArrangement& show, size_t shown) {
    MVFilledPages filled;
    bool isShown = false;
    auto next = show.pages.begin();
    for (const MVObject* const photo : pasted.photos) {
        const uint32_t mark = photo->flags & kPhotoMark;
        const auto isLeft = [=](const MVPage& page) { return page.hasLostPhoto && page.lostPhoto == mark; };
        const auto left = std::find_if(next, show.pages.end(), isLeft);
        if (left == show.pages.end()) continue;
        const auto page = static_cast<size_t>(left - show.pages.begin());
        filled[page] = photo->Serial();
        isShown |= page == shown || (page + 1 == shown && (left + 1 == show.pages.end() || !left[1].hasLostPhoto));
        next = left + 1;
    }
    return isShown ? filled : MVFilledPages();
}

// Elsewhere, they fill the current page, and those after it, if these have lost other photos. Several photos that bring
// captions are slides of their own.
MVFilledPages FillLostPages(const MVPastedShow& pasted, const MVSlideArrangement& show, size_t shown) {
    MVFilledPages filled;
    const auto isCaption = [&](const MVObject& object) {
        return !IsNeverSeen(object) && std::ranges::count(pasted.photos, &object) == 0;
    };
    if (pasted.photos.size() > 1 && std::ranges::any_of(pasted.objects.Objects(), isCaption)) return filled;
    for (const MVObject* const photo : pasted.photos) {
        if (shown >= show.pages.size() || !show.pages[shown].hasLostPhoto) break;
        filled[shown++] = photo->Serial();
    }
    return filled;
}

// Images last as long as the pages that they fill, unless they have captions of their own: other captions and words
// remain there.
void FitToPages(MVPastedShow& pasted, const MVSlideArrangement& show, const MVFilledPages& filled) {
    if (pasted.objects.GetChildren().size() > pasted.photos.size()) return;
    for (auto photo = pasted.photos.begin(); photo != pasted.photos.end(); ++photo) {
        const auto page = std::ranges::find(filled, (*photo)->Serial(), &MVFilledPages::value_type::second);
        if (page == filled.end() || IsPlayed(**photo)) continue;
        const int64_t length = RoundToInteger(show.GetLengthFor(static_cast<double>((*photo)->duration), page->first));
        const std::span later(photo + 1, pasted.photos.end());
        const int64_t fade = later.empty() ? 0 : std::max<int64_t>((*photo)->GetEnd() - later[0]->GetStart(), 0);
        const int64_t way = length + fade - (*photo)->duration;
        (*photo)->duration += way;
        for (MVObject* const next : later) next->origin += way;
    }
}

// When what is left on a page has to end: with its new photo, or if the old one returns, behind all that return with
// it.
double FindLatestEnd(const MVPastedShow& pasted, const MVSlideArrangement& show, const MVFilledPages& filled,
                     size_t lostPage, std::vector<MVPage>::const_iterator newPage) {
    const auto isOld = [mark = show.pages[lostPage].lostPhoto](const MVObject* photo) {
        return (photo->flags & kPhotoMark) == mark;
    };
    const bool isReturn = std::ranges::any_of(pasted.photos, isOld);
    const auto isOther = [&](const MVPage& page) {
        const bool fills = std::ranges::count(filled, page.photo, &MVFilledPages::value_type::second) > 0;
        return page.photo != newPage->photo && (fills || !isReturn);
    };
    return std::find_if(newPage + 1, show.pages.end(), isOther)[-1].end;
}

// The new page may be shorter.
void MoveToNewPage(MVObject& object, const MVTimeSpan& from, const MVTimeSpan& to, double latestEnd, double tolerance) {
    const double rest = from.end - GetTimeSpan(object).end;
    object.origin += RoundToInteger(to.start - from.start);
    // What began too late for a shorter photo ends with it.
    const auto length = static_cast<double>(object.duration);
    if (GetTimeSpan(object).start + length / 4 > latestEnd && !(object.flags & kFollowsWords))
        object.origin += RoundToInteger(std::max(latestEnd - length, to.start)) - object.GetStart();
    if (rest <= -tolerance || IsSound(object)) return;
    const double earliestEnd = rest < tolerance ? to.end : 0;  // until the end of a longer film
    const double end = std::clamp(GetTimeSpan(object).end, earliestEnd, std::max(latestEnd, earliestEnd));
    SetEnd(object, RoundToInteger(end));
}

struct MovedPage {
    MVSerial photo;  // the new one
    int64_t way;     // to that
};

struct PhotoBehind {  // something that was in front of the lost photo
    MVSerial photo;
    const MVObject* object;
};

// Moves titles over several photos, of which some may have stayed, together with the filled pages.
void MoveSharedTitles(MVSourceComposition& composition, const MVSlideArrangement& show,
                      const std::map<size_t, MovedPage>& moved, std::vector<PhotoBehind>& behind) {
    for (MVObject* const title : composition.ListObjects()) {
        const MVSlideRange home = show.FindHome(*title);
        size_t first = home.first;
        while (first < home.last && !moved.contains(first)) ++first;
        if (first == home.last || IsNeverSeen(*title) || show.IsForWholeShow(*title)) continue;
        size_t next = first;
        while (next < home.last && moved.contains(next)) ++next;
        const bool isWhole = next - first == home.Count();
        MVObject& part = isWhole ? *title : CopyPart(composition, *title, show.GetTime({first, next}));
        part.origin += moved.at(first).way;
        if (!ForgetLostPhoto(part)) continue;
        for (size_t i = first; i < next; ++i) behind.push_back({moved.at(i).photo, &part});
    }
}

// What is left on a filled page takes its parents along, or its own part of those to which others are attached, too.
void MoveParents(MVSourceComposition& composition, const MVTimeSpan& page, const std::vector<MVObject*>& content,
                 int64_t way) {
    const auto isParent = [](const MVObject* object) { return object->Type() == MVNodeType::NullObject; };
    const auto isLeft = [&](const MVObject* object) { return std::ranges::count(content, object) > 0; };
    const auto goesAlong = [&](const MVObject* object) {
        if (!isParent(object)) return isLeft(object);
        const std::vector<MVObject*> followers = composition.CollectDescendants(*object);
        return std::ranges::any_of(followers, isLeft) &&
               std::ranges::all_of(followers, [&](const MVObject* each) { return isParent(each) || isLeft(each); });
    };
    for (MVObject* const parent : composition.ListObjects()) {
        if (!isParent(parent)) continue;
        if (goesAlong(parent)) {
            parent->origin += way;
            continue;
        }
        std::vector<MVTransform*> followers = parent->GetTransform().GetChildTransforms();
        std::erase_if(followers, [&](const MVTransform* each) {
            return !goesAlong(static_cast<const MVObject*>(each->Parent()));
        });
        if (followers.empty()) continue;
        MVObject& part = CopyPart(composition, *parent, page);
        part.origin += way;
        for (MVTransform* const each : followers) each->LinkParent(&part.GetTransform());
    }
}

// Moves what is left on the filled pages to their new photos. `contents` are those of the existing pages.
std::vector<PhotoBehind> MoveToPhotos(const MVPastedShow& pasted, MVSourceComposition& composition,
                                      const MVSlideArrangement& show, const MVFilledPages& filled,
                                      const std::vector<std::vector<MVObject*>>& contents) {
    std::vector<PhotoBehind> behind;
    std::map<size_t, MovedPage> moved;
    for (const auto& [lost, photo] : filled) {
        const auto page = std::ranges::find(show.pages, photo, &MVPage::photo);
        if (page == show.pages.end()) continue;
        const MVPage& lostPage = show.pages[lost];
        moved[lost] = {photo, RoundToInteger(page->start - lostPage.start)};
        const double latestEnd = FindLatestEnd(pasted, show, filled, lost, page);
        for (MVObject* const object : contents[lost]) {
            MoveToNewPage(*object, lostPage, *page, latestEnd, show.tolerance);
            if (ForgetLostPhoto(*object, !IsSound(*object))) behind.push_back({photo, object});
        }
        MoveParents(composition, lostPage, contents[lost], moved[lost].way);
    }
    MoveSharedTitles(composition, show, moved, behind);
    return behind;
}

}  // namespace

size_t PlacePhotos(const MVClipboard& clipboard, MVPastedShow& pasted, MVSourceComposition& composition, size_t page,
                   MVSlideArrangement& show) {
    const bool wasEmpty = composition.GetChildren().empty();
    size_t place = page < show.pages.size() ? show.GetPagesLike(page).first : page;
    ReturnWhatLasts(clipboard, pasted, composition, show, place);
    if (wasEmpty) {  // its default length doesn't cut off longer songs
        for (const MVObject& song : composition.Objects())
            show.end = std::max(show.end, GetTimeSpan(song).end + 2 * show.tolerance);
    }
    MVFilledPages filled = FindLeftPages(pasted, show, place);
    if (filled.empty()) filled = FillLostPages(pasted, show, place);
    if (!filled.empty()) place = std::min(place, filled.begin()->first);
    TakeWordsAlong(clipboard, pasted, composition, filled, show);
    FitToPages(pasted, show, filled);
    CloseGaps(pasted, FindTimeForPages(composition));
    MVSlideArrangement added = KeepSlides(pasted.objects, true);
    LeaveOutBefore(*pasted.photos[0], pasted.tolerance, added);
    const size_t firstNew = show.pages.size();
    const std::vector<std::vector<MVObject*>> contents = ListContents(composition, show);
    AddPastedPages(added, filled, place, show);
    // If a whole show comes from whose slides a title was deleted, the others bring their own.
    const bool bringTitles = std::ranges::any_of(pasted.objects.Objects(), [](const MVObject& object) {
        return object.flags & kWasInShow && object.flags & kWasOnAll;
    });
    for (MVNewPage& each : show.row) each.isNewPhoto = each.source >= firstNew && !bringTitles;
    const auto behind = MoveToPhotos(pasted, composition, show, filled, contents);
    std::vector<MVObject*> moved = pasted.objects.ListObjects();
    const bool hasWords = filled.size() == 1 && std::ranges::any_of(contents[filled.begin()->first], AreWords);
    if (hasWords && pasted.photos.size() == 1) std::erase_if(moved, AreWords);  // they will follow these
    MoveObjects(pasted.objects, moved, composition, FindPhotoBefore(composition, show, place));
    for (const auto& [serial, object] : behind) {
        MVObject* const photo = composition.FindObject(serial);
        if (photo && composition.IndexOfChild(*photo) < composition.IndexOfChild(*object))
            composition.MoveInOrder({photo}, *object, true);
    }
    return firstNew;
}
