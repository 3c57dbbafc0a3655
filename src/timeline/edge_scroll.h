// Moves what shows of the time on while a drag holds the pointer beyond an end of the track.
//
//   edgeScroll_.Follow(x);   at each move of the drag, from the start of the track
//   edgeScroll_.Stop();      when it ends
#pragma once

#include <functional>

#include "gui/timer_owner.h"
#include "timeline/time_scale.h"

class MVEdgeScroll : private LTimerOwner {
public:
    // `onScroll`: the drag has to follow, though the pointer stays where it is.
    MVEdgeScroll(MVTimeScale& scale, std::function<void()> onScroll) : scale_(scale), onScroll_(std::move(onScroll)) {}

    void Follow(double x);
    void Stop();

private:
    void OnTimer(int) override;

    MVTimeScale& scale_;
    const std::function<void()> onScroll_;
    int direction_ = 0;  // -1: to earlier times
};
