#include "editor/commands/slide_paste.h"

#include <algorithm>
#include <map>
#include <set>
#include <span>
#include <utility>

#include "editor/commands/composition_commands.h"
#include "editor/commands/slide_answers.h"
#include "editor/commands/slide_contents.h"
#include "editor/commands/slide_cut.h"
#include "editor/commands/slide_drawings.h"
#include "editor/commands/slide_fades.h"
#include "editor/commands/slide_keys.h"
#include "editor/commands/slide_lowered_music.h"
#include "editor/commands/slide_music.h"
#include "editor/commands/slide_objects.h"
#include "editor/commands/slide_parts.h"
#include "editor/commands/slide_pasted_objects.h"
#include "editor/commands/slide_pictures.h"
#include "editor/commands/slides.h"
#include "model/text_object.h"
#include "model/time_math.h"
#include "project/project_items.h"

namespace {

// True if the pasted object needs a slide of its own.
bool IsSlide(const MVSourceComposition& composition, const MVObject& object) {
    const auto keys = object.GetTransform().GetPosition().Keys();  // its start may have been cut off later
    const bool beginsSlide = !keys.empty() && keys.front().time <= static_cast<double>(object.inPoint) + kTolerance;
    return object.flags & kHadPage || (beginsSlide && IsLargePicture(composition, object));
}

bool AreWords(const MVObject* object) { return object->flags & kIsWords; }
bool IsAddedSound(const MVObject* object) { return object->flags & (kIsWords | kIsSong); }

// Whatever else was copied with the slide
bool IsMarkOfSlide(const MVObject& object) {
    return object.Type() == MVNodeType::NullObject && object.flags & kIsSlide;
}

void MoveObjects(MVSourceComposition& from, const std::vector<MVObject*>& objects, MVSourceComposition& to,
                 const MVObject* behind = nullptr) {
    MVModelNode::Children taken;
    for (const MVObject* const object : objects) taken.push_back(from.TakeChild(*object));
    to.SpliceObjectList(std::move(taken), behind);
}

// The pasted objects as a show of their own, so that their keys don't make slides yet
struct PastedShow {
    PastedShow(MVSourceComposition& composition, const std::vector<MVObject*>& pasted);
    // The photo with which an object was copied: the last one that began before it, or soon after
    const MVObject& FindPhotoOf(const MVObject& object) const;

