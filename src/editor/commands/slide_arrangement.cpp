#include "editor/commands/slide_arrangement.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <utility>

#include "editor/commands/slide_drawings.h"
#include "editor/commands/slide_fades.h"
#include "editor/commands/slide_keys.h"
#include "editor/commands/slide_music.h"
#include "editor/commands/slide_sounds.h"
#include "model/time_math.h"
#include "project/project_items.h"

namespace {

// Finds the places of objects in the new row.
class Row {
public:
    Row(const MVSlideArrangement& show, double gap) : show_(show), gap_(gap) {
        starts_.push_back(show.begin);
        for (const MVNewPage& page : show.row) starts_.push_back(starts_.back() + page.GetLength());
        size_t next = 0;
        const auto isNext = [&](const MVNewPage& page) { return page.source == next++; };
        const bool hasNewPages = show.pages.back().start >= show.end;
        if (const size_t count = show.CountPages(); count > 0)
            pagesEnd_ = std::min(show.pages[count - 1].end, show.end);
        keepsOrder_ = !hasNewPages && show.row.size() == show.pages.size() && std::ranges::all_of(show.row, isNext);
    }

    double GetEnd() const { return show_.GetEnd(); }
    // How long the photo of a new page is still there after it.
    double GetFadeOut(size_t page) const;

    std::vector<MVPlacement> Place(const MVObject& object) const;
    std::vector<MVPlacement> PlaceSound(const MVObject& sound, const MVMusic& music,
                                        const std::vector<MVMusic>& all) const;
    double PlaceBookmark(double time) const;

private:
    const MVPage& GetSource(size_t page) const { return show_.pages[show_.row[page].source]; }
    // The new page with which something begins that lasts through the show, and began with that page before
    size_t FindBeginning(size_t home) const;
    // The new time of what was seen at that time on the source of the page. Around the page, distances stay.
    double MapTime(size_t page, double time) const;
    // What lies behind the last page, where only music may go on, or beyond the end of the show, stays there, instead
    // of covering new pages.
    MVTimeSpan StayBeyondEnd(const MVTimeSpan& span) const {
        const double way = span.start < show_.end ? std::min(GetEnd() - show_.end, 0.0)
                                                  : GetEnd() - std::min(span.start, show_.end + gap_);
        return {span.start + way, span.end + way};
    }
    MVPlacement PlaceOnPages(const MVObject& object, const MVSlideRange& home, const MVSlideRange& pages) const;
    MVPlacement PlaceOnAll(const MVObject& object) const;
    void AddSlides(MVPlacement& placement, const MVSlideRange& pages) const;

