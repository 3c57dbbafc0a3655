#include "editor/slides/slide_object_places.h"

#include <algorithm>

#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_object_times.h"
#include "editor/slides/slide_pictures.h"
#include "editor/slides/slide_ways.h"

namespace {

// True if it was cut on its way before.
bool IsPartOfWay(MVObject& object) {
    return std::ranges::any_of(kSlideLooks, [&](const MVSlideLook& look) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        const auto isOfOther = [&](const MVKey& key) { return IsOfOtherPart(object, *parameter, key); };
        return parameter && std::ranges::any_of(parameter->KeyList(), isOfOther);
    });
}

// A clip, or a nested composition, begins anew on each copy of its page, together with what is attached to it.
bool BeginsAnew(const MVObject& object) {
    if (IsPlayed(object)) return true;
    const MVTransform* const parent = object.GetTransform().GetParentTransform();
    return parent && BeginsAnew(static_cast<const MVObject&>(*parent->Parent()));
}

// In the timeline, photos may last until the end, each below the next one. Returns when such a photo ends, if nothing
// of it is seen behind its page, also where the last one fades out. Others end with their page.
double FindEndBelowOthers(const MVSourceComposition& composition, const MVSlideArrangement& show,
                          const MVObject& object, size_t page) {
    const double end = GetTimeSpan(object).end, pageEnd = show.pages[page].end + show.GetFadeAfter(page);
    const auto hidesEnd = [&](const MVObject& other) {
        const MVTimeSpan span = GetTimeSpan(other);
        const bool isInFront = composition.IndexOfChild(other) < composition.IndexOfChild(object);
        return isInFront && span.start < end && span.end > end - 1 && IsPicture(other) && !HasFadedOut(other);
    };
    const bool isHidden = show.pages[page].photo == object.Serial() && end > pageEnd + show.tolerance &&
                          std::ranges::any_of(composition.Objects(), hidesEnd) &&
                          FindUncoveredTime(composition, object).end < pageEnd + 1;
    return isHidden ? end : show.pages[page].end;
}

// True for one of several equal clips, such as snow, that follow each other over the whole show: each is too short for
// that.
bool IsRepeatedOverAll(const MVSourceComposition& composition, const MVSlideArrangement& show, const MVObject& clip) {
    if (!show.IsSlideShow() || !IsPlayed(clip)) return false;
    std::vector<MVTimeSpan> row;
    for (const MVObject& each : composition.Objects()) {
        const bool showsSame = each.GetSource() == clip.GetSource() || ShowSameFile(each, clip);
        if (showsSame && each.inPoint == clip.inPoint && HaveSamePlace(each, clip)) row.push_back(GetTimeSpan(each));
    }
    const auto beginsPage = [&](const MVTimeSpan& span) {
        return std::abs(span.start - show.pages[FindPageAtTime(show.pages, span.start + show.tolerance)].start) <
               show.tolerance;
    };
    if (row.size() < 2 || std::ranges::all_of(row, beginsPage)) return false;  // else each belongs to its page
    std::ranges::sort(row, {}, &MVTimeSpan::start);
    const auto isApart = [&](const MVTimeSpan& last, const MVTimeSpan& next) {
        return std::abs(next.start - last.end) > show.tolerance;
    };
    return row.front().start < show.begin + show.tolerance && row.back().end > show.end - show.tolerance &&
           std::ranges::adjacent_find(row, isApart) == row.end();
}

}  // namespace

bool MVObjectPlaces::IsInterrupted(const MVObject& object) const {
    const bool isOnlyOnPhotos = std::ranges::all_of(show_.GetPages(show_.FindHome(object)), &MVPage::HasPhoto);
    if (isOnlyOnPhotos && std::ranges::any_of(show_.row, &MVNewPage::isUntitled)) return true;
    const size_t first = std::min(show_.FindFirstPage(GetTimeSpan(object)), show_.FindFirstPhoto());
    const auto isOpening = [=](size_t source) { return source < first; };
    return !std::ranges::is_partitioned(show_.row, isOpening, &MVNewPage::source);
}

