#include "editor/commands/slide_object_places.h"

#include <algorithm>

#include "editor/commands/slide_fades.h"
#include "editor/commands/slide_parts.h"
#include "editor/commands/slide_pictures.h"
#include "model/time_math.h"

namespace {

// True if it is on the way from one key to the next.
bool MovesAt(MVObject& object, double time) {
    const double own = time - static_cast<double>(object.origin);
    const auto moves = [=](const auto& value) {
        const auto next = std::ranges::lower_bound(value.Keys(), own, {}, &MVKey::time);
        const bool isBetween = next != value.Keys().begin() && next != value.Keys().end() && next->time > own;
        return isBetween && !(next[-1].value == next->value);
    };
    return std::ranges::any_of(kSlideLooks, [&](const MVSlideLook& look) {
        MVAnimationBase* const parameter = FindLook(object, look.id);
        return parameter && VisitParameter(*parameter, moves);
    });
}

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

// True for a photo that zooms, moves or fades until it ends, and comes to no rest shortly before that. If it was cut on
// its way in the timeline, the part before it has the same keys, and both keep them.
bool ChangesUntilEnd(MVObject& photo) {
    const MVTimeSpan span = GetTimeSpan(photo);
    if (MovesAt(photo, span.start - 1) && MovesAt(photo, span.start + 1)) return false;
    bool changes = false;
    for (const MVSlideLook& look : kSlideLooks) {
        const MVAnimationBase* const parameter = FindLook(photo, look.id);
        if (!parameter || !parameter->HasKeys()) continue;
        const double last = static_cast<double>(photo.origin) + parameter->CopyKeyTimes().back();
        if (std::abs(last - span.end) < 1) {
            changes = true;
        } else if (2 * last > span.start + span.end) {
            return false;
        }
    }
    return changes;
}

// When it was there before its page got too short for that. What ends with the page has no end of its own.
MVTimeSpan GetOwnSpan(const MVObject& caption, const MVPage& page, double tolerance) {
    const MVTimeSpan span = GetTimeSpan(caption);
    const double start = page.start + GetOwnTime(caption, span.start - page.start);
    const double duration = GetOwnDuration(caption);
    if (duration > 0) return {start, start + duration};
    return {start, span.end < page.end - page.rest - tolerance ? start + span.GetLength() : HUGE_VAL};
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
        if (showsSame && each.inPoint == clip.inPoint) row.push_back(GetTimeSpan(each));
    }
    const auto beginsPage = [&](const MVTimeSpan& span) {
        return std::abs(span.start - show.pages[FindPageAtTime(show.pages, span.start + show.tolerance)].start) <
               show.tolerance;
    };
    if (std::ranges::all_of(row, beginsPage)) return false;  // each belongs to that
    std::ranges::sort(row, {}, &MVTimeSpan::start);
    const auto isApart = [&](const MVTimeSpan& last, const MVTimeSpan& next) {
        return std::abs(next.start - last.end) > show.tolerance;
    };
    return row.front().start < show.begin + show.tolerance && row.back().end > show.end - show.tolerance &&
           std::ranges::adjacent_find(row, isApart) == row.end();
}

}  // namespace

MVObjectPlaces::MVObjectPlaces(const MVSourceComposition& composition, const MVSlideArrangement& show,
                               const MVSlideRow& row)
    : composition_(composition), show_(show), row_(row) {
    for (const MVObject& object : composition.Objects()) {
        const MVSlideRange home = show.FindHome(object);
        const bool isOnPage = home.Count() > 0 && show.pages[home.first].photo != object.Serial();
        if (isOnPage && !IsNeverSeen(object)) NoteCaption(object, home);
    }
}