    const MVSlideArrangement& show_;
    const double gap_;             // see FindGapBeyondEnd
    std::vector<double> starts_;   // of the new pages, and the end
    double pagesEnd_ = show_.end;  // of the existing ones
    bool keepsOrder_;
};

double Row::GetFadeOut(size_t page) const {
    if (page + 1 >= show_.row.size() || !GetSource(page).photo) return 0;
    const MVPage& next = GetSource(page + 1);
    const double before = next.fadeIn > 0 ? next.fadeIn : GetSource(page).fadeOut;
    const double fade = MapTime(page + 1, next.start + before) - starts_[page + 1];
    size_t last = page + 2;
    while (last < show_.row.size() && GetSource(last).goesOn) ++last;
    const double length = starts_[last] - starts_[page + 1];
    return std::min(fade, std::max(length - 2 * show_.tolerance, 0.0));  // the next photo must be seen alone
}

size_t Row::FindBeginning(size_t home) const {
    const auto hasPhoto = [&](const MVNewPage& page) { return show_.pages[page.source].HasPhoto(); };
    const auto first = std::ranges::find_if(show_.row, hasPhoto);
    return home == 0 || first == show_.row.end() ? 0 : static_cast<size_t>(first - show_.row.begin());
}

double Row::MapTime(size_t page, double time) const {
    const MVPage& source = GetSource(page);
    if (time < source.start) return starts_[page] + time - source.start;
    double start = starts_[page];
    for (size_t i = source.slides.first; i < source.slides.last; ++i) {
        const MVSlide& slide = show_.slides[i];
        const double length = show_.row[page].lengths[i - source.slides.first];
        // The photo comes to fill a gap at its end, together with what lies on it.
        const bool isFilled = i + 1 == source.slides.last && !IsSame(length, slide.GetLength());
        const double end = isFilled && source.end - source.rest > slide.start ? source.end - source.rest : slide.end;
        if (time < slide.end) return start + std::min((time - slide.start) / (end - slide.start), 1.0) * length;
        start += length;
    }
    return start + time - source.end;
}

void Row::AddSlides(MVPlacement& placement, const MVSlideRange& pages) const {
    placement.pages = pages;
    placement.begin = starts_[pages.first];
    placement.isKept = show_.slides.size() > 1 || !show_.hasAllKeys;
    placement.keepsOrder = keepsOrder_;
    for (size_t i = pages.first; i < pages.last; ++i) {
        const MVPage& source = GetSource(i);
        for (size_t slide = source.slides.first; slide < source.slides.last; ++slide) {
            const double length = show_.row[i].lengths[slide - source.slides.first];
            const bool goesOn = placement.slides.empty() || placement.slides.back().source + 1 == slide;
            placement.isKept &= goesOn && IsSame(length, show_.slides[slide].GetLength());
            placement.slides.push_back({slide, length, slide == source.slides.first});
        }
    }
}

// It keeps its distance from both ends, but is still there for most of the first and last page: otherwise, it would be
// taken for what belongs only to some pages. A clip that has nothing more to show could last longer. If it began after
// the opening titles, it does so again.
MVPlacement Row::PlaceOnAll(const MVObject& object) const {
    const MVTimeSpan span = GetTimeSpan(object);
    const auto limit = [](double distance, const MVNewPage& page) {
        return std::clamp(distance, 0.0, std::max(page.GetLength() / 2 - 1, 0.0));
    };
    const size_t home = show_.FindFirstPage(span) < show_.FindFirstPhoto() ? 0 : show_.FindFirstPhoto();
    const size_t first = FindBeginning(home);
    // It ends with what is seen last, unless it was also there in the empty time behind that.
    const double seenEnd = show_.pages[show_.CountPages() - 1].end;
    const bool wasInRest = span.end > seenEnd + show_.tolerance;
    const double oldEnd = wasInRest ? show_.end : seenEnd, newEnd = wasInRest ? GetEnd() : starts_.back();
    const double lead = limit(span.start - show_.pages[home].start, show_.row[first]),
                 rest = IsPlayedToItsEnd(object) ? 0 : limit(oldEnd - span.end, show_.row.back());
    MVPlacement placement{{GetSource(first).start + lead, span.end}, {starts_[first] + lead, newEnd - rest}};
    if (object.GetSourceDuration() > 0) placement.from.start = span.start;
    if (span.start < show_.begin) placement.from.start = placement.to.start = span.start;  // before the first slide
    AddSlides(placement, {first, show_.row.size()});
    placement.lastsOn = !keepsOrder_;
    placement.stops = show_.row.back().source + 1 != show_.CountPages();
    return placement;
}

// `home` are the pages on which it was, and `pages` new ones that follow each other.
MVPlacement Row::PlaceOnPages(const MVObject& object, const MVSlideRange& home, const MVSlideRange& pages) const {
    const MVTimeSpan span = GetTimeSpan(object);
    const MVPage &first = GetSource(pages.first), &last = GetSource(pages.last - 1);
    MVPlacement placement{{first.start, last.end}, {starts_[pages.first], starts_[pages.last]}};
    AddSlides(placement, pages);
    placement.isPhoto = last.photo == object.Serial();
    placement.lastsOn = home.Count() > 1 && !keepsOrder_;
    // In the timeline, a photo may have got an earlier start than its slide. It keeps that if there is time for it.
    const double lead = first.start - span.start;
    const bool hasTime = pages.first == 0 ? home.first == 0 : span.start >= show_.begin;
    const bool begins = show_.row[pages.first].source == home.first,
               ends = show_.row[pages.last - 1].source + 1 == home.last;
    // What began in the empty moment after the photo before only does so behind that one.
    const bool beganAfterIt = home.first > 0 && lead < show_.pages[home.first - 1].rest + show_.tolerance;
    const bool isBehindIt = pages.first > 0 && show_.row[pages.first - 1].source + 1 == home.first;
    if (begins && (lead <= 0 || (lead >= show_.tolerance && hasTime))) {
        placement.from.start = span.start;
        if (lead <= 0 || !beganAfterIt || isBehindIt) placement.to.start = MapTime(pages.first, span.start);
    }
    const double fadeOut = GetFadeOut(pages.last - 1), rest = span.end - last.end;
    const size_t next = show_.row[pages.last - 1].source + 1;
    const bool isFollowedByOther = pages.last == show_.row.size() || show_.row[pages.last].source != next;
    placement.stops = !placement.isPhoto && isFollowedByOther;
    placement.ends = ends;
    if (!ends) {
        if (placement.isPhoto) placement.fadeOut = fadeOut;
        return placement;
    }
    placement.keepsKeys = begins && placement.isKept && show_.IsSlideShow();
    placement.keepsEnd = placement.isPhoto;
    // In the timeline, a photo may have got an earlier end. That gap remains until the page gets another length.
    const bool isAsLong = IsSame(show_.row[pages.last - 1].GetLength(), last.GetLength());
    const bool hasGap = isAsLong && rest < -show_.tolerance && !IsPlayedToItsEnd(object);
    if (placement.isPhoto ? hasGap : rest <= 0) {
        placement.from.end = span.end;
        placement.to.end = MapTime(pages.last - 1, span.end);
        if (object.GetSourceDuration() > 0 && home.Count() == 1 && rest < -show_.tolerance)  // a clip keeps its pace
            placement.to.end = std::min(placement.to.start + placement.from.GetLength(), starts_[pages.last]);
        // If another photo now fades in over that of the page, what is drawn on it stays as long. Of two captions,
        // nobody could read any.
        const bool isDrawnOnIt = !placement.isPhoto && object.Type() != MVNodeType::TextObject;
        const bool endsWithPhoto = last.photo && !last.isTitle && rest > -show_.tolerance;
        const bool fadesNow = fadeOut > 0 && GetSource(pages.last).seen > GetSource(pages.last).start + show_.tolerance;
        if (isDrawnOnIt && endsWithPhoto && fadesNow && show_.GetFadeAfter(home.last - 1) == 0)
            placement.fadeOut = fadeOut;
    } else if (rest > 0 && home.last == show_.CountPages() && pages.last == show_.row.size()) {
        placement.fadeOut = rest;  // beyond the end, as the show may get longer again
    } else if (placement.isPhoto) {
        placement.fadeOut = fadeOut;
        if (last.fadeOut > 0 && fadeOut > 0) placement.fadePace = fadeOut / last.fadeOut;
        placement.keepsKeys &= placement.fadePace == 1;
    } else {
        // What was dragged somewhat beyond its page keeps that, unless its page was the last one, or is that now.
        const bool isFollowed = home.last != show_.CountPages() && pages.last < show_.row.size();
        const double beside = isFollowed ? std::max(rest - show_.GetFadeAfter(home.last - 1), 0.0) : 0;
        placement.fadeOut = std::min(rest, fadeOut + beside);
    }
    return placement;
}

std::vector<MVPlacement> Row::Place(const MVObject& object) const {
    const MVTimeSpan span = GetTimeSpan(object);
    const bool isDivided = std::ranges::count(show_.divided, object.Serial()) > 0;
    const MVSlideRange home = isDivided ? show_.FindHomeWith(object, show_.ownPage) : show_.FindHome(object);
    if (home.Count() == 0) {
        const MVTimeSpan to = span.start < show_.begin ? span : StayBeyondEnd(span);
        return {{.from = span, .to = to, .keepsKeys = true}};
    }
    // A clip, or a nested composition, begins anew on each copy of its page.
    const bool beginsAnew = object.GetSourceDuration() > 0 && show_.CountPages() == 1 && show_.row.size() > 1;
    // It may be on all photos, but not on the opening before them.
    const size_t first = show_.FindFirstPage(span);
    const bool isLeft = std::ranges::any_of(show_.row, [=](const MVNewPage& page) { return page.source >= first; });
    if (!isDivided && !beginsAnew && isLeft && show_.IsForWholeShow(object)) return {PlaceOnAll(object)};
    // Pages that follow each other share the object, unless it begins or ends between them. A photo, or what lies on
    // one, is copied with it.
    const bool wasOnAll = object.flags & kWasOnAll;
    const bool isShared = home.Count() > 1 || wasOnAll || (!show_.IsSlideShow() && !object.isSketch);
    const auto isNextOwn = [&](size_t page) {  // after other new photos
        while (page < show_.row.size() && show_.row[page].isNewPhoto) ++page;
        return page < show_.row.size() && home.Has(show_.row[page].source) && object.GetSourceDuration() == 0;
    };
    std::vector<MVSlideRange> parts;
    size_t last = home.first;  // the page before, if that has it
    for (size_t i = 0; i < show_.row.size(); ++i) {
        const size_t source = show_.row[i].source;
        const bool follows = !parts.empty() && parts.back().last == i;
        if (wasOnAll && show_.row[i].isNewPhoto && (follows || isNextOwn(i)))
            follows ? void(parts.back().last = i + 1) : parts.push_back({i, i + 1});
        if (!home.Has(source)) continue;
        const bool isOwn = isDivided && (i == show_.ownPage || i == show_.ownPage + 1);
        const bool isNext = follows && isShared && !isOwn;
        const bool reachesEnd = span.end > show_.pages[last].end - show_.tolerance;
        const bool reachesStart = span.start < show_.pages[source].start + show_.tolerance;
        const bool isInOrder =
            last + 1 == source || object.GetSourceDuration() == 0;  // a clip goes on with its next part
        if (isNext && reachesEnd && reachesStart && isInOrder) {
            parts.back().last = i + 1;
        } else {
            parts.push_back({i, i + 1});
        }
        last = source;
    }
    std::vector<MVPlacement> places;
    for (const MVSlideRange& pages : parts) places.push_back(PlaceOnPages(object, home, pages));
    // What lies before the first slide stays there, unless its photo was only dragged away from it somewhat.
    const MVTimeSpan early{span.start, show_.begin};
    const MVSlideRange photo = show_.GetPagesLike(home.first);
    const bool isOnPhoto =
        home.last <= photo.last && IsMostlyWithin(span, {show_.begin, show_.pages[photo.last - 1].end});
    const bool isKept = isOnPhoto || (!places.empty() && places[0].to.start < show_.begin);
    if (show_.begin > 0 && early.GetLength() > show_.tolerance && !isKept)
        places.insert(places.begin(), {.from = early, .to = early, .keepsKeys = true});
    const auto own =
        std::ranges::find_if(places, [&](const MVPlacement& each) { return each.pages.Has(show_.ownPage); });
    if (isDivided && own != places.end()) std::iter_swap(places.begin(), own);
    return places;
}

// Words go with their page, at their full length. So does the start of music, unless it begins with the show.
std::vector<MVPlacement> Row::PlaceSound(const MVObject& sound, const MVMusic& music,
                                         const std::vector<MVMusic>& all) const {
    const MVTimeSpan span = GetTimeSpan(sound);
    const double musicStart = music.GetStart();
    const double end = sound.flags & kIsWords ? show_.end : pagesEnd_;  // words stay with their page
    const bool isBeyondEnd = musicStart >= end && show_.FindHome({musicStart, music.GetEnd()}).Count() == 0;
    if (isBeyondEnd) return {{.to = StayBeyondEnd(span)}};
    const bool hasNewEnd = show_.row.back().source >= show_.CountPages();
    const bool hasNextSong = hasNewEnd && std::ranges::any_of(all, [&](const MVMusic& other) {  // with pasted photos
                                 return other.GetStart() >= show_.end && !(other.sounds[0]->flags & kIsWords) &&
                                        show_.FindHome({other.GetStart(), other.GetEnd()}).Count() > 1;
                             });
    const auto place = [&](double newStart) {
        const double start = newStart + span.start - musicStart, end = start + span.GetLength();
        const bool isLast = &sound == music.sounds.back() && !music.isWords && start < GetEnd();
        const bool endsWithShow = isLast && ((span.end > show_.end - show_.tolerance && !hasNextSong) ||
                                             (newStart == musicStart && end > GetEnd()));
        return MVPlacement{.to = {start, endsWithShow ? GetEnd() : end}};
    };
    const size_t home = show_.FindFirstPage({musicStart, music.GetEnd()});
    if (musicStart < show_.begin || (home == 0 && !music.isWords)) return {place(musicStart)};
    if (!music.isWords && home == show_.FindFirstPhoto())
        return {place(std::max(starts_[FindBeginning(home)] + musicStart - show_.pages[home].start, show_.begin))};
    const MVSlideRange photo = show_.GetPagesLike(home);
    // From the start of the page. If that gets too short, they begin earlier.
    const auto getDistance = [&](double newLength) {
        const MVPage& page = show_.pages[home];
        const double distance = musicStart - page.start, rest = newLength - (music.GetEnd() - musicStart);
        return std::min(distance, std::max(distance * newLength / page.GetLength(), rest));
    };
    std::vector<MVPlacement> places;
    for (size_t i = 0; i < show_.row.size(); ++i) {
        // If only a pose on their photo is repeated, they are heard once.
        const bool isRepeated = music.isWords && photo.Count() == 1 && !show_.row[i].isSilent;
        if (show_.row[i].source == home && (places.empty() || isRepeated))
            places.push_back(place(std::max(starts_[i] + getDistance(show_.row[i].GetLength()), show_.begin)));
    }
    if (!places.empty()) return places;
    const auto isLeft = [&](const MVNewPage& page) { return photo.Has(page.source); };
    const auto rest = std::ranges::find_if(show_.row, isLeft);  // other poses on the photo
    if (rest != show_.row.end()) return {place(starts_[static_cast<size_t>(rest - show_.row.begin())])};
    if (music.isWords) {
        const std::optional<size_t> later = FindLaterPage(music, all, show_);
        return later ? std::vector{place(starts_[*later])} : std::vector<MVPlacement>();
    }
    const auto isLater = [=](const MVNewPage& page) { return page.source > home; };
    const auto next = std::ranges::find_if(show_.row, isLater);  // goes on with that page
    return {place(starts_[static_cast<size_t>(next - show_.row.begin())])};
}

// It goes with its page. If that is deleted, it stays where the next one begins.
double Row::PlaceBookmark(double time) const {
    if (time < show_.begin) return time;
    if (time >= pagesEnd_) return StayBeyondEnd({time, time}).start;
    const size_t home = FindPageAtTime(show_.pages, time);
    const auto own = std::ranges::find(show_.row, home, &MVNewPage::source);
    if (own != show_.row.end()) return MapTime(static_cast<size_t>(own - show_.row.begin()), time);
    const auto next = std::ranges::find_if(show_.row, [=](const MVNewPage& page) { return page.source > home; });
    return starts_[static_cast<size_t>(next - show_.row.begin())];
}

using Parts = std::vector<MVObject*>;  // the object and its copies

Parts Divide(MVSourceComposition& composition, MVObject& object, size_t count) {
    Parts parts{&object};
    while (parts.size() < count) {
        MVObject& copy = composition.InsertChild(composition.IndexOfChild(object), CloneNode(object));
        // Not the text's own function, so that a text goes on naming itself after its letters.
        copy.MVObject::SetName(MakeCopyName(composition, object));
        parts.push_back(&copy);
    }
    return parts;
}

// If a parent was divided, what is attached to it follows the part on the same page.
void LinkParents(const std::map<const MVTransform*, Parts>& divided) {
    for (const auto& [original, parts] : divided) {
        for (MVObject* const part : parts) {
            const auto parents = divided.find(part->GetTransform().GetParentTransform());
            if (parents == divided.end()) continue;
            const auto getTogether = [part](const MVObject* parent) {
                return GetSharedTime(GetTimeSpan(*parent), GetTimeSpan(*part));
            };
            MVObject* const parent = *std::ranges::max_element(parents->second, {}, getTogether);
            part->GetTransform().LinkParent(&parent->GetTransform());
        }
    }
}

// A title that is attached to the object keeps the place that it has on the other slides.
void DeleteWithPage(MVSourceComposition& composition, MVObject& object, bool isOnFirst) {
    const int64_t now = std::exchange(composition.currentTime, isOnFirst ? object.GetEnd() : object.GetStart());
    composition.DeleteObject(object);
    composition.currentTime = now;
}

// What lies on a photo belongs to that.
bool IsDrawing(const MVSlideArrangement& show, const MVObject& object) {
    const MVSlideRange home = show.FindHome(object);
    if (IsNeverSeen(object) || home.Count() == 0) return false;
    return !show.IsSlideShow() || show.pages[home.first].isDrawn;
}

// Puts a photo in front of the one before it, or behind that, together with its captions.
void PutBeside(MVSourceComposition& composition, const MVObject& earlier, const MVObject& later, bool inFront) {
    const size_t place = composition.IndexOfChild(later), target = composition.IndexOfChild(earlier);
    if ((place < target) == inFront) return;
    const std::vector<MVObject*> objects = composition.ListObjects();
    MVModelNode::Children moved;
    for (size_t i = std::min(place, target); i <= std::max(place, target); ++i) {
        const MVObject& object = *objects[i];
        const bool isWithin = IsMostlyWithin(GetTimeSpan(object), GetTimeSpan(later));
        if (&object == &later || (inFront && isWithin && !IsSound(object)))
            moved.push_back(composition.TakeChild(object));
    }
    composition.SpliceObjectList(std::move(moved), &earlier, !inFront);
}

// A show may last longer than what is seen on its last page, for example as long as its music.
void LeaveEmptyEnd(const MVSourceComposition& composition, MVSlideArrangement& show) {
    if (show.pages.empty() || show.pages.back().rest < show.tolerance) return;
    MVPage& last = show.pages.back();
    double rest = std::min(last.rest, show.slides.back().GetLength() - 1);
    for (const MVObject& object : composition.Objects()) {  // captions may last longer than their photo
        const bool isOnIt = !IsNeverSeen(object) && show.FindHome(object).last == show.pages.size();
        if (isOnIt && !show.IsForWholeShow(object)) rest = std::min(rest, show.end - GetTimeSpan(object).end);
    }
    if (rest < show.tolerance) return;
    show.empty = rest;
    last.rest -= rest;
    last.end = show.slides.back().end -= rest;
}

// A shorter duration may have cut the last photo. If that is no longer the last one, the photos beyond the end come
// nearer by this time, as the show may get longer again.
double FindGapBeyondEnd(const MVSourceComposition& composition, const MVSlideArrangement& show) {
    double next = HUGE_VAL;
    for (const MVObject& object : composition.Objects()) {
        const bool isBeyondEnd = GetTimeSpan(object).start >= show.end && show.FindHome(object).Count() == 0;
        if (isBeyondEnd && IsPhoto(composition, object)) next = std::min(next, GetTimeSpan(object).start);
    }
    return next == HUGE_VAL || show.row.back().source + 1 == show.CountPages() ? 0 : next - show.end;
}

// Objects keep their lengths, also those that show it in other compositions: it may get longer again.
void SetDuration(MVProject& project, MVSourceComposition& composition, int64_t duration) {
    std::vector<std::pair<MVObject*, int64_t>> lengths;
    for (const auto& each : project.compositions) {
        for (MVObject& object : each->Objects()) lengths.emplace_back(&object, object.duration);
    }
    SetCompositionDuration(project, composition, duration);
    for (const auto& [object, length] : lengths) {
        const bool hasLostStart = object->GetSource() == &composition && object->speed < 0;
        if (hasLostStart) object->inPoint -= length - object->duration;
        object->duration = length;
    }
}

// Without slides, the objects stay. But a photo that was added as a slide goes with that, together with what is on it.
// What lies beyond the end of the show may come back when that gets longer.
void DropSlides(MVSourceComposition& composition, const MVSlideArrangement& show) {
    const bool hasOnlyPhoto = show.pages.size() == 1 && show.pages[0].HasPhoto();
    for (MVObject* const each : composition.ListObjects()) {
        MVObject& object = *each;
        if (show.FindHome(object).Count() == 0) continue;
        if (hasOnlyPhoto && (!IsSound(object) || object.flags & (kIsWords | kFollowsWords))) {
            composition.DeleteObject(object);
            continue;
        }
        for (const MVSlideLook& look : kSlideLooks) {
            MVAnimationBase* const parameter = FindLook(object, look.id);
            if (!parameter || !parameter->HasKeys()) continue;
            VisitParameter(*parameter, [&](auto& value) { value.DropKeys(static_cast<double>(object.inPoint)); });
        }
    }
}

}  // namespace