    MVSourceComposition objects;
    std::vector<MVObject*> photos;          // in order of time
    MVObject* slide = nullptr;              // stands for one that was copied with all that is on it
    bool areSlides = false;                 // such a one, or all slides of a show without photos
    std::map<MVSerial, MVString> headings;  // what texts over all slides said on that one, by their keys
    // What lay in front of something that is on all slides, such as a name on a bar
    std::vector<std::pair<MVSerial, std::vector<MVObject*>>> inFront;
    double tolerance;  // a photo or slide may last for a single frame
};

PastedShow::PastedShow(MVSourceComposition& composition, const std::vector<MVObject*>& pasted)
    : tolerance(GetSlideTolerance(composition)) {
    objects.aspect = composition.aspect;
    objects.format.frameRate = composition.format.frameRate;
    MoveObjects(composition, pasted, objects);
    const auto isSlide = [&](const MVObject* object) { return IsSlide(composition, *object); };
    // Small ones come onto the current page, whatever they had.
    if (!HasOnlySmallPictures(composition, pasted)) std::ranges::copy_if(pasted, std::back_inserter(photos), isSlide);
    std::ranges::stable_sort(photos, {}, &MVObject::GetStart);
    for (const MVObject* const photo : photos) tolerance = std::min(tolerance, GetTimeSpan(*photo).GetLength() / 2);
    // Elsewhere, the background of drawn slides is a photo.
    const bool hasDrawnSlides = HasDrawnSlides(composition) || HasDrawnSlides(objects);
    for (MVObject* const photo : photos) {
        if (IsPicture(*photo) && !hasDrawnSlides) photo->flags &= ~kHasPoses;
        if (!IsPicture(*photo) || !HasSlideKeys(*photo))
            photo->GetTransform().GetAnchor().AddKeyAtTime(static_cast<double>(photo->inPoint));
    }

    const auto wasSlide = std::ranges::find_if(pasted, [](const MVObject* object) { return IsMarkOfSlide(*object); });
    if (wasSlide != pasted.end()) slide = *wasSlide;
    if (slide) tolerance = std::min(tolerance, GetTimeSpan(*slide).GetLength() / 2);
    for (MVObject* const object : pasted) {
        if (slide && IsPicture(*object) && object->flags & kHadPage) RememberPhoto(*object);
    }
    objects.duration = slide ? slide->GetEnd() : 0;
    for (const MVObject* const object : pasted)
        objects.duration = std::max(objects.duration, IsSound(*object) ? 0 : object->GetEnd());
    const auto wasInShow = [](const MVObject* object) { return object->flags & kWasInShow; };
    areSlides = slide || (photos.empty() && std::ranges::all_of(pasted, wasInShow) && ListSlides(objects).size() > 1);
    const auto isSeen = [](const MVObject& object) { return !IsSound(object); };
    if (areSlides || std::ranges::none_of(composition.Objects(), isSeen)) return;
    UnmarkSlides(objects);
    for (MVObject& object : objects.Objects()) {  // it may have begun later than its slide
        for (MVAnimationBase* const mark : FindSlideMarks(object)) {
            if (mark->KeyList()[0].time > static_cast<double>(object.inPoint) - 1) continue;
            VisitParameter(*mark, [](auto& value) { value.DropKeys(0); });
        }
    }
}

const MVObject& PastedShow::FindPhotoOf(const MVObject& object) const {
    const uint32_t mark = object.flags & kPhotoMark;
    const auto own = std::ranges::find(photos, mark, [](const MVObject* photo) { return photo->flags & kPhotoMark; });
    if (mark && own != photos.end()) return **own;
    const auto getStart = [](const MVObject* photo) { return GetTimeSpan(*photo).start; };
    const auto next = std::ranges::upper_bound(photos, GetTimeSpan(object).start + tolerance, {}, getStart);
    return next == photos.begin() ? **next : *next[-1];
}

// Instead of the pasted object. What is attached to that follows the original.
void UseOriginal(PastedShow& pasted, MVObject& object, MVObject& original) {
    const std::vector<MVTransform*> attached = object.GetTransform().GetChildTransforms();
    for (MVTransform* const child : attached) child->LinkParent(&original.GetTransform());
    pasted.objects.TakeChild(object);
}

bool LastsThroughShow(const MVObject& object, const MVSlideArrangement& show, const std::vector<MVMusic>& music) {
    const auto has = [&](const MVMusic& each) { return !each.isWords && each.Has(object); };
    return IsSound(object) ? std::ranges::any_of(music, has) : show.IsForWholeShow(object);
}

// Slides that were copied from another film come without its music if there is some already, which goes on for most of
// that time: both would be heard at once. Behind the end of the show, songs follow each other.
void LeaveSongs(const MVEditorSession& session, PastedShow& pasted, const MVSourceComposition& composition,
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

// The object from which the copy was made; or in another version of the film, its other copy; or else the same picture
// or text at the same place, if it lasts through the show, such as a logo. Null if there is none.
MVObject* FindOriginal(const MVClipboard& clipboard, const MVSourceComposition& composition,
                       const MVSlideArrangement& show, const MVObject& copy) {
    MVObject* const original = clipboard.FindOriginal(composition, copy);
    if (original || IsSound(copy)) return original;  // LeaveSongs has chosen those
    if (MVObject* const whole = FindWhole(composition, copy)) return whole;
    for (MVObject& object : composition.Objects()) {
        const bool areTexts = object.Type() == MVNodeType::TextObject && copy.Type() == object.Type();
        const bool showSame = areTexts ? !IsRewritten(object, copy) : ShowSameFile(object, copy);
        if (showSame && HaveSamePlace(object, copy) && show.IsForWholeShow(object)) return &object;
    }
    return nullptr;
}

// The first of the songs that follow each other up to this one
const MVObject& FindFirstSong(const MVSourceComposition& objects, const MVObject& song) {
    const std::vector<MVObject*> all = objects.ListObjects();
    const auto last = std::ranges::find_if(all, [&](const MVObject* other) {
        return IsSound(*other) && other->GetStart() < song.GetStart() && other->GetEnd() == song.GetStart();
    });
    return last == all.end() ? song : FindFirstSong(objects, **last);
}

// True for a heading over several photos, for example. New slides may bring a part of it.
bool LiesOverPhotos(const MVObject& object, const MVSlideArrangement& show, size_t fewest) {
    const MVSlideRange home = show.FindHome(object);
    const auto isOtherPhoto = [&](const MVPage& page) { return page.ShowsPhoto() && page.photo != object.Serial(); };
    return !IsSound(object) && home.Count() >= fewest && std::ranges::any_of(show.GetPages(home), isOtherPhoto);
}

// Titles and music of the whole show return to all of it, and aren't doubled. Neither are headings that lie over the
// photos on both sides of the page before which the pasted ones come.
void ReturnWhatLasts(const MVClipboard& clipboard, PastedShow& pasted, MVSourceComposition& composition,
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
int64_t FindSceneEnd(const PastedShow& pasted, const MVObject& photo) {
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
void CloseGaps(PastedShow& pasted, int64_t start) {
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

// Pages that have lost their photo, each with the pasted one that takes its place
using Filled = std::map<size_t, MVSerial>;

// Photos return to what they have left behind, if any of that is shown, or the page after it. But if that has lost
// another photo, it is to be filled.
Filled FindLeftPages(const PastedShow& pasted, const MVSlideArrangement& show, size_t shown) {
    Filled filled;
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
    return isShown ? filled : Filled();
}

// Elsewhere, they fill the current page, and those after it, if these have lost other photos. Several photos that bring
// captions are slides of their own.
Filled FillLostPages(const PastedShow& pasted, const MVSlideArrangement& show, size_t shown) {
    Filled filled;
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
void FitToPages(PastedShow& pasted, const MVSlideArrangement& show, const Filled& filled) {
    if (pasted.objects.GetChildren().size() > pasted.photos.size()) return;
    for (auto photo = pasted.photos.begin(); photo != pasted.photos.end(); ++photo) {
        const auto page = std::ranges::find(filled, (*photo)->Serial(), &Filled::value_type::second);
        if (page == filled.end() || IsPlayed(**photo)) continue;
        const int64_t length = RoundToInteger(show.GetLengthFor(static_cast<double>((*photo)->duration), page->first));
        const std::span later(photo + 1, pasted.photos.end());
        const int64_t fade = later.empty() ? 0 : std::max<int64_t>((*photo)->GetEnd() - later[0]->GetStart(), 0);
        const int64_t way = length + fade - (*photo)->duration;
        (*photo)->duration += way;
        for (MVObject* const next : later) next->origin += way;
    }
}

// Adds pages to the row in front of `place`, or instead of those that they fill.
void AddPages(const MVSlideArrangement& added, const Filled& filled, size_t place, MVSlideArrangement& show) {
    const size_t firstSlide = show.slides.size(), firstPage = show.pages.size();
    std::vector<MVNewPage> row;
    auto next = show.row.begin();
    const auto keepUntil = [&](size_t page) {
        while (next != show.row.end() && next->source < page) row.push_back(*next++);
    };
    keepUntil(place);
    show.slides.insert(show.slides.end(), added.slides.begin(), added.slides.end());
    for (MVPage page : added.pages) {
        const auto lost = std::ranges::find(filled, page.photo, &Filled::value_type::second);
        const bool isNext = row.empty() || show.pages[row.back().source].photo != page.photo;
        if (lost != filled.end() && isNext) {
            keepUntil(lost->first);
            ++next;
        }
        page.slides = {page.slides.first + firstSlide, page.slides.last + firstSlide};
        show.pages.push_back(page);
        row.push_back(show.Keep(show.pages.size() - 1));
    }
    keepUntil(firstPage);
    show.row = std::move(row);
}

// When what is left on a page has to end: with its new photo, or if the old one returns, behind all that return with
// it.
double FindLatestEnd(const PastedShow& pasted, const MVSlideArrangement& show, const Filled& filled, size_t lostPage,
                     std::vector<MVPage>::const_iterator newPage) {
    const auto isOld = [mark = show.pages[lostPage].lostPhoto](const MVObject* photo) {
        return (photo->flags & kPhotoMark) == mark;
    };
    const bool isReturn = std::ranges::any_of(pasted.photos, isOld);
    const auto isOther = [&](const MVPage& page) {
        const bool fills = std::ranges::count(filled, page.photo, &Filled::value_type::second) > 0;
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
std::vector<PhotoBehind> MoveToPhotos(const PastedShow& pasted, MVSourceComposition& composition,
                                      const MVSlideArrangement& show, const Filled& filled,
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

// Words that only came along aren't selected: Delete isn't meant for them.
void ForgetPages(const MVSourceComposition& composition) {
    for (MVObject& object : composition.Objects()) {
        if (object.flags & kStayed) object.selected = false;
        object.flags &= ~kOnlyCopied;
    }
}

// The words from which the object was copied, if they are still there
MVObject* FindWordsThatStayed(const MVClipboard& clipboard, const MVSourceComposition& composition,
                              const MVObject& copy) {
    return copy.flags & kStayed ? clipboard.FindOriginal(composition, copy) : nullptr;
}

// The words go along, unless something else has taken their slide, or fills it: then they stay, and aren't doubled.
// What has lost its photo closes if nothing else is left there.
void TakeWordsAlong(const MVClipboard& clipboard, PastedShow& pasted, MVSourceComposition& composition,
                    const Filled& filled, MVSlideArrangement& show) {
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
        if (left == 0 && !contents[i].empty() && isEmpty && hasLostPhoto)
            std::erase_if(show.row, [&](const MVNewPage& page) { return page.source == i; });
    }
    for (const auto& [words, copy] : copies) pasted.objects.TakeChild(*copy);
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
bool ReturnBelowTitles(const MVClipboard& clipboard, PastedShow& pasted, const MVSourceComposition& composition,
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

void ReturnInFront(const PastedShow& pasted, MVSourceComposition& composition) {
    for (const auto& [serial, objects] : pasted.inFront) {
        const MVObject* const title = composition.FindObject(serial);
        if (title) MoveObjects(composition, objects, composition, title);  // without children that lay elsewhere
    }
}

// A speech that began with a slide has stayed on the next one when that was cut. In front of that, it begins with the
// slide again.
void ReturnSpeech(const MVClipboard& clipboard, PastedShow& pasted, MVSourceComposition& composition,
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

// Photos and captions may have keys from before their start.
void LeaveOutBefore(const MVObject& first, double tolerance, MVSlideArrangement& added) {
    const double start = GetTimeSpan(first).start + tolerance;
    std::erase_if(added.pages, [=](const MVPage& each) { return each.end < start; });
    if (!added.pages.empty()) added.pages[0].goesOn = false;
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
size_t PlaceSlides(const MVSourceComposition* film, const MVClipboard& clipboard, PastedShow& pasted,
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
    AddPages(added, {}, page < firstNew ? show.GetPagesLike(page).first : page, show);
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

// Places pasted photos with all that was copied with them, and returns the first new page.
size_t PlacePhotos(const MVClipboard& clipboard, PastedShow& pasted, MVSourceComposition& composition, size_t page,
                   MVSlideArrangement& show) {
    const bool wasEmpty = composition.GetChildren().empty();
    size_t place = page < show.pages.size() ? show.GetPagesLike(page).first : page;
    ReturnWhatLasts(clipboard, pasted, composition, show, place);
    if (wasEmpty) {  // its default length doesn't cut off longer songs
        for (const MVObject& song : composition.Objects())
            show.end = std::max(show.end, GetTimeSpan(song).end + 2 * show.tolerance);
    }
    Filled filled = FindLeftPages(pasted, show, place);
    if (filled.empty()) filled = FillLostPages(pasted, show, place);
    if (!filled.empty()) place = std::min(place, filled.begin()->first);
    TakeWordsAlong(clipboard, pasted, composition, filled, show);
    FitToPages(pasted, show, filled);
    CloseGaps(pasted, FindTimeForPages(composition));
    MVSlideArrangement added = KeepSlides(pasted.objects, true);
    LeaveOutBefore(*pasted.photos[0], pasted.tolerance, added);
    const size_t firstNew = show.pages.size();
    const std::vector<std::vector<MVObject*>> contents = ListContents(composition, show);
    AddPages(added, filled, place, show);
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
void PlaceObjects(MVProject& project, const MVClipboard& clipboard, PastedShow& pasted,
                  MVSourceComposition& composition, size_t page, MVSlideArrangement& show) {
    const bool isOnPage = page < show.pages.size(), wasEmpty = composition.GetChildren().empty();
    const MVSlideRange kept = isOnPage ? show.GetPagesLike(page) : MVSlideRange{0, page};
    Filled filled;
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
void RepeatHeadings(const PastedShow& pasted, const MVSourceComposition& composition, double start) {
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
    PastedShow pasted(composition, objects);
    if (!pasted.areSlides) SeparateDrawings(objects);
    if (pasted.areSlides && !pasted.slide) LeaveOutBehind(pasted.objects, clipboard.GetDuration());
    const bool hasPages = !pasted.photos.empty() || pasted.areSlides;
    MVSlideArrangement show = hasPages ? ListOrMakeSlides(composition) : KeepSlides(composition);
    show.isCopy = isCopy;
    const double time = hasPages ? FindTimeBehind(last, composition) : static_cast<double>(composition.currentTime);
    // New pages come behind the end of the show, but all else onto the slide that is seen there.
    const bool isAtEnd = show.pages.empty() || (hasPages && IsBehindLastPage(composition, show.pages, time));
    const size_t page = isAtEnd ? show.pages.size() : FindPageAtTime(show.pages, time);
    if (!show.pages.empty() && std::ranges::all_of(pasted.objects.ListObjects(), IsAddedSound))
        return PutSoundsOnSlide(project, composition, pasted.objects);
    size_t shown = page;
    const std::vector<MVAnswer> answers = hasPages ? std::vector<MVAnswer>() : ListAnswers(pasted.objects);
    if (!hasPages) {
        PlaceObjects(project, clipboard, pasted, composition, page, show);
    } else {
        LeaveSongs(session, pasted, composition, show, page);
        shown = pasted.areSlides ? PlaceSlides(FindFilm(project, clipboard), clipboard, pasted, composition, page, show)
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
