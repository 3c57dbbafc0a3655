/*
 * Sorts what lies on the existing pages of a show once, in the constructor, so that later
 * questions mostly read its results. Note files objects under their existing page in `times`,
 * `early` and `waiting`, with the spans from GetOwnSpan. KeepTimes takes such a page, too, while
 * HasPartOn and HasEarly take a page of the new row and translate it through `show_.row`.
 */
#include "editor/slides/slide_captions.h"

#include <algorithm>

#include "editor/slides/slide_fades.h"
#include "editor/slides/slide_parts.h"
#include "editor/slides/slide_pictures.h"

// Keeps references to all three arguments, and `early` points to objects of the composition, so
// these have to outlive it.
MVCaptions::MVCaptions(const MVSourceComposition& composition, const MVSlideArrangement& show, const MVSlideRow& row)
    : composition_(composition), show_(show), row_(row) {
    for (const MVObject& object : composition.Objects()) {
        const MVSlideRange home = show.FindHome(object);
        const bool isOnPage = home.Count() > 0 && show.pages[home.first].photo != object.Serial();
        if (isOnPage && !IsNeverSeen(object)) Note(object, home);
    }
}

void MVCaptions::Note(const MVObject& caption, const MVSlideRange& pages) {
    const MVPage& home = show_.pages[pages.first];
    if (pages.Count() == 1) {
        const MVTimeSpan own = GetOwnSpan(caption, home, show_.tolerance);
        // An open end would never come before another start: KeepTimes needs a finite one to see
        // that captions follow each other.
        const double least = own.start + std::min(kShortestOnPage, GetTimeSpan(caption).GetLength());
        const double end = own.end < HUGE_VAL ? own.end : least;
        times[pages.first].push_back({own.start - home.start, end - home.start});
    }
    if (GetWaitForFade(caption) > 0) waiting.insert(pages.first);
    // A logo over several photos, or a title over all, is no caption, also if copied slides each have their own one.
    // Neither is a part of it that came with a slide from another film.
    const bool isOnSeveral = pages.Count() > 1, isPart = GetWhole(caption) != caption.Serial();
    if (IsPicture(caption) ? isOnSeveral || isPart : show_.IsForWholeShow(caption)) return;
    // The range excludes its last page: a heading on pages 2 to 5 is early on 3 and 4. The code
    // below decides about 2.
    for (size_t i = pages.first + 1; i < pages.last; ++i) early.emplace(i, &caption);
    if (!IsBeforePhoto(composition_, home, caption)) return;
    const auto isSameLogo = [&](const MVObject& other) {
        return ShowSameFile(other, caption) && HaveSamePlace(other, caption) &&
               show_.FindHome(other).last <= pages.first;
    };
    if (std::ranges::none_of(composition_.Objects(), isSameLogo)) early.emplace(pages.first, &caption);
}

bool MVCaptions::KeepTimes(size_t source) const {
    const MVObject* const photo = row_.FindPhotoOf(source);
    if (photo && IsPlayed(*photo)) return true;
    // Throws if no caption has this page alone, unless a played photo has returned above.
    const std::vector<MVTimeSpan>& own = times.at(source);
    const double firstEnd = std::ranges::min(own, {}, &MVTimeSpan::end).end;
    // With spans of 0 to 2 and 3 to 5, the first end, 2, lies before the last start, 3: they
    // follow each other. With 0 to 5 and 1 to 4, they share time.
    return firstEnd < std::ranges::max(own, {}, &MVTimeSpan::start).start + show_.tolerance;
}

bool MVCaptions::HasPartOn(size_t page, const MVObject& object) const {
    return page < show_.row.size() && std::ranges::any_of(composition_.Objects(), [&](const MVObject& other) {
               return GetWhole(other) == GetWhole(object) && show_.FindHome(other).Has(show_.row[page].source);
           });
}

bool MVCaptions::HasEarly(size_t page, const MVObject& last) const {
    const auto [first, end] = early.equal_range(show_.row[page].source);
    // A picture or scene may cover a drawing, but no part of a text.
    const auto hides = [&](const MVObject& other) {
        const bool isScene = IsPicture(other) || other.Type() == MVNodeType::CompositionObject;
        return last.Type() != MVNodeType::TextObject && isScene &&
               composition_.IndexOfChild(other) < composition_.IndexOfChild(last);
    };
    return std::any_of(first, end, [&](const auto& each) {
        // On page 0, the first test also keeps `page - 1` from wrapping around.
        return (page == 0 || !HasPartOn(page - 1, *each.second)) && Overlap(*each.second, last) &&
               MayLieBelowText(*each.second) == MayLieBelowText(last) && !hides(*each.second);
    });
}

MVTimeSpan GetOwnSpan(const MVObject& caption, const MVPage& page, double tolerance) {
    const MVTimeSpan span = GetTimeSpan(caption);
    const double start = page.start + GetOwnTime(caption, span.start - page.start);
    const double duration = GetOwnDuration(caption);
    if (duration > 0) return {start, start + duration};
    // On a page from 0 to 10 with a rest of 1, a caption that ends at 6 keeps its length, but one
    // that ends at 9.5 is open.
    return {start, span.end < page.end - page.rest - tolerance ? start + span.GetLength() : HUGE_VAL};
}