double MVNewPage::GetLength() const { return std::accumulate(lengths.begin(), lengths.end(), 0.0); }

void MVNewPage::SetLength(double length) {
    const double before = GetLength(), rest = lengths[main] + length - before;
    if (rest >= length / 4) {
        lengths[main] = rest;
    } else {
        for (double& slide : lengths) slide = std::max(std::round(slide * length / before), 1.0);
        lengths[main] = std::max(lengths[main] + length - GetLength(), 1.0);
    }
}

double MVSlideArrangement::GetStart(size_t newPage) const {
    double time = begin;
    for (size_t i = 0; i < std::min(newPage, row.size()); ++i) time += row[i].GetLength();
    return time;
}

double MVSlideArrangement::GetEnd() const {
    const double last = GetStart(row.size());
    return std::max(last, std::min(last + empty, end));
}

double MVSlideArrangement::GetLengthFor(double image, size_t page) const {
    const double length = pages[page].GetLength();
    return page + 1 < pages.size() ? length : std::clamp(image, length, length + empty);
}

MVNewPage MVSlideArrangement::Keep(size_t page) const {
    MVNewPage kept{page, {}};
    double longest = 0;
    for (size_t i = pages[page].slides.first; i < pages[page].slides.last; ++i) {
        const double length = slides[i].GetLength();
        if (slides[i].start > pages[page].seen - tolerance && length > longest) {
            kept.main = kept.lengths.size();
            longest = length;
        }
        kept.lengths.push_back(length);
    }
    return kept;
}