void MVObjectPlaces::NoteCaption(const MVObject& caption, const MVSlideRange& pages) {
    const MVPage& home = show_.pages[pages.first];
    if (pages.Count() == 1) {
        const MVTimeSpan own = GetOwnSpan(caption, home, show_.tolerance);
        const double least = own.start + std::min(kShortestOnPage, GetTimeSpan(caption).GetLength());
        const double end = own.end < HUGE_VAL ? own.end : least;
        captionTimes_[pages.first].push_back({own.start - home.start, end - home.start});
    }
    if (GetWaitForFade(caption) > 0) waiting_.insert(pages.first);
    // A logo over several photos, or a title over all, is no caption, also if copied slides each have their own one.
    // Neither is a part of it that came with a slide from another film.
    const bool isOnSeveral = pages.Count() > 1, isPart = GetWhole(caption) != caption.Serial();
    if (IsPicture(caption) ? isOnSeveral || isPart : show_.IsForWholeShow(caption)) return;
    for (size_t i = pages.first + 1; i < pages.last; ++i) captions_.emplace(i, &caption);
    if (!IsBeforePhoto(composition_, home, caption)) return;
    const auto isSameLogo = [&](const MVObject& other) {
        return ShowSameFile(other, caption) && HaveSamePlace(other, caption) &&
               show_.FindHome(other).last <= pages.first;
    };
    if (std::ranges::none_of(composition_.Objects(), isSameLogo)) captions_.emplace(pages.first, &caption);
}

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
        KeepFrames(object, placement);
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
    AddSlides(placement, {first, show_.row.size()});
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
        return (!BeginsWith(home, part.pages) && MovesAt(whole, part.from.start)) ||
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

// `home` are the pages on which it was, and `pages` new ones that follow each other.
MVPlacement MVObjectPlaces::PlaceOnPages(const MVObject& object, const MVSlideRange& home,
                                         const MVSlideRange& pages) const {
    const bool isWhole = pages.Count() == home.Count() && IsBackground(object, home);
    const MVPage& first = isWhole ? show_.pages[home.first] : row_.GetSource(pages.first);
    const MVPage& last = isWhole ? show_.pages[home.last - 1] : row_.GetSource(pages.last - 1);
    MVPlacement placement{{first.start, last.end}, {row_.GetStart(pages.first), row_.GetStart(pages.last)}};
    AddSlides(placement, pages);
    placement.isPhoto = last.photo == object.Serial();
    const bool begins = BeginsWith(home, pages), ends = show_.row[pages.last - 1].source + 1 == home.last;
    if (begins) PlaceStart(object, home, placement);
    // Behind the last page, too: there may be hidden poses.
    placement.losesNextPose = !show_.HasSameNext(pages.last - 1);
    placement.endedThere = ends;
    if (ends) {
        PlaceEnd(object, home, placement);
    } else if (placement.isPhoto || StaysForFade(object, pages.last - 1)) {
        placement.fadeOut = row_.GetFadeOut(pages.last - 1);
    }
    if (begins && !placement.isPhoto && !(object.flags & kHasPoses)) WaitForFade(object, placement);
    if (begins && ends) FitBothEnds(object, home, placement);
    // It would belong to the next page.
    const bool isShort = home.Count() == 1 && !placement.isPhoto && 3 * placement.to.GetLength() < placement.fadeOut;
    if (isShort) placement.fadeOut = placement.endWay = 0;
    KeepFrames(object, placement);
    return placement;
}

void MVObjectPlaces::FitBothEnds(const MVObject& object, const MVSlideRange& home, MVPlacement& placement) const {
    const MVTimeSpan span = GetTimeSpan(object);
    const bool isOnOne = home.Count() == 1, hasPoses = object.flags & kHasPoses;
    if (isOnOne && !placement.isPhoto && !hasPoses && !show_.pages[home.first].isDrawn) {
        // What can't begin before its page as it did still fades in, and out.
        const bool hadLead = show_.pages[home.first].start - span.start >= show_.tolerance;
        if (hadLead && placement.to.start == row_.GetStart(placement.pages.first)) placement.keys = MVKeyMove::WithEnds;
    }
    if (isOnOne && placement.keys != MVKeyMove::WithEnds) PlaceCaption(object, placement);
    if (!isOnOne && !placement.isPhoto && IsPlayedToItsEnd(object)) PlayToEnd(object, home, placement);
    const double length = placement.to.GetLength() + placement.fadeOut;
    const bool keepsLength = std::abs(length - (span.end - placement.from.start)) < 1;
    if (placement.hasSameSlides && keepsLength && !hasPoses && placement.keys != MVKeyMove::WithEnds)
        placement.keys = MVKeyMove::Together;  // also what it changes before its page begins
}