std::vector<MVPlacement> MVObjectPlaces::Place(const MVObject& object) const {
    const MVTimeSpan span = GetTimeSpan(object);
    if (!IsDivided(object) && IsRepeatedOverAll(composition_, show_, object))
        return {{.from = span, .to = span, .keys = MVKeyMove::Together}};
    const MVSlideRange home = IsDivided(object) ? show_.FindHomeWith(object, show_.ownPage) : show_.FindHome(object);
    if (home.Count() == 0) {
        const MVTimeSpan to = span.start < show_.begin ? span : row_.StayBeyondEnd(span);
        return {{.from = span, .to = to, .keys = MVKeyMove::Together}};
    }
    if (!IsDivided(object) && IsOnAll(object) && !IsInterrupted(object)) return {PlaceOnAll(object)};
    const std::optional<size_t> samePage =
        home.Count() == 1 ? FindSamePage(home.first, FindEndBelowOthers(composition_, show_, object, home.first))
                          : std::nullopt;
    if (samePage) {
        const double way = row_.GetStart(*samePage) - show_.pages[home.first].start;
        MVPlacement placement{.from = span,
                              .to = {span.start + way, span.end + way},
                              .pages = {*samePage, *samePage + 1},
                              .keys = MVKeyMove::Together,
                              .isPhoto = show_.pages[home.first].photo == object.Serial(),
                              .wait = GetWaitForFade(object)};
        row_.KeepFrames(object, placement);
        return {placement};
    }
    std::vector<MVPlacement> places = PlaceParts(object, home);
    if (places.empty() && ReachesBothSides(object, home)) places = PlaceParts(object, {home.first - 1, home.last + 1});
    const bool beginsBefore = !places.empty() && places[0].to.start < show_.begin;
    if (HasPartBefore(span, home) && !beginsBefore) {
        const MVTimeSpan before{span.start, show_.begin};
        places.insert(places.begin(), {.from = before, .to = before, .keys = MVKeyMove::Together});
    }
    // The object itself comes to its own page, and copies to the others.
    const auto isOwn = [&](const MVPlacement& each) { return each.pages.Has(show_.ownPage); };
    const auto own = std::ranges::find_if(places, isOwn);
    if (IsDivided(object) && own != places.end()) std::iter_swap(places.begin(), own);
    return places;
}

bool MVObjectPlaces::ReachesBothSides(const MVObject& object, const MVSlideRange& home) const {
    constexpr double kLongest = 1000;  // in milliseconds, for what belongs to these pages alone
    const MVTimeSpan span = GetTimeSpan(object);
    return home.first > 0 && home.last < show_.pages.size() && span.start <= show_.pages[home.first].start - kLongest &&
           span.end >= show_.pages[home.last - 1].end + show_.GetFadeAfter(home.last - 1) + kLongest;
}

std::optional<size_t> MVObjectPlaces::FindSamePage(size_t source, double end) const {
    const size_t page = row_.FindPage([=](size_t each) { return each == source; }), count = show_.CountPages();
    const auto isSame = [&](size_t newPage, size_t own) {
        const MVPage& page = show_.pages[own];
        const bool hasOtherPhoto = page.hasLostPhoto || page.lostFade > 0 || show_.exchanged.Has(own);
        return newPage < show_.row.size() && show_.row[newPage].source == own && !hasOtherPhoto &&
               show_.row[newPage].lengths == show_.Keep(own).lengths;
    };
    const bool hasSameLast = source == 0 ? page == 0 : page > 0 && isSame(page - 1, source - 1);
    bool hasSameNext = source + 1 >= count ? page + 1 == show_.row.size() : isSame(page + 1, source + 1);
    for (size_t next = source + 2; next < count && show_.pages[next].start < end - show_.tolerance; ++next)
        hasSameNext &= isSame(page + next - source, next);
    const bool isAlone = std::ranges::count(show_.row, source, &MVNewPage::source) == 1;
    return show_.IsSlideShow() && !show_.hasAllKeys && isAlone && isSame(page, source) && hasSameLast && hasSameNext
               ? std::optional(page)
               : std::nullopt;
}

bool MVObjectPlaces::IsOnAll(const MVObject& object) const {
    if (object.flags & kWasOnAll) return false;  // other slides lack it
    if (show_.isCopiedPage) return false;        // it has only its own part
    if (std::ranges::count(show_.headings, object.Serial()) > 0) return false;
    if (show_.CountPages() == 1) {  // each copy of that has its own one
        const MVPage& page = show_.pages[0];
        if (BeginsAnew(object) || (page.isDrawn && ChangesWithin(*composition_.FindObject(object.Serial()), page)))
            return false;
    }
    // It may be on all photos, but not on the opening before them.
    const size_t first = show_.FindFirstPage(GetTimeSpan(object));
    const bool isLeft = std::ranges::any_of(show_.row, [=](const MVNewPage& page) { return page.source >= first; });
    return isLeft && show_.IsForWholeShow(object);
}