size_t MVSlideArrangement::CountPages() const {
    return static_cast<size_t>(std::ranges::count_if(pages, [&](const MVPage& page) { return page.start < end; }));
}

size_t MVSlideArrangement::FindFirstPhoto() const {
    const auto found = std::ranges::find_if(pages, &MVPage::HasPhoto);
    const auto first = static_cast<size_t>(found - pages.begin());
    return first < pages.size() && GetPagesLike(first).last < CountPages() ? first : 0;
}

bool MVSlideArrangement::IsSlideShow() const {
    return copiesPhoto || (pages.size() > 1 && std::ranges::any_of(pages, &MVPage::HasScene));
}

double MVSlideArrangement::GetFadeAfter(size_t page) const {
    return page + 1 < pages.size() && !pages[page + 1].goesOn ? std::max(pages[page].fadeOut, pages[page + 1].fadeIn)
                                                              : 0;
}

bool MVSlideArrangement::IsBeside(const MVTimeSpan& span, size_t page) const {
    const MVPage& other = pages[page];
    const MVTimeSpan seen{other.start, other.end - other.rest};
    return GetSharedTime(span, seen) < std::min(span.GetLength() / 4, seen.GetLength() / 2);
}

size_t MVSlideArrangement::FindFirstPage(const MVTimeSpan& span) const {
    const size_t first = FindPageAtTime(pages, span.start + std::min(tolerance, span.GetLength() / 2));
    if (first + 1 >= pages.size() || span.end <= pages[first + 1].start) return first;
    const bool hasScene = pages[first].HasScene() || pages[first + 1].HasPhoto();
    return first + (hasScene && IsBeside(span, first));
}