void MVObjectPlaces::PlayToEnd(const MVObject& clip, const MVSlideRange& home, MVPlacement& placement) const {
    const MVTimeSpan span = GetTimeSpan(clip);
    const size_t next = placement.pages.last;
    const double end = std::min(placement.to.start + span.GetLength(), std::max(row_.GetEnd(), placement.to.end));
    const double rest = std::max(span.end - show_.pages[home.last - 1].end, 0.0), latest = row_.GetStart(next) + rest;
    const bool flashes = end < latest + kShortestOnPage;  // over the next slide
    const bool endedWithPhoto = IsSame(rest, 0) || IsSame(rest, show_.GetFadeAfter(home.last - 1));
    // What is cut off now stays until the next photo has faded in.
    const double fade = IsSame(rest, 0) ? row_.GetFadeOut(next - 1) : 0;
    placement.to.end = flashes || endedWithPhoto ? std::min(end, latest + fade) : end;
    // A nested composition stands still until its last page ends.
    if (endedWithPhoto && clip.Type() == MVNodeType::CompositionObject)
        placement.to.end = std::max(placement.to.end, latest);
    placement.fadeOut = 0;
}

bool MVObjectPlaces::KeepsBeginning(const MVPlacement& placement) const {
    const auto keepsLength = [&](const MVPlacement::Slide& slide) {
        return IsSame(slide.length, show_.GetSeenSlide(slide.source).GetLength());
    };
    return std::all_of(placement.slides.begin(), placement.slides.end() - 1, keepsLength);
}

bool MVObjectPlaces::KeepsCaptionTimes(size_t source) const {
    const MVObject* const photo = row_.FindPhotoOf(source);
    if (photo && IsPlayed(*photo)) return true;
    const auto& times = captionTimes_.at(source);
    const double firstEnd = std::ranges::min(times, {}, &MVTimeSpan::end).end;
    return firstEnd < std::ranges::max(times, {}, &MVTimeSpan::start).start + show_.tolerance;
}

void MVObjectPlaces::KeepPicturesOf(const MVObject& caption, MVPlacement& placement) const {
    const size_t newPage = placement.pages.first;
    const MVNewPage& page = show_.row[newPage];
    const MVPage& source = show_.pages[page.source];
    const MVTimeSpan span = GetTimeSpan(caption);
    const bool appearsWithFade = span.start > source.start - 1 && span.start < source.seen + 1;
    const double seen = row_.MapTime(newPage, source.seen);
    if (IsSame(source.seen, source.start) || !(appearsWithFade || placement.to.start < seen - 1)) return;
    if (!appearsWithFade) placement.to.start = seen;
    placement.keys = MVKeyMove::WithEnds;  // its own fades go along
    if (span.end > source.end - show_.tolerance) return;
    const double length = page.SlowDown(span.end - source.start) - page.SlowDown(span.start - source.start);
    placement.to.end = std::min(placement.to.start + length, placement.begin + page.GetLength());
}

void MVObjectPlaces::PlaceCaption(const MVObject& caption, MVPlacement& placement) const {
    const MVNewPage& page = show_.row[placement.pages.first];
    const auto times = captionTimes_.find(page.source);
    const bool isCaption = times != captionTimes_.end() && !placement.isPhoto && !IsNeverSeen(caption);
    if (!isCaption || show_.KeepsLength(page)) return;
    if (page.pace != 1) return KeepPicturesOf(caption, placement);
    const bool keepsTimes = KeepsBeginning(placement) ? GetOwnDuration(caption) > 0 || KeepsCaptionTimes(page.source)
                                                      : page.hasNewEnd;  // its fades may begin slides that get shorter
    if (!keepsTimes) return;
    const MVPage& source = show_.pages[page.source];
    const MVTimeSpan own = GetOwnSpan(caption, source, show_.tolerance);
    const double length = page.GetLength(), last = std::ranges::max(times->second, {}, &MVTimeSpan::end).end;
    const double lastStart = std::ranges::max(times->second, {}, &MVTimeSpan::start).start;
    const double fixed = page.hasNewEnd ? 0 : length - placement.slides.back().length;
    // Until then, all have their times. What begins early enough may just end with the page.
    double kept = last <= length || lastStart <= length - kShortestOnPage ? length : fixed;
    for (const auto& [start, end] : times->second) {
        for (const double time : {start, end}) {
            if (time <= length - kShortestOnPage) kept = std::max(kept, time);
        }
    }
    const auto place = [&](double time) {
        const double distance = time - source.start;
        const double rest = distance > kept ? (distance - kept) * (length - kept) / (last - kept) : 0;
        return placement.begin + std::min(std::round(std::min(distance, kept) + rest), length);
    };
    // What begins on a slide before the one whose length was typed keeps its time.
    const bool isBeforeTyped =
        page.typedEnd < HUGE_VAL &&
        GetTimeSpan(caption).start <
            show_.slides[FindSlideAtTime(show_.slides, source.start + page.typedEnd - 1)].start - show_.tolerance;
    if (own.start > source.start && !isBeforeTyped) placement.to.start = place(own.start);
    if (own.end < HUGE_VAL) {
        placement.to.end = place(own.end);
        placement.ownDuration = own.GetLength();
        if (placement.to.end < placement.begin + length) placement.fadeOut = placement.endWay = 0;
    }
    placement.keys = MVKeyMove::WithEnds;  // what it changes goes along
}

