#include "editor/slides/slide_arrangement.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "editor/slides/slide_borders.h"
#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_hidden.h"
#include "editor/slides/slide_keys.h"
#include "editor/slides/slide_lowered_music.h"
#include "editor/slides/slide_moves.h"
#include "editor/slides/slide_music.h"
#include "editor/slides/slide_own_lengths.h"
#include "editor/slides/slide_parts.h"
#include "editor/slides/slide_pictures.h"
#include "editor/slides/slide_row.h"
#include "editor/slides/slide_songs.h"
#include "editor/slides/slide_sounds.h"
#include "editor/slides/slide_volume.h"
#include "model/time_math.h"
#include "project/project_items.h"

namespace {

// A show may last longer than what is seen on its last page, for example as long as its music. That time is taken from
// the page, up to the end of its captions and words.
void LeaveEmptyEnd(const MVSourceComposition& composition, MVSlideArrangement& show) {
    if (show.pages.empty() || show.pages.back().rest < show.tolerance) return;
    MVPage& last = show.pages.back();
    double unseen = std::min(last.rest, show.slides.back().GetLength() - 1), rest = unseen;
    const auto isOnIt = [&](const MVObject& object) { return show.FindHome(object).last == show.pages.size(); };
    for (const MVObject& object : composition.Objects()) {  // its words may last longer than its photo
        if (object.flags & kIsWords) rest = std::min(rest, show.end - GetTimeSpan(object).end);
    }
    // So may its captions, but not what lies over others, too.
    for (const MVObject& object : composition.Objects()) {
        if (IsNeverSeen(object) || !isOnIt(object)) continue;
        const double after = show.end - GetTimeSpan(object).end;
        const bool isLonger = show.pages.size() > 1 || after < rest - show.tolerance;  // than the words on the only one
        const bool isForAll = object.flags & kWasOnAll || (isLonger && show.IsForWholeShow(object));
        const bool isHeading = last.ShowsPhoto() && object.Serial() != last.photo && show.FindHome(object).Count() > 1;
        if (!isForAll && !isHeading) unseen = std::min(unseen, after);
    }
    rest = std::max(std::min(rest, unseen), 0.0);  // words may also go on behind the end of the show
    show.onlyWords = unseen - rest;
    if (rest < show.tolerance) return;
    show.empty = rest;
    last.rest -= rest;
    last.end = show.slides.back().end -= rest;
}

// In the timeline, something may have been said behind the last page. It is still heard until new pages fill that time.
void KeepWordsBehind(const std::vector<MVMusic>& allMusic, MVSlideArrangement& show) {
    const double end = show.pages[std::max<size_t>(show.CountPages(), 1) - 1].end;
    for (const MVMusic& music : allMusic) {
        const MVTimeSpan span = music.GetSpan();
        const bool isHeard = span.start >= end && span.start < show.end;
        if (isHeard && span.GetLength() <= kLongestSpeech)
            show.wordsEnd = std::max(show.wordsEnd, std::min(span.end, show.end) + show.GetWayBehindEnd(span.start));
    }
}

// A shorter duration may have cut the last photo. If that is no longer the last one, the photos beyond the end come
// nearer by this time, as the show may get longer again.
double FindGapBeyondEnd(const MVSourceComposition& composition, const MVSlideArrangement& show) {
    double next = HUGE_VAL;
    for (const MVObject& object : composition.Objects()) {
        const bool isBeyondEnd = GetTimeSpan(object).start >= show.end && show.FindHome(object).Count() == 0;
        const bool isDrawn = object.flags & kHasPoses && !IsNeverSeen(object);  // on slides before the photos there
        if (isBeyondEnd && (isDrawn || IsPhoto(composition, object))) next = std::min(next, GetTimeSpan(object).start);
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
        if (object->duration >= length) continue;
        const bool hasLostStart = object->GetSource() == &composition && object->speed < 0;
        if (hasLostStart) object->inPoint -= length - object->duration;
        object->duration = length;
    }
}

// The page ends later by `way`, or earlier, and what lies on its clip is seen with the same pictures.
void MoveEnd(MVNewPage& page, double way) {
    page.hasNewEnd = true;
    const bool hasTime = page.lengths[page.main] + way > 1;  // else the last slides end earlier
    for (size_t slide = hasTime ? page.main + 1 : page.lengths.size(); slide-- > 0;) {
        const double length = std::max(page.lengths[slide] + way, 1.0);
        way -= length - std::exchange(page.lengths[slide], length);
    }
}

// The end of a clip may only be seen while it fades into the next photo. Without that, the clip's page has this time
// again.
void KeepEndsOfClips(const MVSourceComposition& composition, MVSlideArrangement& show) {
    const MVSlideRow row(composition, show, 0);
    for (size_t i = 0; i < show.row.size(); ++i) {
        MVNewPage& page = show.row[i];
        const double fade = row.GetFadeOut(i);
        const bool hasSameNext = show.HasSameNext(i) && show.pages[page.source + 1].lostFade == 0;
        const bool hasSameFade = std::abs(fade - show.GetFadeAfter(page.source)) < show.tolerance;
        if (hasSameNext && hasSameFade) continue;
        page.regained = show.pages[page.source].lentEnd;
        const MVObject* const clip = composition.FindObject(show.pages[page.source].photo);
        const double length = page.GetLength() + page.regained;
        // Words may go on behind its end, so that the photo doesn't fade in over that.
        const bool isPaused =
            clip && static_cast<double>(clip->GetFullDuration() - clip->inPoint) < length - show.tolerance;
        // On a drawn page, it may be a nested composition.
        const bool isClip = clip ? IsPlayed(*clip) : page.regained > 0;
        if (isClip && !isPaused && 2 * fade < length) page.regained -= fade;
        if (page.regained != 0) MoveEnd(page, page.regained);
    }
}

// In the timeline, something may have got an end up to a frame behind that of the show. What it changes then would
// begin another slide beside the start of the next page.
void EndWithShow(const MVSourceComposition& composition, const MVSlideArrangement& show) {
    for (MVObject& object : composition.Objects()) {
        const MVTimeSpan span = GetTimeSpan(object);
        const bool endsBeside = span.end > show.end && span.end < show.end + show.tolerance;
        if (IsSound(object) || !endsBeside || span.start >= show.end) continue;
        SetTimeSpan(object, object.GetStart(), composition.duration);
        for (const MVSlideLook& look : kSlideLooks) {
            MVAnimationBase* const parameter = FindLook(object, look.id);
            if (parameter) EndKeysAt(*parameter, show.end - static_cast<double>(object.origin));
        }
    }
}

// What was cut off from a photo under the next one's fade belongs to it again.
void JoinPhotos(MVSourceComposition& composition, MVSlideArrangement& show) {
    for (size_t i = 1; i < show.pages.size(); ++i) {
        MVPage& next = show.pages[i];
        MVObject* const photo = next.fadeIn > 0 ? composition.FindObject(show.pages[i - 1].photo) : nullptr;
        if (photo && JoinEnd(composition, *photo, next.seen)) next.fadeIn = GetTimeSpan(*photo).end - next.start;
    }
}

// Chapters go with their pages.
void PlaceBookmarks(MVSourceComposition& composition, const MVSlideRow& row) {
    std::vector<LTimeLineBookmark>& bookmarks = composition.bookmarks;
    std::ranges::stable_sort(bookmarks, {}, &LTimeLineBookmark::time);  // an empty chapter stays before the next one
    for (size_t i = 0; i < bookmarks.size(); ++i) {
        const bool isEmpty = i + 1 < bookmarks.size() && bookmarks[i + 1].time == bookmarks[i].time;
        bookmarks[i].time = row.PlaceBookmark(static_cast<double>(bookmarks[i].time), isEmpty);
    }
}

// A film that stands still until its words end does so together with its magnified details in front of it.
void PauseDetails(const MVSourceComposition& composition) {
    std::vector<MVObject*> clips = composition.ListObjects();  // from the front
    std::erase_if(clips, [](const MVObject* object) { return object->Type() != MVNodeType::VideoObject; });
    for (auto film = clips.rbegin(); film != clips.rend(); ++film) {
        const int64_t end = (*film)->GetStart() + (*film)->GetPlayedDuration();
        for (auto detail = film + 1; detail != clips.rend(); ++detail) {
            const MVTimeSpan span = GetTimeSpan(**detail);
            if (!ShowSameFile(**film, **detail) || !IsMostlyWithin(span, GetTimeSpan(**film))) continue;
            const bool goesOn = (*film)->stillFrom > 0 && (*detail)->GetStart() < end && (*detail)->GetEnd() > end;
            (*detail)->stillFrom = goesOn ? (*detail)->inPoint + end - (*detail)->GetStart() : 0;
        }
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
        // What fades in, or out, is seen in the middle of its time.
        const double middle = static_cast<double>(object.inPoint) + GetTimeSpan(object).GetLength() / 2;
        for (const MVSlideLook& look : kSlideLooks) {
            MVAnimationBase* const parameter = FindLook(object, look.id);
            if (parameter) VisitParameter(*parameter, [=](auto& value) { value.DropKeys(middle); });
        }
    }
}

// A parent has the slides of what is attached to it, however long its own bar is: it moves along with these.
void FitParents(const MVSourceComposition& composition, const MVSlideArrangement& show) {
    for (MVObject& parent : composition.Objects()) {
        if (parent.Type() != MVNodeType::NullObject) continue;
        MVTimeSpan seen{HUGE_VAL, -HUGE_VAL};
        for (const MVObject* const follower : composition.CollectDescendants(parent)) {
            if (follower->Type() == MVNodeType::NullObject) continue;
            const MVTimeSpan span = GetTimeSpan(*follower);
            const MVSlideRange home = show.FindHome(*follower);
            const MVTimeSpan pages = home.Count() > 0 ? show.GetTime(home) : span;
            seen = {std::min({seen.start, span.start, pages.start}), std::max({seen.end, span.end, pages.end})};
        }
        if (seen.start >= seen.end) continue;
        const int64_t start = RoundToInteger(seen.start);
        parent.inPoint += start - parent.GetStart();
        parent.duration = RoundToInteger(seen.end) - start;
    }
}

// If "+" repeats a drawn page, a nested composition that has ended there stays, unless something else is seen then.
void LetScenesStay(const MVSourceComposition& composition, const MVSlideArrangement& show) {
    const auto repeated = std::ranges::find(show.row, true, &MVNewPage::isSilent);
    if (repeated == show.row.end()) return;
    for (MVObject& scene : composition.Objects()) {
        const MVSlideRange home = show.FindHome(scene);
        if (home.Count() != 1 || home.first != repeated->source || !IsPlayedToItsEnd(scene)) continue;
        const MVTimeSpan rest{GetTimeSpan(scene).end, show.pages[home.first].end};
        const bool isFollowed = std::ranges::any_of(composition.Objects(), [&](const MVObject& next) {
            const double start = GetTimeSpan(next).start + show.tolerance;
            return !IsNeverSeen(next) && start > rest.start && start < rest.end;
        });
        if (!isFollowed) show.LetSceneStay(composition, scene, home.first);
    }
}

// True if it is only there for a short flight, during which it hardly rests.
bool OnlyFlies(const MVObject& object) {
    constexpr double kLongest = 5000, kLongestRest = 500;  // in milliseconds
    if (object.duration > kLongest || IsPicture(object) || object.flags & kHasPoses) return false;
    const auto keys = object.GetTransform().GetPosition().Keys();
    const auto start = static_cast<double>(object.inPoint), end = start + static_cast<double>(object.duration);
    const auto rests = [](const auto& key, const auto& next) { return key.value == next.value; };
    return keys.size() > 1 && keys.front().time < start + kLongestRest && keys.back().time > end - kLongestRest &&
           std::ranges::adjacent_find(keys, rests) == keys.end();
}

}  // namespace