double MVObjectPlaces::FitDistance(double distance, size_t home, size_t page) const {
    constexpr double kFar = 1000;  // in milliseconds
    const bool isLost = distance > kFar && row_.FindPage([=](size_t each) { return each == home; }) == show_.row.size();
    return !isLost && 2 * distance < show_.row[page].GetLength() - 1 ? std::max(distance, 0.0) : 0;
}

double MVObjectPlaces::FindEndOnAll(const MVObject& object, double start) const {
    const MVTimeSpan span = GetTimeSpan(object);
    const size_t last = show_.CountPages() - 1, newLast = show_.row.size() - 1;
    const double seenEnd = show_.pages[last].end - show_.onlyWords, end = row_.GetStart(show_.row.size());
    if (span.end > seenEnd + show_.tolerance)  // it was also there in the empty time behind what is seen last
        return span.end > show_.end - show_.tolerance ? row_.GetEnd() : std::clamp(span.end, end, row_.GetEnd());
    // A scene that had nothing more to show doesn't last longer because of that.
    if (IsPlayedToItsEnd(object))
        return span.end < seenEnd - show_.tolerance ? std::min(end, start + span.GetLength()) : end;
    const bool endsThere = show_.row.back().source == last && span.end > show_.pages[last].start;
    const bool endsEarlier =  // than the last slide of the same photo begins
        endsThere && span.end < show_.slides[show_.pages[last].slides.last - 1].start + 1 &&
        seenEnd - span.end > kShortestOnPage;
    return endsEarlier ? row_.MapTime(newLast, span.end) : end - FitDistance(seenEnd - span.end, last, newLast);
}

MVPlacement MVObjectPlaces::PlaceOnAll(const MVObject& object) const {
    const MVTimeSpan span = GetTimeSpan(object);
    // If it began after the opening titles, it does so again.
    const size_t home = show_.FindFirstPage(span) < show_.FindFirstPhoto() ? 0 : show_.FindFirstPhoto();
    const size_t first = row_.FindBeginning(home);
    const bool isSameFirst = show_.row[first].source == home;  // an earlier slide of it may have got longer
    const double lead = isSameFirst ? std::max(row_.MapTime(first, span.start) - row_.GetStart(first), 0.0)
                                    : FitDistance(span.start - show_.pages[home].start, home, first);
    const double start = row_.GetStart(first) + lead;
    MVPlacement placement{{row_.GetSource(first).start + lead, span.end}, {start, FindEndOnAll(object, start)}};
    // On drawn slides, it shows the same as before, also if those in front of them were deleted.
    const bool keepsPictures = !show_.IsSlideShow() && std::ranges::is_sorted(show_.row, {}, &MVNewPage::source);
    const bool beginsAnew = IsPlayed(object) && !keepsPictures;
    if (beginsAnew || (isSameFirst && lead > 0)) placement.from.start = span.start;
    if (span.start < show_.begin) placement.from.start = placement.to.start = span.start;  // before the first slide
    row_.AddSlides(placement, {first, show_.row.size()});
    if (row_.KeepsOrder() && placement.hasSameSlides) placement.keys = MVKeyMove::Together;
    placement.losesNextPose = show_.row.back().source + 1 != show_.CountPages();
    placement.wait = GetWaitForFade(object);  // of a caption, if there is only one photo
    if (show_.IsSlideShow()) placement.restBehindEnd = std::max(span.end - show_.end, 0.0);
    return placement;
}

MVSlideRange MVObjectPlaces::FindNewPhotos(size_t page) const {
    const auto isNew = [&](size_t i) { return i < show_.row.size() && show_.row[i].isNewPhoto; };
    MVSlideRange photos{page, page};
    while (isNew(photos.last)) ++photos.last;
    while (photos.Count() > 0 && isNew(photos.first - 1)) --photos.first;
    return photos;
}

bool MVObjectPlaces::IsWithin(size_t page, const MVSlideRange& home) const {
    const auto [first, next] = FindNewPhotos(page);
    if (first == 0 || next == show_.row.size()) return false;
    const size_t before = show_.row[first - 1].source, after = show_.row[next].source;
    return before + 1 == after && home.Has(before) && home.Has(after) && show_.pages[before].ShowsPhoto() &&
           show_.pages[after].ShowsPhoto();
}

bool MVObjectPlaces::IsInFrontOf(size_t page, const MVSlideRange& home) const {
    const size_t next = FindNewPhotos(page).last;
    return next < show_.row.size() && home.Has(show_.row[next].source);
}