// In the timeline, a photo may have got an earlier start than its slide. It keeps that if there is time for it.
void MVObjectPlaces::PlaceStart(const MVObject& object, const MVSlideRange& home, MVPlacement& placement) const {
    const size_t page = placement.pages.first;
    const MVTimeSpan span = GetTimeSpan(object);
    // A title that was the first one fades in over the page before it again.
    const double fade = page > 0 && row_.GetSource(page).isDrawn ? GetCutFadeIn(object) : 0;
    if (fade > 0) {
        placement.from.start = span.start - fade;
        placement.to.start = row_.GetStart(page) - fade;
        return;
    }
    const double lead = row_.GetSource(page).start - span.start;
    const bool hasTime = page == 0 ? home.first == 0 : span.start >= show_.begin && lead >= show_.tolerance;
    if (lead > 0 && !hasTime) return;
    placement.from.start = span.start;
    const bool mayWait = !placement.isPhoto && !row_.GetSource(page).isDrawn;  // a title covers the caption
    const bool waits = mayWait && HasCaptionUntilEnd(page - 1, lead);
    if (!show_.LosesLead(page, span.start) && !waits) placement.to.start = row_.MapTime(page, span.start);
}

// Behind a film that is played at another speed, slides begin between two frames. Elsewhere, what was put on a frame
// there, such as a mask over a password, would come, and go, a frame too late.
void MVObjectPlaces::KeepFrames(const MVObject& object, MVPlacement& placement) const {
    const double rate = composition_.format.frameRate, frame = FrameLength(rate);
    const auto getFrame = [=](double time) {
        return std::round(static_cast<double>(FindFrameFrom(time, rate)) / frame);
    };
    const auto getDelay = [&](size_t page, double before, double now) {
        const double start = row_.GetSource(page).start, newStart = row_.GetStart(page);
        const bool isWithin = before >= start && now < row_.GetStart(page + 1) - show_.tolerance;
        if (!isWithin || !IsSame(now - before, newStart - start)) return 0.0;
        const double late = (getFrame(now) - getFrame(newStart)) - (getFrame(before) - getFrame(start));
        return late == 1 ? now - (getFrame(now) - 1) * frame : 0.0;
    };
    const auto [first, next] = placement.pages;
    const double way = getDelay(first, placement.from.start, placement.to.start);
    if (!IsPlayed(object) || object.inPoint >= way) {
        placement.from.start -= way;
        placement.to.start -= way;
    }
    if (placement.fadeOut == 0) placement.to.end -= getDelay(next - 1, placement.from.end, placement.to.end);
}

bool MVObjectPlaces::HasCaptionUntilEnd(size_t page, double lead) const {
    if (page >= show_.row.size() || lead < show_.tolerance || show_.HasSameNext(page)) return false;
    const MVPage& source = row_.GetSource(page);
    return std::ranges::any_of(composition_.Objects(), [&](const MVObject& object) {
        const MVTimeSpan span = GetTimeSpan(object);
        return object.Type() == MVNodeType::TextObject && span.start > source.start - show_.tolerance &&
               span.start < source.end && span.end > source.end - lead + show_.tolerance;
    });
}