MVSlideRange MVSlideArrangement::FindHome(const MVTimeSpan& span) const {
    const double slack = std::min(tolerance, span.GetLength() / 2);
    const size_t first = FindFirstPage(span);
    size_t last = std::max(FindPageAtTime(pages, span.end - slack), first);
    if (pages.empty() || span.end - slack <= pages[0].start || span.start + slack >= pages[first].end) return {};
    const double fade = last > first ? GetFadeAfter(last - 1) : 0;
    if (last > first && pages[last].HasScene() && IsBeside({span.start, span.end - fade}, last)) --last;
    return {first, last + 1};
}

MVSlideRange MVSlideArrangement::GetPagesLike(size_t page) const {
    MVSlideRange like{page, page + 1};
    while (pages[like.first].goesOn) --like.first;
    while (like.last < pages.size() && pages[like.last].goesOn) ++like.last;
    return like;
}

size_t MVSlideArrangement::FindPlaceFor(size_t page, size_t place) const {
    const auto isBetweenPoses = [&](size_t index) {
        if (index == 0 || index >= row.size()) return false;
        const MVSlideRange photo = GetPagesLike(row[index].source);
        return photo.Has(row[index - 1].source) && !photo.Has(page);
    };
    while (isBetweenPoses(place)) --place;
    return place;
}

