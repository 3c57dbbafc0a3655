/*
 * Finds where everything on the pages goes once these are reordered, added, deleted or given other
 * lengths. The constructor derives the starts of the new pages and notes for the existing slides
 * when the last thing on them appears; the other methods just read that, so the composition and
 * the arrangement must outlive the row. MapTime carries an old time to a new page, with Stretch
 * for the part within one slide, and both PlaceBookmark and GetFadeOut build on it. KeepFrames
 * comes after AddSlides, as it reads the pages that this has stored in the placement, and after
 * both spans are set.
 */
#include "editor/slides/slide_row.h"

#include <algorithm>

#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_keys.h"
#include "editor/slides/slide_pictures.h"
#include "model/time_math.h"

MVSlideRow::MVSlideRow(const MVSourceComposition& composition, const MVSlideArrangement& show, double gap)
    : composition_(composition), show_(show), gap_(gap) {
    for (const MVObject& object : composition.Objects()) {
        const MVSlideRange home = show.FindHome(object);
        // The page's own photo doesn't count: Stretch is to keep the delay of what appears beside
        // it.
        const bool isOnPage = home.Count() > 0 && show.pages[home.first].photo != object.Serial();
        if (isOnPage && !IsNeverSeen(object)) NoteStart(object, show.pages[home.first]);
    }
    // There is one entry more than there are pages: lengths of 3000 and 2000 from 0 on give 0,
    // 3000, 5000. So the index after the last page, which FindPage returns if it finds none, can
    // still be looked up here.
    starts_.push_back(show.begin);
    for (const MVNewPage& page : show.row) starts_.push_back(starts_.back() + page.GetLength());
    size_t next = 0;
    const auto isNext = [&](const MVNewPage& page) { return page.source == next++; };
    const bool hasNewPages = show.pages.back().start >= show.end;
    if (const size_t count = show.CountPages(); count > 0) pagesEnd_ = std::min(show.pages[count - 1].end, show.end);
    // Sources 0, 1, 2 keep the order, 0, 2, 1 don't. The sizes are compared as well, since a row
    // that has just lost its last page would still count up from 0.
    keepsOrder_ = !hasNewPages && show.row.size() == show.pages.size() && std::ranges::all_of(show.row, isNext);
}

void MVSlideRow::NoteStart(const MVObject& object, const MVPage& home) {
    const double start = GetTimeSpan(object).start;
    const size_t slide = FindSlideAtTime(show_.slides, start);
    // The latest start on a slide wins, whatever the order of the objects. An entry that was just
    // made here has the time 0, so a start at 0 leaves it like that, and Stretch then finds no
    // delay to keep.
    if (home.slides.Has(slide) && start > lastStarts_[slide].time)
        lastStarts_[slide] = {start, home.start + GetOwnTime(object, start - home.start)};
}

// It goes with its page. If that is deleted, it stays where the next one begins. New pages before that are its own if
// another one is there.
int64_t MVSlideRow::PlaceBookmark(double time, bool isOfEmptyChapter) const {
    const double rate = composition_.format.frameRate;
    if (time < show_.begin) return TimeOnFrame(time, rate);
    // This goes back with the end of the pages if they get shorter, but not forward if they get
    // longer: if they ended at 10000 and now do at 8000, a bookmark at 10500 within the show comes
    // to 8500.
    if (time >= pagesEnd_) return TimeOnFrame(StayBeyondEnd({time, time}).start, rate);
    // Behind a film, slides may begin between two frames.
    const size_t home = FindPageAtTime(show_.pages, time + show_.tolerance);
    size_t own = FindPage([=](size_t source) { return source == home; });
    // The page was deleted. New pages have higher indices than existing ones, so they are found
    // here, too; if nothing follows, this is the end of the row.
    if (own == show_.row.size())
        return FindFrameFrom(starts_[FindPage([=](size_t source) { return source > home; })], rate);
    // A bookmark at the start of a page is put on the first frame of the new one instead of being
    // mapped, so that rounding can't leave it on the page before.
    const bool isStart = std::abs(time - show_.pages[home].start) < show_.tolerance;
    while (isStart && isOfEmptyChapter && own > 0 && show_.row[own - 1].source >= show_.CountPages()) --own;
    return isStart ? FindFrameFrom(starts_[own], rate) : TimeOnFrame(MapTime(own, time), rate);
}