bool MVObjectPlaces::HasPartOn(size_t page, const MVObject& object) const {
    return page < show_.row.size() && std::ranges::any_of(composition_.Objects(), [&](const MVObject& other) {
               return GetWhole(other) == GetWhole(object) && show_.FindHome(other).Has(show_.row[page].source);
           });
}

bool MVObjectPlaces::HasEarlyCaptions(size_t page, const MVObject& last) const {
    const auto [first, end] = captions_.equal_range(show_.row[page].source);
    return std::any_of(first, end, [&](const auto& each) {
        return (page == 0 || !HasPartOn(page - 1, *each.second)) && Overlap(*each.second, last) &&
               MayLieBelowText(*each.second) == MayLieBelowText(last);
    });
}

void MVObjectPlaces::WaitForFade(const MVObject& caption, MVPlacement& placement) const {
    const size_t index = placement.pages.first;
    if (!row_.HasFade(index)) return;
    const MVPage& page = row_.GetSource(index);
    const MVTimeSpan span = GetTimeSpan(caption);
    const double distance = span.start - page.start;
    placement.wait = GetWaitForFade(caption);
    const bool goesOn = index > 0 && HasPartOn(index - 1, caption) && span.end >= page.end - show_.tolerance &&
                        !row_.GetsDark(index - 1);
    if (row_.IsThereAtOnce(index) || goesOn) {
        // What comes after other captions of the photo hasn't waited, though it may begin when that has faded in.
        const auto [first, end] = captions_.equal_range(show_.row[index].source);
        const bool followsOthers =
            !goesOn && show_.FindHome(caption).Count() == 1 && std::any_of(first, end, [&](const auto& each) {
                return GetTimeSpan(*each.second).start > page.start - show_.tolerance;
            });
        if (distance < show_.tolerance || followsOthers || std::abs(span.start - page.seen) > kBesideFade) return;
        placement.wait = distance;
        placement.to.start = row_.GetStart(index);
    } else {
        const bool hasTime = placement.to.GetLength() >= 2 * placement.wait;  // the slide may have got shorter
        if (placement.wait == 0 || std::abs(distance) > 1 || !hasTime) return;
        placement.to.start = row_.GetStart(index) + std::exchange(placement.wait, 0);
    }
    placement.keys = MVKeyMove::WithEnds;
}

void MVObjectPlaces::PlaceEnd(const MVObject& object, const MVSlideRange& home, MVPlacement& placement) const {
    const size_t page = placement.pages.last - 1;
    const MVPage& source = row_.GetSource(page);
    const MVTimeSpan span = GetTimeSpan(object);
    const bool wasLast = home.last == show_.CountPages(), isLast = page + 1 == show_.row.size();
    const double rest = span.end - source.end + (wasLast ? show_.onlyWords : 0);
    const bool isWhole = BeginsWith(home, placement.pages) && placement.hasSameSlides;
    if (isWhole && show_.IsSlideShow() && !(wasLast && !isLast)) placement.keys = MVKeyMove::Together;
    placement.takesEndAlong = placement.isPhoto;
    // In the timeline, a photo may have got an earlier end. That gap remains until the page gets another length, unless
    // it is a slip of the mouse, where another photo was perhaps seen.
    const bool isKept = show_.KeepsLength(show_.row[page]) || row_.GoesOnBehindTitle(source);
    const bool hasGap = isKept && rest < -kBesideFade;
    if (placement.isPhoto ? hasGap : rest <= 0) {
        placement.from.end = span.end;
        placement.to.end = row_.MapTime(page, span.end);
        if (IsPlayed(object) && rest < -show_.tolerance)  // a clip keeps its pace
            placement.to.end = std::min(placement.to.start + placement.from.GetLength(), row_.GetStart(page + 1));
        if (rest > -show_.tolerance && StaysForFade(object, page)) placement.fadeOut = row_.GetFadeOut(page);
    } else if (rest > 0 && wasLast && isLast) {
        placement.fadeOut = rest;  // beyond the end, as the show may get longer again
    } else if (placement.isPhoto) {
        FadeIntoNext(object, home, placement);
    } else {
        placement.fadeOut = HasPartOn(page + 1, object) ? 0 : GetRestOverNext(object, home, page, rest);
    }
    if (placement.isPhoto) {
        KeepPictures(object, home, placement);
    } else if (!(object.flags & kHasPoses)) {
        const double unseen = wasLast && !isLast ? std::max(span.end - show_.end, 0.0) : 0;
        TakeEndAlong(object, home, std::max(rest - unseen, 0.0), placement);
    }
}

