#include "editor/slides/slide_object_times.h"

#include <algorithm>

#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_pictures.h"
#include "editor/slides/slide_ways.h"
#include "model/time_math.h"

namespace {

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

}  // namespace

MVPlacement MVObjectTimes::Find(const MVSlideRange& pages, bool isWhole) {
    const MVPage& first = isWhole ? show_.pages[home_.first] : row_.GetSource(pages.first);
    const MVPage& last = isWhole ? show_.pages[home_.last - 1] : row_.GetSource(pages.last - 1);
    placement_ = {{first.start, last.end}, {row_.GetStart(pages.first), row_.GetStart(pages.last)}};
    row_.AddSlides(placement_, pages);
    placement_.isPhoto = last.photo == object_.Serial();
    const bool begins = row_.BeginsWith(home_, pages), ends = show_.row[pages.last - 1].source + 1 == home_.last;
    if (begins) PlaceStart();
    // Behind the last page, too: there may be hidden poses.
    placement_.losesNextPose = !show_.HasSameNext(pages.last - 1);
    placement_.endedThere = ends;
    if (ends) {
        PlaceEnd();
    } else if (placement_.isPhoto || StaysForFade(pages.last - 1)) {
        placement_.fadeOut = row_.GetFadeOut(pages.last - 1);
    }
    if (begins && !placement_.isPhoto && !(object_.flags & kHasPoses)) WaitForFade();
    if (begins && ends) FitBothEnds();
    // It would belong to the next page.
    const bool isShort =
        home_.Count() == 1 && !placement_.isPhoto && 3 * placement_.to.GetLength() < placement_.fadeOut;
    if (isShort) placement_.fadeOut = placement_.endWay = 0;
    row_.KeepFrames(object_, placement_);
    return placement_;
}

// In the timeline, a photo may have got an earlier start than its slide. It keeps that if there is time for it.
void MVObjectTimes::PlaceStart() {
    const size_t page = placement_.pages.first;
    // A title that was the first one fades in over the page before it again.
    const double fade = page > 0 && row_.GetSource(page).isDrawn ? GetCutFadeIn(object_) : 0;
    if (fade > 0) {
        placement_.from.start = span_.start - fade;
        placement_.to.start = row_.GetStart(page) - fade;
        return;
    }
    const double lead = row_.GetSource(page).start - span_.start;
    const bool hasTime = page == 0 ? home_.first == 0 : span_.start >= show_.begin && lead >= show_.tolerance;
    const bool losesLead = show_.LosesLead(page, span_.start);
    // A photo that then begins with its slide does so with its first key.
    if (lead > 0 && (!hasTime || (losesLead && placement_.isPhoto))) return;
    placement_.from.start = span_.start;
    const bool mayWait = !placement_.isPhoto && !row_.GetSource(page).isDrawn;  // a title covers the caption
    const bool waits = mayWait && HasCaptionUntilEnd(page - 1, lead);
    if (!losesLead && !waits) placement_.to.start = row_.MapTime(page, span_.start);
}

bool MVObjectTimes::HasCaptionUntilEnd(size_t page, double lead) const {
    if (page >= show_.row.size() || lead < show_.tolerance || show_.HasSameNext(page)) return false;
    const MVPage& source = row_.GetSource(page);
    return std::ranges::any_of(composition_.Objects(), [&](const MVObject& object) {
        const MVTimeSpan span = GetTimeSpan(object);
        return object.Type() == MVNodeType::TextObject && span.start > source.start - show_.tolerance &&
               span.start < source.end && span.end > source.end - lead + show_.tolerance;
    });
}