MVSlideRange MVSlideArrangement::FindHome(const MVObject& object) const {
    const auto own = std::ranges::find(pages, object.Serial(), &MVPage::photo);
    return own == pages.end() || own->isTitle ? FindHome(GetTimeSpan(object))
                                              : GetPagesLike(static_cast<size_t>(own - pages.begin()));
}

MVSlideRange MVSlideArrangement::FindHomeWith(const MVObject& object, size_t page) const {
    const MVSlideRange home = FindHome(object);
    if (home.Count() == 0 || GetSharedTime(GetTimeSpan(object), pages[page]) < tolerance) return home;
    return {std::min(home.first, page), std::max(home.last, page + 1)};
}

bool MVSlideArrangement::HasAllFollowers(const MVObject& parent) const {
    std::vector<MVTransform*> followers = parent.GetTransform().GetChildTransforms();
    std::erase_if(followers, [&](const MVTransform* each) {  // copies elsewhere
        return !each->Parent() || each->Parent()->Parent() != parent.Parent();
    });
    const MVSlideRange home = FindHome(parent);
    return !followers.empty() && std::ranges::all_of(followers, [&](const MVTransform* each) {
        const auto& follower = static_cast<const MVObject&>(*each->Parent());
        const MVSlideRange own = FindHome(follower);
        return own.first >= home.first && own.last <= home.last && !IsForWholeShow(follower);
    });
}