void MVObjectPlaces::FadeIntoNext(const MVObject& photo, const MVSlideRange& home, MVPlacement& placement) const {
    const MVPage& source = row_.GetSource(placement.pages.last - 1);
    const double fadeOut = row_.GetFadeOut(placement.pages.last - 1);
    placement.fadeOut = fadeOut;
    const double own = std::max(source.fadeOut, show_.GetFadeAfter(home.last - 1));
    if (own > 0 && fadeOut > 0) placement.fadePace = fadeOut / own;
    // What changes until its end still does so if it now has such a fade, or no longer. But a photo that has faded out
    // in front of the next one does so only where there is one.
    const bool fadesOverNext = fadeOut == 0 && WasInFrontOfNext(home) && HasFadedOut(photo);
    if ((own > 0) != (fadeOut > 0) && !fadesOverNext && ChangesUntilEnd(*composition_.FindObject(photo.Serial())))
        placement.endWay = fadeOut - own;
    if (placement.fadePace != 1) placement.keys = MVKeyMove::BySlide;
}

void MVObjectPlaces::KeepPictures(const MVObject& photo, const MVSlideRange& home, MVPlacement& placement) const {
    const double length = placement.to.GetLength() + placement.fadeOut, before = GetTimeSpan(photo).GetLength();
    const bool isWhole = home.Count() == placement.pages.Count() && std::abs(length - before) < show_.tolerance;
    if (!IsPlayed(photo) || placement.fadePace != 1 || !isWhole) return;
    placement.keys = MVKeyMove::Together;
    placement.endWay = 0;
    placement.fadesOverNext = row_.GetSource(placement.pages.last - 1).fadeOut > 0 && WasInFrontOfNext(home);
}

void MVObjectPlaces::TakeEndAlong(const MVObject& object, const MVSlideRange& home, double rest,
                                  MVPlacement& placement) const {
    const MVTimeSpan span = GetTimeSpan(object);
    const double way = placement.fadeOut - rest;
    MVTimeSpan time = show_.GetTime(home);
    time.end += show_.GetFadeAfter(home.last - 1);  // until then, its photo is there
    const bool comesAndGoes =                       // between two photos, such as a black cover
        !IsMostlyWithin(span, time) || span.GetLength() < 2 * std::abs(way);
    const bool hasFadedOut = rest > show_.tolerance && !IsSeenOverNext(object, home);
    if (comesAndGoes || hasFadedOut) return;
    placement.endWay = way;
    placement.takesEndAlong = rest > show_.tolerance;
}

bool MVObjectPlaces::IsSeenOverNext(const MVObject& object, const MVSlideRange& home) const {
    return GetLastSeenTime(object) > show_.pages[home.last - 1].end + show_.tolerance;
}

