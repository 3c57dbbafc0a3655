/*
 * Scrolls in small timed steps: each timer call arms the next one, until Follow finds the pointer
 * back inside, Stop is called or ScrollBy returns false.
 */
#include "timeline/edge_scroll.h"

#include <algorithm>

namespace {

constexpr int kInterval = 50;        // milliseconds
constexpr int64_t kStepShare = 250;  // each step scrolls by this fraction of the visible part: 1/250

}  // namespace

void MVEdgeScroll::Follow(double x) {
    const int direction = x <= 0 ? -1 : x >= scale_.width ? 1 : 0;
    // Further moves beyond the same end must not restart the wait for the next step.
    if (direction == direction_) return;
    Stop();
    direction_ = direction;
    if (direction) SetTimer(0, kInterval);
}

void MVEdgeScroll::Stop() {
    KillAllTimers();
    direction_ = 0;
}

void MVEdgeScroll::OnTimer(int) {
    // At least 1, since the integer division gives 0 for spans below 250.
    if (!scale_.ScrollBy(direction_ * std::max<int64_t>(scale_.GetSpan() / kStepShare, 1))) return Stop();
    SetTimer(0, kInterval);
    onScroll_();
}