bool MVSlideArrangement::IsForWholeShow(const MVObject& object) const {
    if (object.Type() == MVNodeType::NullObject) return !HasAllFollowers(object);
    if (object.flags & kHasPoses && !IsPicture(object) && IsSlideShow()) return false;  // belongs to its slides
    const MVTimeSpan span = GetTimeSpan(object);
    const size_t count = CountPages();
    const auto hasPhoto = [](const MVPage& page) { return page.photo && !page.isTitle; };
    // The first photos come in front of what was there without any, which ends with its slides.
    if (pages.size() > count && std::ranges::none_of(std::span(pages).first(count), hasPhoto)) return false;
    if (count > 1 && GetPagesLike(0).last < count) {
        // A film may begin before its first slide. Its last title isn't for all of it, but a title over all photos is.
        const size_t home = FindFirstPage(span), firstPhoto = FindFirstPhoto();
        if (home > 0 && home < firstPhoto) return false;  // begins between the opening titles
        const MVPage& first = pages[firstPhoto];
        const double firstMiddle = ((first.HasScene() ? first.start : 0) + first.end) / 2;
        const double lastMiddle = (pages[count - 1].start + pages[count - 1].end) / 2;
        return span.start < firstMiddle && span.end > lastMiddle &&
               std::ranges::count(pages, object.Serial(), &MVPage::photo) == 0;
    }
    // Nothing tells a title or a background from what belongs to the only page, unless others are added. A clip has
    // nothing more to show after its end.
    return count > 0 && pages.size() == count && !copiesPhoto && !IsPlayedToItsEnd(object) &&
           2 * span.GetLength() > end - begin;
}

void MVSlideArrangement::MarkSlides(const MVSourceComposition& composition) const {
    if (row.empty()) return;  // no slides are shown
    const auto hasPhoto = [&](const MVNewPage& page) {
        return pages[page.source].photo && !pages[page.source].isTitle;
    };
    const bool hasPhotos = std::ranges::any_of(row, hasPhoto);
    std::vector<MVSlide> marked;
    std::vector<double> drawn;
    double time = begin;
    for (const MVNewPage& page : row) {
        const MVPage& source = pages[page.source];
        // Where only words were left, the next slide is empty.
        const bool isDrawn = !source.HasScene() || (source.hasLostPhoto && page.isSilent);
        if (isDrawn) drawn.push_back(time);
        for (const double length : page.lengths) {
            const MVSlide slide{std::exchange(time, time + length), time};
            if (isDrawn || !hasPhotos) marked.push_back(slide);
        }
    }
    ::MarkSlides(composition, marked);
    RememberDrawnPages(composition, drawn);
}

MVSlideArrangement KeepSlides(const MVSourceComposition& composition, bool isPart) {
    MVSlideArrangement show;
    show.slides = ListSlides(composition);
    show.pages = ListPages(composition, show.slides, isPart);
    show.begin = show.slides.empty() ? 0 : show.slides.front().start;
    show.end = static_cast<double>(composition.duration);
    show.tolerance = GetSlideTolerance(composition);
    LeaveEmptyEnd(composition, show);
    for (size_t i = 0; i < show.pages.size(); ++i) show.row.push_back(show.Keep(i));
    return show;
}