bool MVObjectPlaces::MayGoOn(const MVObject& object, const MVSlideRange& home) const {
    if (object.Type() != MVNodeType::CompositionObject) return false;
    if (!show_.IsSlideShow()) return true;
    double longer = -show_.GetTime(home).GetLength();
    for (size_t i = 0; i < show_.row.size(); ++i) {
        if (home.Has(show_.row[i].source) || IsWithin(i, home)) longer += show_.row[i].GetLength();
    }
    const int64_t rest = object.GetFullDuration() - object.inPoint - object.duration;
    return longer <= std::max(static_cast<double>(rest), 0.0) + show_.tolerance;
}

std::vector<size_t> MVObjectPlaces::ListPagesWith(const MVObject& object, const MVSlideRange& home) const {
    const MVTimeSpan span = GetTimeSpan(object);
    const bool isClip = IsPlayed(object) && !MayGoOn(object, home);
    const bool wasOnAll = object.flags & kWasOnAll;
    const bool isOnAll = IsOnAll(object);  // but not on the opening
    // What comes and goes between two photos, such as a black cover, isn't over new ones.
    const auto fills = [&](const MVPage& page) { return 2 * GetSharedTime(span, page) >= page.GetLength(); };
    const bool isHeading = home.Count() > 2 || fills(show_.pages[home.first]) || fills(show_.pages[home.last - 1]);
    std::vector<size_t> pages;
    bool isOnLastPhoto = false;
    for (size_t i = 0; i < show_.row.size(); ++i) {
        const bool follows = !pages.empty() && pages.back() + 1 == i;
        const bool goesOnThere = wasOnAll && (follows || isOnLastPhoto);
        const bool isWithin = isHeading && IsWithin(i, home);
        const bool beginsThere = !isClip && (isWithin || (wasOnAll && IsInFrontOf(i, home)));
        const bool isOnNewPhoto = show_.row[i].isNewPhoto && (isOnAll || goesOnThere || beginsThere);
        const bool isThere = home.Has(show_.row[i].source) || isOnNewPhoto;
        if (row_.GetSource(i).ShowsPhoto()) isOnLastPhoto = isThere;
        if (isThere) pages.push_back(i);
    }
    return pages;
}

// Of a cartoon, where nested compositions follow each other: each drawn slide keeps its part of what moves there, at
// its time. A single one is a background, which goes on.
bool MVObjectPlaces::IsScene(const MVObject& object) const {
    const MVTimeSpan span = GetTimeSpan(object);
    const auto isBeside = [&](const MVObject& other) {
        return other.Type() == MVNodeType::CompositionObject &&
               std::abs(GetSharedTime(GetTimeSpan(other), span)) < show_.tolerance;
    };
    return object.Type() == MVNodeType::CompositionObject && !show_.IsSlideShow() &&
           std::ranges::any_of(composition_.Objects(), isBeside);
}

// Rain that falls over several pages from the start of the first one does so in any order of these.
bool MVObjectPlaces::IsBackground(const MVObject& object, const MVSlideRange& home) const {
    if (!MayGoOn(object, home) || home.Count() <= 2 || IsScene(object)) return false;
    const MVPage& first = show_.pages[home.first];
    return GetTimeSpan(object).start < std::max(first.start, first.seen) + kBesideFade;
}