double MVSlideRow::Stretch(size_t slide, double time, double end, double length, bool isForWords) const {
    const double start = show_.slides[slide].start, before = end - start;
    const auto last = lastStarts_.find(slide);
    // How long after the start of the slide its last object appears, at most the slide's old
    // length.
    const double kept = last == lastStarts_.end() ? 0 : std::clamp(last->second.time - start, 0.0, before);
    const double own = kept > 0 ? kept + last->second.own - last->second.time : 0;  // when the slide was longer
    // That object gets a second before the slide ends, or what it had if that was less, but isn't
    // moved further forward than in proportion. Appearing at 3000 of 5000, it has room until
    // max(3000 - 1000, 1800) = 2000 if the slide shrinks to 3000. At a length of 10000 the room is
    // 9000, and it stays at 3000.
    const double room = std::max(length - std::min(kShortestOnPage, before - kept), kept / before * length);
    const double distance = time - start;
    // This also keeps the divisions below from a zero: past it, the slide has a length, and a time
    // that isn't before `kept` leaves some behind that.
    if (distance >= before) return length;
    if (isForWords) return std::min(distance, length);
    const double newKept = std::min(own, room);
    // Two linear parts meet at the last appearance. With 3000 moved to 2000 as above, 1500 becomes
    // 1000, and 4000 becomes 2000 + 1000 / 2000 * 1000 = 2500.
    return distance < kept ? distance / kept * newKept
                           : newKept + (distance - kept) / (before - kept) * (length - newKept);
}

bool MVSlideRow::GoesOnBehindTitle(const MVPage& page) const {
    // The part at the end of the page that its `rest` measures. Sharing less than a millisecond
    // with it doesn't count.
    const MVTimeSpan rest{page.end - page.rest, page.end};
    return page.isTitle && std::ranges::any_of(composition_.Objects(), [&](const MVObject& object) {
               const bool isThere = !IsNeverSeen(object) && GetSharedTime(GetTimeSpan(object), rest) >= 1;
               return isThere && !show_.IsForWholeShow(object);
           });
}

double MVSlideRow::MapTime(size_t page, double time) const {
    const MVPage& source = GetSource(page);
    const MVNewPage& target = show_.row[page];
    if (time < source.start) return starts_[page] + time - source.start;
    double start = starts_[page];
    // With the same picture of a clip that is played at another speed
    if (target.pace != 1 && time > source.seen + 1 && time < source.end - 1)
        return start + std::min(target.SlowDown(time - source.start), target.GetLength());
    // `lengths` runs parallel to the slides of the source. The last one is left to the code below,
    // as gaps, regained time and what lies beyond the page matter there.
    for (size_t i = 0; i + 1 < target.lengths.size(); ++i) {
        const size_t slide = source.slides.first + i;
        if (const double end = show_.slides[slide].end; time < end)
            return start + Stretch(slide, time, end, target.lengths[i], target.ownLength > 0);
        start += target.lengths[i];
    }
    const MVSlide& last = show_.slides[source.slides.last - 1];
    const double length = target.lengths.back();
    const double kept = target.regained == 0 ? length : show_.GetSeenSlide(source.slides.last - 1).GetLength();
    // What ends with a clip goes on to the end that this has again. Ends that were set by eye may be a frame beside it.
    if (target.regained > 0 && std::abs(time - last.end) < show_.tolerance) return start + length;
    if (time > last.end) return start + length + time - last.end;
    // The photo comes to fill a gap at its end, together with what lies on it.
    const double photoEnd = source.end - source.rest;
    // On a slide from 0 to 5000 with a rest of 1000, the photo ends at 4000. If the slide now
    // takes 6000 and nothing appears late, 2000 becomes 3000, and all from 4000 on becomes 6000,
    // so the gap is gone.
    const bool isFilled = photoEnd > last.start && !IsSame(kept, last.GetLength()) && !GoesOnBehindTitle(source);
    const double end = isFilled ? photoEnd : last.end;
    const bool isForWords = target.ownLength > 0;
    return start + std::min(Stretch(source.slides.last - 1, std::min(time, end), end, kept, isForWords), length);
}