void ArrangeObjects(MVProject& project, MVSourceComposition& composition, MVSlideArrangement& show) {
    struct Move {
        MVObject* object;
        MVTimeSpan span;
        std::vector<MVPlacement> places;  // empty if its pages are deleted
    };
    if (show.row.empty()) return DropSlides(composition, show);
    UnmarkSlides(composition);
    RememberPages(composition, show.pages);
    const std::vector<MVMusic> allMusic = ListMusic(composition, show);
    if (!show.keepsLengths) KeepWordsApart(composition, allMusic, show);
    const Row row(show, FindGapBeyondEnd(composition, show));
    const bool hasPhotos = std::ranges::any_of(show.pages, &MVPage::HasPhoto);
    std::vector<Move> moves;
    for (const MVMusic& music : allMusic) {
        for (MVObject* const sound : music.sounds)
            moves.push_back({sound, GetTimeSpan(*sound), row.PlaceSound(*sound, music, allMusic)});
    }
    for (MVObject& object : composition.Objects()) {
        if (IsSound(object)) continue;
        const MVSlideRange home = show.FindHome(object);
        // An image behind several drawn slides stays their background, also on one of them.
        const bool isBackground = object.Type() == MVNodeType::ImageObject && home.Count() > 1 && !show.IsSlideShow();
        if (isBackground) object.flags |= kHasPoses;
        const bool isDivided = std::ranges::count(show.divided, object.Serial()) > 0;
        if (isDivided && hasPhotos && show.IsForWholeShow(object)) object.flags |= kWasOnAll;
        MVTimeSpan span = GetTimeSpan(object);
        if (home.Count() > 0) span.end = std::min(span.end, show.pages[home.last - 1].end);
        moves.push_back({&object, span, row.Place(object)});
    }

    for (LTimeLineBookmark& bookmark : composition.bookmarks) {
        const double time = row.PlaceBookmark(static_cast<double>(bookmark.time));
        bookmark.time = TimeOnFrame(time, composition.format.frameRate);
    }

    const int64_t duration = RoundToInteger(row.GetEnd());
    if (duration > 0) SetDuration(project, composition, duration);
    std::map<const MVTransform*, Parts> divided;
    std::map<size_t, MVObject*> photos, last;  // by the new pages with which they begin, and those after them
    for (const auto& [object, span, places] : moves) {
        if (places.empty()) {
            DeleteWithPage(composition, *object, show.FindHome(span).first == 0);
            continue;
        }
        if (std::max(places.size(), show.pages.size()) > 1 && IsDrawing(show, *object)) RememberDrawing(*object);
        const Parts parts = divided[&object->GetTransform()] = Divide(composition, *object, places.size());
        for (size_t i = 0; i < parts.size(); ++i) {
            if (IsSound(*object)) {
                SetTimeSpan(*parts[i], RoundToInteger(places[i].to.start), RoundToInteger(places[i].to.end));
                KeepFadeOut(composition, *parts[i], span, show.end);
            } else {
                PlaceObject(*parts[i], span, show, places[i]);
            }
            if (!places[i].isPhoto) continue;
            photos[places[i].pages.first] = last[places[i].pages.last] = parts[i];
            if (IsPicture(*parts[i]) && !parts[i]->isSketch) RememberPhoto(*parts[i]);
        }
    }
    LinkParents(divided);
    show.MarkSlides(composition);
    for (const auto& [page, photo] : photos) AdaptFadeIn(*photo, page == 0);
    for (const auto& [page, photo] : last) {
        const auto next = photos.find(page);
        if (next == photos.end()) continue;
        // In the timeline, a photo may also have got a start before its slide.
        if (GetSharedTime(GetTimeSpan(*photo), GetTimeSpan(*next->second)) < show.tolerance) continue;
        const bool hidLast = show.pages[show.row[page].source].fadeIn > 0 && !HasFadedOut(*photo);
        PutBeside(composition, *photo, *next->second, hidLast || IsLaterInFront(composition, *photo, *next->second));
    }
}

int64_t FindSeenTime(const MVSourceComposition& composition, double time) {
    const std::vector<MVPage> pages = ListPages(composition, ListSlides(composition));
    if (pages.empty()) return RoundToInteger(time);
    const MVPage& page = pages[FindPageAtTime(pages, time)];
    return RoundToInteger(std::max(time, std::min(page.seen, page.end - 1)));
}

std::string MakeCopyName(const MVSourceComposition& composition, const MVObject& object) {
    const std::string& name = object.GetName();
    const size_t number = name.find_last_not_of("0123456789");
    const bool hasNumber = number != std::string::npos && number + 1 < name.size() && name[number] == ' ';
    const std::string base = hasNumber ? name.substr(0, number) : "";
    const bool isCopy = hasNumber && std::ranges::any_of(composition.Objects(), [&](const MVObject& other) {
                            return other.GetName() == base;
                        });
    return composition.MakeUniqueObjectName(isCopy ? base : name);
}

int64_t GetLongestDuration(const MVObject& object) {
    const bool isPlayed = object.Type() == MVNodeType::VideoObject || IsSound(object);
    const int64_t rest = object.GetFullDuration() - object.inPoint;
    return isPlayed ? std::max({rest, object.duration, int64_t{1}}) : kFarthestTime;
}

void SetTimeSpan(MVObject& object, int64_t start, int64_t end) {
    object.origin = start - object.inPoint;
    object.duration = std::clamp<int64_t>(end - start, 1, GetLongestDuration(object));
}