void MVObjectTimes::WaitForFade() {
    const size_t index = placement_.pages.first;
    if (!row_.HasFade(index)) return;
    const MVPage& page = row_.GetSource(index);
    const double distance = span_.start - page.start;
    placement_.wait = GetWaitForFade(object_);
    const bool goesOn = index > 0 && captions_.HasPartOn(index - 1, object_) &&
                        span_.end >= page.end - show_.tolerance && !row_.GetsDark(index - 1);
    if (row_.IsThereAtOnce(index) || goesOn) {
        // What comes after other captions of the photo hasn't waited, though it may begin when that has faded in.
        const auto [first, end] = captions_.early.equal_range(show_.row[index].source);
        const bool followsOthers =
            !goesOn && show_.FindHome(object_).Count() == 1 && std::any_of(first, end, [&](const auto& each) {
                return GetTimeSpan(*each.second).start > page.start - show_.tolerance;
            });
        if (distance < show_.tolerance || followsOthers || std::abs(span_.start - page.seen) > kBesideFade) return;
        placement_.wait = distance;
        placement_.to.start = row_.GetStart(index);
    } else {
        const bool hasTime = placement_.to.GetLength() >= 2 * placement_.wait;  // the slide may have got shorter
        if (placement_.wait == 0 || std::abs(distance) > 1 || !hasTime) return;
        placement_.to.start = row_.GetStart(index) + std::exchange(placement_.wait, 0);
    }
    placement_.keys = MVKeyMove::WithEnds;
}

void MVObjectTimes::PlaceEnd() {
    const size_t page = placement_.pages.last - 1;
    const MVPage& source = row_.GetSource(page);
    const bool wasLast = home_.last == show_.CountPages(), isLast = page + 1 == show_.row.size();
    const double rest = span_.end - source.end + (wasLast ? show_.onlyWords : 0);
    const bool isWhole = row_.BeginsWith(home_, placement_.pages) && placement_.hasSameSlides;
    if (isWhole && show_.IsSlideShow() && !(wasLast && !isLast)) placement_.keys = MVKeyMove::Together;
    placement_.takesEndAlong = placement_.isPhoto;
    // In the timeline, a photo may have got an earlier end. That gap remains until the page gets another length, unless
    // it is a slip of the mouse, where another photo was perhaps seen.
    const bool isKept = show_.KeepsLength(show_.row[page]) || row_.GoesOnBehindTitle(source);
    const bool hasGap = isKept && rest < -kBesideFade;
    if (placement_.isPhoto ? hasGap : rest <= 0) {
        placement_.from.end = span_.end;
        placement_.to.end = row_.MapTime(page, span_.end);
        if (IsPlayed(object_) && rest < -show_.tolerance)  // a clip keeps its pace
            placement_.to.end = std::min(placement_.to.start + placement_.from.GetLength(), row_.GetStart(page + 1));
        if (rest > -show_.tolerance && StaysForFade(page)) placement_.fadeOut = row_.GetFadeOut(page);
    } else if (rest > 0 && wasLast && isLast) {
        placement_.fadeOut = rest;  // beyond the end, as the show may get longer again
    } else if (placement_.isPhoto) {
        FadeIntoNext();
    } else {
        placement_.fadeOut = captions_.HasPartOn(page + 1, object_) ? 0 : GetRestOverNext(page, rest);
    }
    if (placement_.isPhoto) {
        KeepClip();
    } else if (!(object_.flags & kHasPoses)) {
        const double unseen = wasLast && !isLast ? std::max(span_.end - show_.end, 0.0) : 0;
        TakeEndAlong(std::max(rest - unseen, 0.0));
    }
}

void MVObjectTimes::FadeIntoNext() {
    const MVPage& source = row_.GetSource(placement_.pages.last - 1);
    const double fadeOut = row_.GetFadeOut(placement_.pages.last - 1);
    placement_.fadeOut = fadeOut;
    const double own = std::max(source.fadeOut, show_.GetFadeAfter(home_.last - 1));
    if (own > 0 && fadeOut > 0) placement_.fadePace = fadeOut / own;
    // What changes until its end still does so if it now has such a fade, or no longer. But a photo that has faded
    // out in front of the next one does so only where there is one.
    const bool fadesOverNext =
        fadeOut == 0 && HasFadedOut(object_) && (WasInFrontOfNext() || FadesOutWithNext(object_));
    if ((own > 0) != (fadeOut > 0) && !fadesOverNext && ChangesUntilEnd(*composition_.FindObject(object_.Serial())))
        placement_.endWay = fadeOut - own;
    if (placement_.fadePace != 1) placement_.keys = MVKeyMove::BySlide;
}