double MVSlideRow::GetFadeOut(size_t page) const {
    if (page + 1 >= show_.row.size()) return 0;
    const MVPage& next = GetSource(page + 1);
    const bool isOverLast = !next.standsStill || show_.HasSameNext(page);
    // A photo that fades out itself does so earlier, unless it was in front of the one behind it.
    const size_t source = show_.row[page].source;
    const MVObject* const photo = FindPhotoOf(source);
    const bool isThereAtOnce = next.ShowsPhoto() && next.fadeIn == 0;
    const bool mayFadeOverNext = photo && (FadesOverNext(*photo) || (isThereAtOnce && FadesOutWithNext(*photo)));
    const bool wasBehindNext =
        source + 1 < show_.CountPages() && show_.pages[source + 1].fadeIn > 0 && !mayFadeOverNext;
    // It is still cut off by a next photo that came there without a fade.
    const bool isCutOff = show_.HasSameNext(page) && photo && GetTimeSpan(*photo).end < show_.pages[source].end + 1;
    const double own = wasBehindNext || isCutOff ? 0 : show_.pages[source].fadeOut;
    // The fade of the next photo goes first, and the page's own fade out is taken if there is none
    // or it doesn't count here.
    const double before = next.fadeIn > 0 && isOverLast ? next.fadeIn : own;
    if (before < 1) return 0;  // keys lie between milliseconds
    const double endBefore = next.start + before;
    // One millisecond earlier, so that a fade that ends right where a slide does is found on that
    // slide and not on the following one.
    const MVSlide& slide = show_.slides[FindSlideAtTime(show_.slides, endBefore - 1)];
    double end = MapTime(page + 1, slide.end);
    // What ends in the middle of a slide was dragged too far by eye. It keeps that distance.
    if (endBefore <= slide.end - show_.tolerance)
        end = std::min(end, MapTime(page + 1, slide.start) + endBefore - slide.start);
    const double fade = end - starts_[page + 1];
    // Pages with `goesOn` right after the next one add to the time that the fade may take. `last`
    // may reach the end of the row, for which there is a start as well.
    size_t last = page + 2;
    while (last < show_.row.size() && GetSource(last).goesOn) ++last;
    const double length = starts_[last] - starts_[page + 1];
    // The next photo must be seen alone. A drawn slide or title of which the photo hides most would lose its own page.
    const bool isNewNext = !show_.HasSameNext(page);
    // If a new next title takes 4000, a fade of 3000 is cut to 2000 less twice the tolerance.
    const double longest = (next.isDrawn || next.isTitle) && isNewNext ? length / 2 : length;
    return std::min(fade, std::max(longest - 2 * show_.tolerance, 0.0));
}

size_t MVSlideRow::FindBeginning(size_t home) const {
    const size_t first = FindPage([&](size_t source) { return show_.pages[source].HasPhoto(); });
    return home == 0 || first == show_.row.size() ? 0 : first;
}

bool MVSlideRow::HasMoved(size_t home) const {
    std::vector<size_t> order;
    for (const MVNewPage& each : show_.row) {
        if (each.source < show_.CountPages()) order.push_back(each.source);
    }
    const auto own = std::ranges::find(order, home);
    // A page that is deleted or new isn't in this list, so it hasn't moved.
    if (own == order.end() || std::ranges::is_sorted(order)) return false;
    order.erase(own);
    // In 0, 2, 3, 1 just page 1 has moved. After a swap of neighbours, as in 0, 2, 1, the answer
    // is true for both.
    return std::ranges::is_sorted(order);
}

MVObject* MVSlideRow::FindPhotoOf(size_t source) const {
    const bool hasPhoto = source < show_.pages.size() && show_.pages[source].ShowsPhoto();
    return hasPhoto ? composition_.FindObject(show_.pages[source].photo) : nullptr;
}

bool MVSlideRow::ShowSamePicture(size_t source, size_t next) const {
    const MVObject *const last = FindPhotoOf(source), *const photo = FindPhotoOf(next);
    const bool isStill = last && !IsPlayed(*last);  // parts of one film show others
    return isStill && photo && ShowSameFile(*last, *photo) && HaveSamePlace(*last, *photo);
}