// Pages that follow each other share the object, unless it begins or ends between them. A photo, or what lies on one,
// is copied with it.
std::vector<MVSlideRange> MVObjectPlaces::FindParts(const MVObject& object, const MVSlideRange& home) const {
    const MVTimeSpan span = GetTimeSpan(object);
    const bool isClip = BeginsAnew(object), isPhoto = show_.pages[home.first].photo == object.Serial();
    const bool isOwn =
        object.isSketch || ChangesWithin(*composition_.FindObject(object.Serial()), show_.pages[home.first]);
    const bool isShared = home.Count() > 1 || object.flags & kWasOnAll || (!show_.IsSlideShow() && !isOwn);
    const auto isOnOwn = [&](size_t page) { return IsDivided(object) && page == show_.ownPage; };
    // A heading over several photos may appear shortly after the first one, and disappear before the last one does. It
    // would blink between that and its copy.
    const auto getSlack = [&](const MVPage& page) {
        constexpr double kLongestBlink = 750;  // in milliseconds
        return home.Count() > 1 && page.ShowsPhoto() ? std::min(kLongestBlink, page.GetLength() / 4) : show_.tolerance;
    };
    const auto isThereFromStart = [&](const MVPage& page) {  // or since its photo has faded in
        return span.start < std::max(page.seen + kBesideFade, page.start + getSlack(page));
    };
    const auto goesOn = [&](size_t last, size_t next) {  // also if these pages weren't together before
        const bool fadesAgain =
            !isPhoto && last + 1 != next && AppearsAgain(object, show_.pages[last].end, show_.pages[next].start);
        return span.end > show_.pages[last].end - getSlack(show_.pages[last]) && !fadesAgain &&
               isThereFromStart(show_.pages[next]) && (!isClip || last + 1 == next || IsBackground(object, home));
    };
    std::set<size_t> parentStarts;  // it hangs on each part of what it is attached to
    const MVObject* const parent = composition_.FindParentObject(object);
    if (parent && !IsNeverSeen(*parent)) {
        for (const MVPlacement& part : Place(*parent)) parentStarts.insert(part.pages.first);
    }
    std::vector<MVSlideRange> parts;
    size_t last = home.first;  // of its own pages
    for (const size_t page : ListPagesWith(object, home)) {
        const size_t source = show_.row[page].source;
        const bool isHome = home.Has(source), follows = !parts.empty() && parts.back().last == page;
        const bool isCut = IsScene(object) && follows && !show_.KeepsLength(show_.row[page - 1]);
        const bool isDivided = isCut || isOnOwn(page) || (page > 0 && isOnOwn(page - 1));
        const bool isNew = isHome && (!isShared || isDivided || parentStarts.contains(page) || !goesOn(last, source));
        if (!follows || isNew) parts.push_back({page, page});
        parts.back().last = page + 1;
        if (isHome) last = source;
    }
    return parts;
}

std::vector<MVPlacement> MVObjectPlaces::PlaceParts(const MVObject& object, const MVSlideRange& home) const {
    const std::vector<MVSlideRange> parts = FindParts(object, home);
    std::vector<MVPlacement> places, moving;
    for (const MVSlideRange& pages : parts) places.push_back(PlaceOnPages(object, home, pages));
    MVObject& whole = *composition_.FindObject(object.Serial());
    const bool isComplete = parts.size() == 1 && parts[0].Count() == home.Count();
    const bool isCopiedPart = parts.size() == 1 && !isComplete && show_.isCopiedPage;
    const bool isDivided = parts.size() > 1 || isCopiedPart;
    if (!(isDivided || isComplete) || places[0].isPhoto || object.flags & kHasPoses || !HasSlideKeys(whole))
        return places;

    for (const MVSlideRange& pages : parts) {  // slides that follow each other as before
        for (size_t first = pages.first, next = first + 1; first < pages.last; first = next++) {
            while (next < pages.last && show_.row[next].source == show_.row[next - 1].source + 1) ++next;
            moving.push_back(PlaceOnPages(object, home, {first, next}));
            moving.back().keys = MVKeyMove::AsPart;
        }
    }
    const auto keepsPace = [&](const MVPlacement& part) {
        const auto getPace = [&](const MVPlacement::Slide& slide) {
            return slide.length / show_.slides[slide.source].GetLength();
        };
        const auto isSame = [&](double pace) { return pace == getPace(part.slides[0]); };
        return !part.isPhoto && std::ranges::all_of(part.slides, isSame, getPace);
    };
    if ((isComplete && moving.size() > 1) || !std::ranges::all_of(moving, keepsPace)) return places;
    if (!isDivided) return IsPartOfWay(whole) ? moving : places;
    const auto isCutOnItsWay = [&](const MVPlacement& part) {
        return (!row_.BeginsWith(home, part.pages) && MovesAt(whole, part.from.start)) ||
               (!part.endedThere && MovesAt(whole, part.from.end));
    };
    const bool isDrawing = std::ranges::none_of(show_.GetPages(home), &MVPage::HasPhoto);
    return isDrawing || std::ranges::any_of(moving, isCutOnItsWay) ? moving : places;
}

// What lies before the first slide stays there, unless its photo was only dragged away from it somewhat.
bool MVObjectPlaces::HasPartBefore(const MVTimeSpan& span, const MVSlideRange& home) const {
    if (show_.begin <= 0 || show_.begin - span.start <= show_.tolerance) return false;
    const size_t photoEnd = show_.GetPagesLike(home.first).last;
    return home.last > photoEnd || !IsMostlyWithin(span, {show_.begin, show_.pages[photoEnd - 1].end});
}

MVPlacement MVObjectPlaces::PlaceOnPages(const MVObject& object, const MVSlideRange& home,
                                         const MVSlideRange& pages) const {
    const bool isWhole = pages.Count() == home.Count() && IsBackground(object, home);
    return MVObjectTimes(composition_, show_, row_, captions_, object, home).Find(pages, isWhole);
}