void MVObjectTimes::KeepClip() {
    const double length = placement_.to.GetLength() + placement_.fadeOut, before = GetTimeSpan(object_).GetLength();
    const bool isWhole = home_.Count() == placement_.pages.Count() && std::abs(length - before) < show_.tolerance;
    if (!IsPlayed(object_) || placement_.fadePace != 1 || !isWhole) return;
    placement_.keys = MVKeyMove::Together;
    placement_.endWay = 0;
    placement_.fadesOverNext =
        row_.GetSource(placement_.pages.last - 1).fadeOut > 0 && (WasInFrontOfNext() || FadesOutWithNext(object_));
}

void MVObjectTimes::TakeEndAlong(double rest) {
    const double way = placement_.fadeOut - rest;
    MVTimeSpan time = show_.GetTime(home_);
    time.end += show_.GetFadeAfter(home_.last - 1);  // until then, its photo is there
    const bool comesAndGoes =                        // between two photos, such as a black cover
        !IsMostlyWithin(span_, time) || span_.GetLength() < 2 * std::abs(way);
    const bool hasFadedOut = rest > show_.tolerance && !IsSeenOverNext();
    if (comesAndGoes || hasFadedOut) return;
    placement_.endWay = way;
    placement_.takesEndAlong = rest > show_.tolerance;
}

bool MVObjectTimes::IsSeenOverNext() const {
    return GetLastSeenTime(object_) > show_.pages[home_.last - 1].end + show_.tolerance;
}

double MVObjectTimes::GetRestOverNext(size_t page, double rest) const {
    if (!row_.GetSource(page).HasPhoto() && rest < show_.tolerance)
        return rest;  // a drawing may end behind its last key
    const double beside = rest - show_.GetFadeAfter(home_.last - 1);
    const bool isLast = page + 1 == show_.row.size(), endedWithPhoto = std::abs(beside) < 1;
    // Others than before may have their own captions at once, and so has a copy of the page. But a title without a
    // photo is all that the next one can fade in over.
    const MVObject* const photo = row_.FindPhotoOf(show_.row[page].source);
    const bool isCaption = !photo || !IsPhotoBeside(*photo, object_);  // and no second picture
    const bool isCovered = !isLast && IsSeenOverNext() && row_.GetSource(page).HasPhoto() &&
                           !CoversFrame(composition_, object_) &&
                           (row_.FadesOverSamePicture(page + 1) ||
                            (isCaption && !show_.HasSameNext(page) && captions_.HasEarly(page + 1, object_)));
    const double fade = isCovered ? 0 : row_.GetFadeOut(page);
    if (endedWithPhoto) return fade;
    // What was dragged somewhat beyond its page keeps that, unless its page was the last one, or is that now, or a
    // title follows in place of a photo. It wasn't dragged if it lasted until the next photo had faded in, which is now
    // deleted.
    const double lostFade = home_.last < show_.pages.size() ? show_.pages[home_.last].lostFade : 0;
    const bool wasDragged = lostFade == 0 || std::abs(rest - lostFade) > kBesideFade;
    const bool wasLast =
        home_.last == show_.CountPages() || home_.last == show_.pages.size();  // or the last pasted one
    const bool keepsBeside = wasDragged && !wasLast && !isLast && beside >= show_.tolerance &&
                             (row_.GetSource(page + 1).HasPhoto() || !show_.pages[home_.last].HasPhoto());
    // It was put by eye, and still stays for a fade, like what ends with its page.
    if (keepsBeside && beside < kBesideFade && fade > 0) return fade + beside;
    return std::min(rest, fade + (keepsBeside ? beside : 0));
}