bool MVSlideRow::GetsDark(size_t page) const {
    const MVPage& source = GetSource(page);
    return std::ranges::any_of(composition_.Objects(), [&](const MVObject& object) {
        const MVTimeSpan span = GetTimeSpan(object);
        const bool comesLater = span.start > source.start + show_.tolerance && span.start < source.end;
        // It must last until the page ends, but for a millisecond; what covers the frame and goes
        // before that leaves the picture visible for the next page.
        return comesLater && span.end > source.end - 1 && CoversFrame(composition_, object);
    });
}

bool MVSlideRow::FadesOverSamePicture(size_t page) const {
    // The first page has none before it, so that test must come first. If the last page gets dark,
    // its picture is hidden, and the same one fading in would be seen.
    return page > 0 && ShowSamePicture(show_.row[page - 1].source, show_.row[page].source) && !GetsDark(page - 1);
}

bool MVSlideRow::HasFade(size_t page) const {
    MVObject* const photo = FindPhotoOf(show_.row[page].source);
    return GetSource(page).hasLostPhoto ? GetSource(page).lostFade > 0 : photo && FadesOnlyOverLast(*photo);
}

bool MVSlideRow::IsThereAtOnce(size_t page) const {
    return page == 0 || FadesOverSamePicture(page) || GetSource(page).hasLostPhoto;
}

void MVSlideRow::AddSlides(MVPlacement& placement, const MVSlideRange& pages) const {
    placement.pages = pages;
    placement.begin = starts_[pages.first];
    placement.hasSameSlides = show_.slides.size() > 1 || !show_.hasAllKeys;
    placement.isShowInOrder = keepsOrder_;
    for (size_t i = pages.first; i < pages.last; ++i) {
        const MVPage& source = GetSource(i);
        for (size_t slide = source.slides.first; slide < source.slides.last; ++slide) {
            const double length = show_.row[i].lengths[slide - source.slides.first];
            // Slides must follow each other without a jump, also from page to page: 0, 1, 2 are
            // the same as before, 2, 0, 1 are not.
            const bool goesOn = placement.slides.empty() || placement.slides.back().source + 1 == slide;
            placement.hasSameSlides &= goesOn && IsSame(length, show_.GetSeenSlide(slide).GetLength());
            placement.slides.push_back({slide, length, slide == source.slides.first});
        }
    }
}

void MVSlideRow::KeepFrames(const MVObject& object, MVPlacement& placement) const {
    const double rate = composition_.format.frameRate, frame = FrameLength(rate);
    const auto getFrame = [=](double time) {
        return std::round(static_cast<double>(FindFrameFrom(time, rate)) / frame);
    };
    const auto getDelay = [&](size_t page, double before, double now) {
        const double start = GetSource(page).start, newStart = starts_[page];
        const bool isWithin = before >= start && now < starts_[page + 1] - show_.tolerance;
        // What was stretched or has changed its distance to the page has no old frame to keep.
        if (!isWithin || !IsSame(now - before, newStart - start)) return 0.0;
        const double late = (getFrame(now) - getFrame(newStart)) - (getFrame(before) - getFrame(start));
        // With frames of 40, a page goes from 30 to 40 and its mask from 40 to 50. If the first
        // frames from 30, 40 and 50 are 1, 1 and 2, the mask came with the page and now comes one
        // frame later. The result is 50 - 40 = 10, the way back to frame 1.
        return late == 1 ? now - (getFrame(now) - 1) * frame : 0.0;
    };
    const auto [first, next] = placement.pages;
    const double way = getDelay(first, placement.from.start, placement.to.start);
    // A film that starts earlier shows more of its beginning, so its in point must leave room for
    // that. Both spans move by the same way, which keeps the relation between old and new times.
    if (!IsPlayed(object) || object.inPoint >= way) {
        placement.from.start -= way;
        placement.to.start -= way;
    }
    // With a fade out, the end lies in the next page by intent and isn't tied to a frame of this
    // one.
    if (placement.fadeOut == 0) placement.to.end -= getDelay(next - 1, placement.from.end, placement.to.end);
}