double MVObjectPlaces::GetRestOverNext(const MVObject& object, const MVSlideRange& home, size_t page,
                                       double rest) const {
    if (!row_.GetSource(page).HasPhoto() && rest < show_.tolerance)
        return rest;  // a drawing may end behind its last key
    const double beside = rest - show_.GetFadeAfter(home.last - 1);
    const bool isLast = page + 1 == show_.row.size(), endedWithPhoto = std::abs(beside) < 1;
    // Others than before may have their own captions at once, and so has a copy of the page. But a title without a
    // photo is all that the next one can fade in over.
    const MVObject* const photo = row_.FindPhotoOf(show_.row[page].source);
    const bool isCaption = !photo || !IsPhotoBeside(*photo, object);  // and no second picture
    const bool isCovered = !isLast && IsSeenOverNext(object, home) && row_.GetSource(page).HasPhoto() &&
                           !CoversFrame(composition_, object) &&
                           (row_.FadesOverSamePicture(page + 1) ||
                            (isCaption && !show_.HasSameNext(page) && HasEarlyCaptions(page + 1, object)));
    const double fade = isCovered ? 0 : row_.GetFadeOut(page);
    if (endedWithPhoto) return fade;
    // What was dragged somewhat beyond its page keeps that, unless its page was the last one, or is that now, or a
    // title follows in place of a photo. It wasn't dragged if it lasted until the next photo had faded in, which is now
    // deleted.
    const double lostFade = home.last < show_.pages.size() ? show_.pages[home.last].lostFade : 0;
    const bool wasDragged = lostFade == 0 || std::abs(rest - lostFade) > kBesideFade;
    const bool wasLast = home.last == show_.CountPages() || home.last == show_.pages.size();  // or the last pasted one
    const bool keepsBeside = wasDragged && !wasLast && !isLast && beside >= show_.tolerance &&
                             (row_.GetSource(page + 1).HasPhoto() || !show_.pages[home.last].HasPhoto());
    // It was put by eye, and still stays for a fade, like what ends with its page.
    if (keepsBeside && beside < kBesideFade && fade > 0) return fade + beside;
    return std::min(rest, fade + (keepsBeside ? beside : 0));
}

bool MVObjectPlaces::StaysForFade(const MVObject& drawing, size_t page) const {
    const size_t source = show_.row[page].source, next = show_.FindHome(drawing).last;  // behind its last page
    const auto [first, last] = captions_.equal_range(next);
    const bool hadEarlyCaptions = std::any_of(first, last, [&](const auto& each) {
        return show_.FindHome(*each.second).first == next && Overlap(*each.second, drawing);
    });
    // At its own end, it could have stayed for a fade before, unless other captions were there at once, or the same
    // ones.
    const double fade = show_.GetFadeAfter(next - 1), rest = GetTimeSpan(drawing).end - show_.pages[next - 1].end;
    const bool hadTime = source + 1 == next && fade != 0 && 2 * rest < fade && !row_.ShowSamePicture(next - 1, next) &&
                         !hadEarlyCaptions && !waiting_.contains(next);
    if (row_.GetFadeOut(page) <= 0 || hadTime) return false;
    const MVPage& newNext = row_.GetSource(page + 1);
    const bool hidesPhoto = CoversFrame(composition_, drawing);  // it would flash up
    // The next page may be a copy, on which it appears later.
    const bool isLater =
        hidesPhoto && show_.row[page + 1].source == source && GetTimeSpan(drawing).start >= newNext.seen;
    if (HasPartOn(page + 1, drawing) && !isLater) return false;
    const bool fadesIn = newNext.fadeIn > 0 || newNext.seen > newNext.start + show_.tolerance;
    const MVObject* const photo = row_.FindPhotoOf(source);
    if (!photo && !row_.GetSource(page).hasLostPhoto) return fadesIn && newNext.ShowsPhoto();  // a drawn slide
    // A figure that is drawn on two poses of one photo has another one on each.
    const bool isPose = source + 1 < next && show_.pages[source + 1].goesOn;
    const bool hasTime = !isPose && !HasEarlyCaptions(page + 1, drawing) && !row_.FadesOverSamePicture(page + 1);
    return fadesIn && (hasTime || hidesPhoto || (photo && IsPhotoBeside(*photo, drawing)));
}

void MVObjectPlaces::AddSlides(MVPlacement& placement, const MVSlideRange& pages) const {
    placement.pages = pages;
    placement.begin = row_.GetStart(pages.first);
    placement.hasSameSlides = show_.slides.size() > 1 || !show_.hasAllKeys;
    placement.isShowInOrder = row_.KeepsOrder();
    for (size_t i = pages.first; i < pages.last; ++i) {
        const MVPage& source = row_.GetSource(i);
        for (size_t slide = source.slides.first; slide < source.slides.last; ++slide) {
            const double length = show_.row[i].lengths[slide - source.slides.first];
            const bool goesOn = placement.slides.empty() || placement.slides.back().source + 1 == slide;
            placement.hasSameSlides &= goesOn && IsSame(length, show_.GetSeenSlide(slide).GetLength());
            placement.slides.push_back({slide, length, slide == source.slides.first});
        }
    }
}