double MVNewPage::GetLength() const { return std::accumulate(lengths.begin(), lengths.end(), 0.0); }

void MVNewPage::SetLength(double length) {
    constexpr double kShortestSlide = 20;  // in milliseconds
    hasNewEnd = shortestMain == 0;
    const double before = GetLength(), rest = lengths[main] + length - before;
    if (length >= before || rest >= std::max(shortestMain, kShortestSlide)) {
        lengths[main] = rest;
    } else {
        const auto first = lengths.begin() + static_cast<ptrdiff_t>(firstSeen);
        const double fadeIn = std::accumulate(lengths.begin(), first, 0.0);
        const bool hasTime = 2 * fadeIn < length;
        const double pace = hasTime ? (length - fadeIn) / (before - fadeIn) : length / before;
        for (auto slide = hasTime ? first : lengths.begin(); slide != lengths.end(); ++slide)
            *slide = std::max(std::round(*slide * pace), 1.0);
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
    return std::max({last, wordsEnd, std::min(last + empty, end)});
}

double MVSlideArrangement::GetWayBehindEnd(double start) const {
    constexpr double kFar = 5000;  // in milliseconds; such words aren't about the last page
    const size_t last = std::max<size_t>(CountPages(), 1) - 1;
    const bool isLast = row.back().source == last && std::ranges::count(row, last, &MVNewPage::source) == 1;
    const bool moves = isLast && start < pages[last].end + kFar;
    const double lastWay = moves ? std::max(GetStart(row.size() - 1) - pages[last].start, 0.0) : 0;
    return std::min(GetStart(row.size()) - pages[last].end, lastWay);
}

double MVSlideArrangement::GetLengthFor(double image, size_t page) const {
    const double length = pages[page].GetLength();
    return page + 1 < pages.size() ? length : std::clamp(image, length, length + empty);
}

MVNewPage MVSlideArrangement::Keep(size_t page) const {
    MVNewPage kept{.source = page, .main = pages[page].main, .shortestMain = pages[page].shortestMain};
    for (size_t i = pages[page].slides.first; i < pages[page].slides.last; ++i) {
        kept.firstSeen += slides[i].end < pages[page].seen + 1;
        kept.lengths.push_back(GetSeenSlide(i).GetLength());
    }
    return kept;
}

bool MVSlideArrangement::KeepsLength(const MVNewPage& page) const {
    return IsSame(page.GetLength(), Keep(page.source).GetLength());
}

size_t MVSlideArrangement::CountPages() const {
    return static_cast<size_t>(std::ranges::count_if(pages, [&](const MVPage& page) { return page.start < end; }));
}

size_t MVSlideArrangement::FindPageWith(size_t slide) const {
    const auto hasSlide = [=](const MVPage& page) { return page.slides.Has(slide); };
    return static_cast<size_t>(std::ranges::find_if(pages, hasSlide) - pages.begin());
}

MVSlide MVSlideArrangement::GetSeenSlide(size_t slide) const {
    const bool isLast = onlyWords > 0 && slide + 1 == pages[CountPages() - 1].slides.last;
    return {slides[slide].start, slides[slide].end - (isLast ? onlyWords : 0)};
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
    const bool isFollowed = page + 1 < pages.size() && page + 1 != CountPages();  // a new page has followed nothing yet
    return isFollowed && !pages[page + 1].goesOn ? std::max(pages[page].fadeOut, pages[page + 1].fadeIn) : 0;
}

bool MVSlideArrangement::HasSameNext(size_t newPage) const {
    const size_t next = newPage + 1 < row.size() ? row[newPage + 1].source : CountPages();
    return next != CountPages() && next == row[newPage].source + 1;
}

bool MVSlideArrangement::HasGapBefore(size_t newPage) const {
    return newPage > 0 && HasSameNext(newPage - 1) && KeepsLength(row[newPage - 1]);
}

bool MVSlideArrangement::LosesLead(size_t newPage, double start) const {
    const size_t home = row[newPage].source;
    const double lead = pages[home].start - start;
    return lead > 0 && home > 0 && lead < pages[home - 1].rest + tolerance && !HasGapBefore(newPage);
}

double MVSlideArrangement::GetLeadOfWords(size_t newPage, double lead, double length) const {
    if (HasGapBefore(newPage)) return lead;
    return std::clamp(length - row[newPage].GetLength(), 0.0, std::min(lead, GetStart(newPage) - begin));
}

bool MVSlideArrangement::IsBeside(const MVTimeSpan& span, size_t page) const {
    const MVPage& other = pages[page];
    const MVTimeSpan seen{other.start, other.end - other.rest};
    return GetSharedTime(span, seen) < std::min(span.GetLength() / 3, seen.GetLength() / 2);
}

size_t MVSlideArrangement::FindFirstPage(const MVTimeSpan& span) const {
    const size_t first = FindPageAtTime(pages, span.start + std::min(tolerance, span.GetLength() / 2));
    // What lay on a part that was cut from the next film still belongs to that.
    if (first + 1 >= pages.size() || span.end <= pages[first + 1].start - pages[first + 1].cut) return first;
    // So does what only stays until the next photo has faded in, though its own may hardly be seen without that.
    if (GetFadeAfter(first) > 0 && span.end < pages[first + 1].seen + tolerance) return first;
    return first + IsBeside(span, first);
}

MVSlideRange MVSlideArrangement::FindHome(const MVTimeSpan& span) const {
    if (pages.empty()) return {};
    const double shortest = pages[FindPageAtTime(pages, span.end - 1)].GetLength();  // may last for a single frame
    const double slack = std::min({tolerance, span.GetLength() / 2, shortest / 2});
    const size_t first = FindFirstPage(span), last = std::max(FindPageAtTime(pages, span.end - slack), first);
    if (span.end - slack <= pages[0].start || span.start + slack >= pages[first].end) return {};
    if (first == last) return {first, last + 1};
    const double fade = std::max(GetFadeAfter(last - 1), pages[last].lostFade);
    const bool lastsToItsEnd = span.end > pages[last].end - pages[last].rest - tolerance;
    const bool onlyReachesIt = !lastsToItsEnd && IsBeside({span.start, span.end - fade}, last);
    return {first, onlyReachesIt ? last : last + 1};
}

std::span<const MVPage> MVSlideArrangement::GetPages(const MVSlideRange& range) const {
    return std::span(pages).subspan(range.first, range.Count());
}

MVTimeSpan MVSlideArrangement::GetTime(const MVSlideRange& range) const {
    return {pages[range.first].start, pages[range.last - 1].end};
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
    if (own != pages.end() && !own->isTitle) return GetPagesLike(static_cast<size_t>(own - pages.begin()));
    MVTimeSpan span = GetTimeSpan(object);
    const double seen = GetSeenTime(object);
    const size_t page = FindPageAtTime(pages, seen + kBesideFade);
    // A title on a drawn page may fade in over the page before that.
    const bool fadesOverLast = page > 0 && pages[page].isDrawn && seen > span.start &&
                               seen < pages[page].start + kBesideFade && span.start > pages[page - 1].start + tolerance;
    if (fadesOverLast) span.start = pages[page].start;
    MVSlideRange home = FindHome(span);
    // What moves from one drawn page to the next is on both.
    if (home.Count() > 0) {
        const auto isDrawn = [&](size_t index) { return index < pages.size() && !pages[index].HasScene(); };
        const auto movesTo = [&](size_t next) {
            return isDrawn(next - 1) && isDrawn(next) && CountStateKeys(object, pages[next].start) > 0;
        };
        if (movesTo(home.first) && span.start + tolerance < pages[home.first].start) --home.first;
        if (movesTo(home.last) && span.end - tolerance > pages[home.last].start) ++home.last;
    }
    if (home.Count() > 1 && IsPlayedBehind(object, home)) ++home.last;  // each page has its own part of it
    // What only flies from one page to the next isn't torn apart.
    const bool isOverPhotos = home.Count() == 2 && std::ranges::all_of(GetPages(home), &MVPage::ShowsPhoto);
    if (isOverPhotos && OnlyFlies(object)) {
        const bool isOnFirst = GetSharedTime(span, pages[home.first]) >= GetSharedTime(span, pages[home.first + 1]);
        return isOnFirst ? MVSlideRange{home.first, home.first + 1} : MVSlideRange{home.first + 1, home.last};
    }
    return home;
}

bool MVSlideArrangement::IsPlayedBehind(const MVObject& object, const MVSlideRange& home) const {
    constexpr double kShortest = 1000;  // in milliseconds
    if (!IsPlayed(object) || home.last >= pages.size()) return false;
    return GetTimeSpan(object).end - pages[home.last].start > GetFadeAfter(home.last - 1) + kShortest;
}

MVSlideRange MVSlideArrangement::FindHomeWith(const MVObject& object, size_t page) const {
    const MVSlideRange home = FindHome(object);
    if (home.Count() == 0 || GetSharedTime(GetTimeSpan(object), pages[page]) <= 0) return home;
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

bool MVSlideArrangement::LiesOverAllPhotos(const MVObject& object) const {
    const MVTimeSpan span = GetTimeSpan(object);
    // A film may begin before its first slide.
    const MVPage &first = pages[FindFirstPhoto()], &last = pages[CountPages() - 1];
    const double firstMiddle = ((first.HasScene() ? first.start : 0) + first.end) / 2;
    const double lastMiddle = (last.start + last.end - last.rest) / 2;
    const double firstSeen = first.end - first.rest;  // what begins in a gap behind it isn't on it
    return span.start < std::min(firstMiddle, firstSeen) && span.end > lastMiddle &&
           std::ranges::count(pages, object.Serial(), &MVPage::photo) == 0;
}

bool MVSlideArrangement::IsForWholeShow(const MVObject& object) const {
    if (object.Type() == MVNodeType::NullObject)  // one that is pasted alone belongs to its new pages
        return CountPages() > 0 && GetTimeSpan(object).start < end && !HasAllFollowers(object);
    if (object.flags & kHasPoses && !IsPicture(object) && IsSlideShow()) return false;  // belongs to its slides
    const size_t count = CountPages();
    // The first photos come in front of what was there without any, which ends with its slides.
    if (pages.size() > count && std::ranges::none_of(std::span(pages).first(count), &MVPage::ShowsPhoto)) return false;
    if (count > 1 && GetPagesLike(0).last < count) return LiesOverAllPhotos(object);
    // Nothing tells a title or a background from what belongs to the only page, unless others are added, or it appears
    // there later. A clip has nothing more to show after its end, and the film of that page stays as it was cut.
    if (count == 0 || pages.size() > count || copiesPhoto || IsPlayedToItsEnd(object)) return false;
    if (IsPlayed(object) && pages[0].photo == object.Serial()) return false;
    const MVTimeSpan span = GetTimeSpan(object);
    if (span.start > std::max(begin, pages[0].seen) + kBesideFade) return false;
    return pages[0].isDrawn ? IsMostlyWithin({begin, end}, span) : 2 * span.GetLength() > end - begin;
}

void MVSlideArrangement::LetSceneStay(const MVSourceComposition& composition, MVObject& scene, size_t page) const {
    const bool isDrawn = pages[page].isDrawn || std::ranges::none_of(pages, &MVPage::ShowsPhoto);
    const int64_t end = RoundToInteger(pages[page].end);
    const bool isShorter = static_cast<double>(end - scene.GetEnd()) > tolerance;
    const bool mayStay = scene.Type() == MVNodeType::CompositionObject && scene.speed > 0;
    if (!mayStay || !isDrawn || !isShorter || HidesPhotos(composition, scene)) return;
    scene.stillFrom = scene.GetFullDuration();
    scene.duration = end - scene.GetStart();
}

void MVSlideArrangement::MarkSlides(const MVSourceComposition& composition) const {
    if (row.empty()) return;  // no slides are shown
    const auto hasPhoto = [&](const MVNewPage& page) { return pages[page.source].ShowsPhoto(); };
    const bool hasPhotos = std::ranges::any_of(row, hasPhoto);
    std::vector<MVSlide> marked;
    std::vector<double> drawn;
    double time = begin;
    bool wasDrawn = false;
    for (size_t i = 0; i < row.size(); ++i) {
        const MVNewPage& page = row[i];
        const MVPage& source = pages[page.source];
        // Where only words were left, the next slide is empty.
        const bool isWhite = !source.HasScene() || (source.hasLostPhoto && page.isSilent);
        // A title needs no mark, unless it comes behind a drawn slide: what goes on from there would hide its start.
        // Without photos, only marks tell that it is one page, whatever changes there.
        const bool isDrawn = isWhite || (source.isTitle && (wasDrawn || !hasPhotos));
        wasDrawn = isDrawn;
        if (isDrawn) drawn.push_back(time);
        const bool hasSameLast = i > 0 && row[i - 1].source + 1 == page.source;
        const bool isUnderFade = hasSameLast && pages[page.source - 1].fadeOut > 0;
        for (size_t slideOfPage = 0; slideOfPage < page.lengths.size(); ++slideOfPage) {
            const MVSlide slide{time, time + page.lengths[slideOfPage]};
            time = slide.end;
            // Later ones of a page without a photo are there because something has faded. They have no marks, unless
            // the page was drawn, a photo still fades out over it, and they are empty.
            const bool isLater = (isDrawn || source.hasLostPhoto) && slideOfPage > 0;
            const bool isEmpty = isDrawn && isUnderFade && !IsAnythingSeen(composition, slide);
            if (isLater ? isEmpty : isDrawn || source.hasLostPhoto || !hasPhotos) marked.push_back(slide);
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
    if (show.row.empty()) return DropSlides(composition, show);
    LeaveHiddenSlides(composition, show.divided);
    UnmarkSlides(composition);
    EndWithShow(composition, show);
    DropOldFades(composition);
    if (show.divided.empty()) JoinPhotos(composition, show);  // what is selected will be changed then, and must stay
    RememberPages(composition, show.pages);
    if (!show.areWordsApart) ReturnOwnLengths(composition, show);
    KeepEndsOfClips(composition, show);
    FitParents(composition, show);
    LetScenesStay(composition, show);
    CutVoicesOfFilms(composition, show);
    const std::vector<MVMusic> allMusic = ListMusic(composition, show);
    const MVLoweredMusic lowered(composition, show, allMusic);
    const MVClosingFade closingFade(composition, allMusic);
    KeepWordsApart(composition, allMusic, show);
    KeepWordsBehind(allMusic, show);
    const MVSlideRow row(composition, show, FindGapBeyondEnd(composition, show));
    const std::vector<MVSlideMove> moves = PlanMoves(composition, show, row, allMusic);
    PlaceBookmarks(composition, row);

    SetDuration(project, composition, RoundToInteger(row.GetEnd()));
    MVSlideBorders borders(composition, show);
    const MVDividedObjects divided = MakeMoves(composition, show, moves, borders);
    lowered.Follow(composition, divided, show);
    closingFade.Follow(composition);
    for (MVObject& object : composition.Objects()) {
        for (const MVSlideLook& look : kSlideLooks) {
            if (MVAnimationBase* const parameter = FindLook(object, look.id)) PutOnMilliseconds(*parameter);
        }
    }
    show.MarkSlides(composition);
    PauseDetails(composition);
    borders.LetPhotosFade();
}

int64_t FindSeenTime(const MVSourceComposition& composition, double time) {
    const std::vector<MVPage> pages = ListPages(composition, ListSlides(composition));
    return pages.empty() ? RoundToInteger(time) : pages[FindPageAtTime(pages, time)].FindSeenTime(time);
}

std::string MakeCopyName(const MVSourceComposition& composition, const MVObject& object) {
    const std::string& name = object.GetName();
    const size_t number = name.find_last_not_of("0123456789");
    const bool hasNumber = number != std::string::npos && number + 1 < name.size() && name[number] == ' ';
    const std::string base = name.substr(0, number);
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