bool MVObjectTimes::StaysForFade(size_t page) const {
    const size_t source = show_.row[page].source, next = show_.FindHome(object_).last;  // behind its last page
    const auto [first, last] = captions_.early.equal_range(next);
    const bool hadEarlyCaptions = std::any_of(first, last, [&](const auto& each) {
        return show_.FindHome(*each.second).first == next && Overlap(*each.second, object_);
    });
    // At its own end, it could have stayed for a fade before, unless other captions were there at once, or the same
    // ones.
    const double fade = show_.GetFadeAfter(next - 1), rest = GetTimeSpan(object_).end - show_.pages[next - 1].end;
    const bool hadTime = source + 1 == next && fade != 0 && 2 * rest < fade && !row_.ShowSamePicture(next - 1, next) &&
                         !hadEarlyCaptions && !captions_.waiting.contains(next);
    if (row_.GetFadeOut(page) <= 0 || hadTime) return false;
    const MVPage& newNext = row_.GetSource(page + 1);
    const bool hidesPhoto = CoversFrame(composition_, object_);  // it would flash up
    // The next page may be a copy, on which it appears later.
    const bool isLater =
        hidesPhoto && show_.row[page + 1].source == source && GetTimeSpan(object_).start >= newNext.seen;
    if (captions_.HasPartOn(page + 1, object_) && !isLater) return false;
    const bool fadesIn = newNext.fadeIn > 0 || newNext.seen > newNext.start + show_.tolerance;
    const MVObject* const photo = row_.FindPhotoOf(source);
    if (!photo && !row_.GetSource(page).hasLostPhoto) return fadesIn && newNext.ShowsPhoto();  // a drawn slide
    // A figure that is drawn on two poses of one photo has another one on each.
    const bool isPose = source + 1 < next && show_.pages[source + 1].goesOn;
    const bool hasTime = !isPose && !captions_.HasEarly(page + 1, object_) && !row_.FadesOverSamePicture(page + 1);
    return fadesIn && (hasTime || hidesPhoto || (photo && IsPhotoBeside(*photo, object_)));
}

void MVObjectTimes::FitBothEnds() {
    const bool isOnOne = home_.Count() == 1, hasPoses = object_.flags & kHasPoses;
    if (isOnOne && !placement_.isPhoto && !hasPoses && !show_.pages[home_.first].isDrawn) {
        // What can't begin before its page as it did still fades in, and out.
        const bool hadLead = show_.pages[home_.first].start - span_.start >= show_.tolerance;
        if (hadLead && placement_.to.start == row_.GetStart(placement_.pages.first))
            placement_.keys = MVKeyMove::WithEnds;
    }
    if (isOnOne && placement_.keys != MVKeyMove::WithEnds) PlaceCaption();
    if (!isOnOne && !placement_.isPhoto && IsPlayedToItsEnd(object_)) PlayToEnd();
    const double length = placement_.to.GetLength() + placement_.fadeOut;
    const bool keepsLength = std::abs(length - (span_.end - placement_.from.start)) < 1;
    if (placement_.hasSameSlides && keepsLength && !hasPoses && placement_.keys != MVKeyMove::WithEnds)
        placement_.keys = MVKeyMove::Together;  // also what it changes before its page begins
}

