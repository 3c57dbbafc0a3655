/*
 * Maps times to points on the track and back, and keeps the visible part within the composition
 * while it is scrolled and zoomed. Scrolling, zooming and changes of the duration go through Show,
 * which sets start, end and extent together, so the limits are kept in one place. SetDuration has
 * to come first, since Show cuts to duration and leastSpan. Whoever sets width has to call Show
 * again, because extent depends on it.
 */
#include "timeline/time_scale.h"

#include <algorithm>
#include <cmath>

#include "model/time_math.h"

namespace {

constexpr double kLastKeyWidth = 10;  // in points; leaves room for the mark of a key at the very end
constexpr int kLeastFrames = 30;

}  // namespace

double MVTimeScale::ToX(double time) const {
    return GetSpan() > 0 ? (time - static_cast<double>(start)) * width / static_cast<double>(GetSpan()) : 0;
}

int64_t MVTimeScale::ToTime(double x) const { return start + RoundToInteger(x * GetMillisecondsPerPoint()); }

void MVTimeScale::SetDuration(int64_t newDuration, double frameRate) {
    const bool isNew = GetSpan() <= 0;
    // Compared with the old extent, which Show replaces further down.
    const bool wasAtEnd = !isNew && end >= extent;
    leastSpan = std::max<int64_t>(1, RoundToInteger(FrameLength(frameRate) * kLeastFrames));
    duration = newDuration;
    if (isNew || (start <= 0 && (wasAtEnd || end >= duration))) {
        ShowAll();
    } else if (wasAtEnd) {
        const int64_t newEnd = duration + RoundToInteger(GetMillisecondsPerPoint() * kLastKeyWidth);
        // If the new end lies before start, the range is empty, and Show widens it to leastSpan.
        Show(std::min(start, newEnd), newEnd);
    } else {
        Show(start, end);
    }
}

bool MVTimeScale::Show(int64_t from, int64_t to) {
    const int64_t visible = std::min(std::max(to - from, leastSpan), duration);
    // The room is as wide in every zoom. So nothing moves under the pointer when the first change of a drag calls
    // SetDuration.
    extent = duration + (width > 0 ? RoundToInteger(static_cast<double>(visible) / width * kLastKeyWidth) : 0);
    // A part as long as the duration gets the room as well: 10000 ms on 800 points give an extent
    // and a span of 10125.
    const int64_t span = visible < duration ? visible : extent;
    from = std::clamp<int64_t>(from, 0, extent - span);
    if (from == start && from + span == end) return false;
    start = from;
    end = from + span;
    return true;
}

bool MVTimeScale::ScrollBy(int64_t milliseconds) { return Show(start + milliseconds, end + milliseconds); }

bool MVTimeScale::ScrollTo(int64_t time, bool isDragged) {
    if (time >= start && time <= end) return false;
    if (isDragged) return ScrollBy(time - (time > end ? end : start));
    constexpr int kParts = 10;  // a tenth is left for what comes before
    // With 0 to 2000 visible, time 2500 scrolls by 2300, so that it lies 200 after the new start.
    return ScrollBy(time - start - GetSpan() / kParts);
}

// The shorter the visible part, the smaller the steps.
int64_t MVTimeScale::GetZoomStep() const {
    const int64_t parts = extent / std::max<int64_t>(GetSpan(), 1) * 2 + 20;
    return extent / parts;
}

bool MVTimeScale::ZoomIn(int64_t towards) {
    const int64_t span = std::max(GetSpan() - GetZoomStep(), leastSpan);
    double centre = static_cast<double>(start) + static_cast<double>(GetSpan()) / 2;
    if (towards >= start && towards <= end && GetSpan() > 0) {
        const double offset = (static_cast<double>(towards) - centre) / (static_cast<double>(GetSpan()) / 2);
        // At the right edge offset is 1, and the centre moves by three quarters of half the new
        // span, which brings the time closer to the middle.
        centre += static_cast<double>(span) / 2 * offset * 0.75;
    }
    const int64_t from = RoundToInteger(centre - static_cast<double>(span) / 2);
    return span < GetSpan() && Show(from, from + span);
}

bool MVTimeScale::ZoomOut() {
    const int64_t more = std::max<int64_t>(GetZoomStep(), 1);
    return GetSpan() < extent && Show(start - more / 2, end + more - more / 2);
}

bool MVTimeScale::ZoomAt(double x, double factor) {
    constexpr double kLeastFactor = 0.1;
    const auto anchor = static_cast<double>(ToTime(x));
    if (leastSpan >= extent || anchor < static_cast<double>(start) || anchor > static_cast<double>(end)) return false;
    // The lower limit catches zero and negative factors from ZoomByWheel: a delta of -120 on 800
    // points gives -1.8125.
    const double span =
        std::max(static_cast<double>(GetSpan()) / std::max(factor, kLeastFactor), static_cast<double>(leastSpan));
    const double share = (anchor - static_cast<double>(start)) / static_cast<double>(GetSpan());
    const int64_t from = RoundToInteger(anchor - span * share);
    return Show(from, from + RoundToInteger(span));
}

bool MVTimeScale::ZoomByWheel(double x, int delta) {
    constexpr double kFactor = 150;
    return ZoomAt(x, 1 + delta / 8.0 * kFactor / std::max(width, 1.0));
}

// A delta of 30 scrolls back by a quarter of the visible part.
bool MVTimeScale::ScrollByWheel(int delta) { return ScrollBy(-GetSpan() * delta / 120); }
