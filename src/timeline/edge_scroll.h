// Scrolls the time scale while a drag holds the pointer beyond an end of the track.
//
//   edgeScroll_.Follow(x);   at each move of the drag; x counts from the start of the track
//   edgeScroll_.Stop();      when the drag ends
#pragma once

#include <functional>

#include "gui/timer_owner.h"
#include "timeline/time_scale.h"

class MVEdgeScroll : private LTimerOwner {
public:
    // `onScroll` is called after each step, so that the drag can follow although the pointer hasn't moved.
    MVEdgeScroll(MVTimeScale& scale, std::function<void()> onScroll) : scale_(scale), onScroll_(std::move(onScroll)) {}

    void Follow(double x);
    void Stop();

private:
    void OnTimer(int) override;

    MVTimeScale& scale_;
    const std::function<void()> onScroll_;
    int direction_ = 0;  // -1: towards earlier times, 1: towards later ones
};