void MVObjectTimes::PlayToEnd() {
    const size_t next = placement_.pages.last;
    const double end = std::min(placement_.to.start + span_.GetLength(), std::max(row_.GetEnd(), placement_.to.end));
    const MVPage& last = show_.pages[home_.last - 1];
    const double rest = std::max(span_.end - last.end, 0.0), latest = row_.GetStart(next) + rest;
    const bool flashes = end < latest + kShortestOnPage;  // over the next slide
    const bool endedByThen = IsSame(rest, 0) || IsSame(rest, show_.GetFadeAfter(home_.last - 1));
    // What is cut off now stays until the next photo has faded in.
    const double fade = IsSame(rest, 0) ? row_.GetFadeOut(next - 1) : 0;
    placement_.to.end = flashes || endedByThen ? std::min(end, latest + fade) : end;
    // A nested composition stands still until its last page ends, or for as long as it was seen on that.
    if (endedByThen && object_.Type() == MVNodeType::CompositionObject) {
        const bool endedWithin = span_.end < last.end - show_.tolerance && show_.row[next - 1].source == home_.last - 1;
        const double seenUntil = endedWithin ? row_.GetStart(next - 1) + span_.end - last.start : latest;
        placement_.to.end = std::max(placement_.to.end, std::min(seenUntil, latest));
    }
    placement_.fadeOut = 0;
}

void MVObjectTimes::PlaceCaption() {
    const MVNewPage& page = show_.row[placement_.pages.first];
    const auto times = captions_.times.find(page.source);
    const bool isCaption = times != captions_.times.end() && !placement_.isPhoto && !IsNeverSeen(object_);
    if (!isCaption || show_.KeepsLength(page)) return;
    if (page.pace != 1) return PlaceOnClip();
    const bool keepsTimes = KeepsBeginning() ? GetOwnDuration(object_) > 0 || captions_.KeepTimes(page.source)
                                             : page.hasNewEnd;  // its fades may begin slides that get shorter
    if (!keepsTimes) return;
    const MVPage& source = show_.pages[page.source];
    const MVTimeSpan own = GetOwnSpan(object_, source, show_.tolerance);
    const double length = page.GetLength(), last = std::ranges::max(times->second, {}, &MVTimeSpan::end).end;
    const double lastStart = std::ranges::max(times->second, {}, &MVTimeSpan::start).start;
    const double fixed = page.hasNewEnd ? 0 : length - placement_.slides.back().length;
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
        return placement_.begin + std::min(std::round(std::min(distance, kept) + rest), length);
    };
    // What begins on a slide before the one whose length was typed keeps its time.
    const bool isBeforeTyped =
        page.typedEnd < HUGE_VAL &&
        GetTimeSpan(object_).start <
            show_.slides[FindSlideAtTime(show_.slides, source.start + page.typedEnd - 1)].start - show_.tolerance;
    if (own.start > source.start && !isBeforeTyped) placement_.to.start = place(own.start);
    if (own.end < HUGE_VAL) {
        placement_.to.end = place(own.end);
        placement_.ownDuration = own.GetLength();
        if (placement_.to.end < placement_.begin + length) placement_.fadeOut = placement_.endWay = 0;
    }
    placement_.keys = MVKeyMove::WithEnds;  // what it changes goes along
}

bool MVObjectTimes::KeepsBeginning() const {
    const auto keepsLength = [&](const MVPlacement::Slide& slide) {
        return IsSame(slide.length, show_.GetSeenSlide(slide.source).GetLength());
    };
    return std::all_of(placement_.slides.begin(), placement_.slides.end() - 1, keepsLength);
}

void MVObjectTimes::PlaceOnClip() {
    const size_t newPage = placement_.pages.first;
    const MVNewPage& page = show_.row[newPage];
    const MVPage& source = show_.pages[page.source];
    const bool appearsWithFade = span_.start > source.start - 1 && span_.start < source.seen + 1;
    const double seen = row_.MapTime(newPage, source.seen);
    if (IsSame(source.seen, source.start) || !(appearsWithFade || placement_.to.start < seen - 1)) return;
    if (!appearsWithFade) placement_.to.start = seen;
    placement_.keys = MVKeyMove::WithEnds;  // its own fades go along
    if (span_.end > source.end - show_.tolerance) return;
    const double length = page.SlowDown(span_.end - source.start) - page.SlowDown(span_.start - source.start);
    placement_.to.end = std::min(placement_.to.start + length, placement_.begin + page.GetLength());
}
