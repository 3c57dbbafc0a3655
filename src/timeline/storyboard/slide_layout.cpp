/*
 * Converts between x, slide indexes and times for a row in which slides have equal widths. Time
 * runs evenly across a slide, and a gap belongs to the edge of a slide beside it. The results hold
 * for the current width, perPage and first, so these must be set beforehand.
 */
#include "timeline/storyboard/slide_layout.h"

#include <algorithm>
#include <cmath>
#include <utility>

int MVSlideLayout::FindSlideAt(double x) const {
    const int slide = first + static_cast<int>(std::floor(x / GetPitch()));
    // The upper limit is applied last, so an empty list gives -1.
    return std::min(std::max(slide, 0), CountSlides() - 1);
}

// With a pitch of 100 and first at 2, x = 140 gives 3 and x = 160 gives 4.
int MVSlideLayout::FindGapAt(double x) const { return first + static_cast<int>(std::round(x / GetPitch())); }

int MVSlideLayout::FindSlideAtTime(double milliseconds) const {
    return slides.empty() ? -1 : static_cast<int>(::FindSlideAtTime(slides, milliseconds));
}

double MVSlideLayout::ToX(double milliseconds) const {
    const int found = FindSlideAtTime(milliseconds);
    if (found < 0) return kGap / 2;
    const MVSlide& slide = slides[static_cast<size_t>(found)];
    const double share = slide.GetLength() > 0 ? (milliseconds - slide.start) / slide.GetLength() : 0;
    return GetSlideX(found) + std::clamp(share, 0.0, 1.0) * GetSlideWidth();
}

double MVSlideLayout::ToTime(double x) const {
    const int found = FindSlideAt(x);
    if (found < 0) return 0;
    const MVSlide& slide = slides[static_cast<size_t>(found)];
    return slide.start + std::clamp((x - GetSlideX(found)) / GetSlideWidth(), 0.0, 1.0) * slide.GetLength();
}

int64_t MVSlideLayout::FindNextTime(int64_t time, bool forward) const {
    if (slides.empty()) return 0;
    if (forward) {
        // A time equal to the given one is skipped in both directions, so repeated steps don't get
        // stuck. The times must be in ascending order.
        const auto next = std::ranges::upper_bound(times, time);
        return next == times.end() ? static_cast<int64_t>(slides.back().end) : *next;
    }
    const auto here = std::ranges::lower_bound(times, time);
    return here == times.begin() ? static_cast<int64_t>(slides.front().start) : *(here - 1);
}

bool MVSlideLayout::ScrollTo(int slide) {
    const int last = std::max(slide, 0);
    // With five slides on a page, slide 7 allows a first slide from 3 to 7: 0 becomes 3, and 4
    // stays.
    return std::exchange(first, std::clamp(first, std::max(last - perPage + 1, 0), last)) != first;
}
