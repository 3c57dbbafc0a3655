// The clock of playback: tells, at the right moment, the time of the frame that is to show. Frames that come too late
// are left out.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>

#include "corelib/base/notifier.h"
#include "platform/loop.h"

class MVPlayback {
public:
    bool loops = false;
    std::function<void(int64_t time)> onFrame;  // milliseconds
    LNotifier<> stateChanged;                   // it plays, or no longer

    struct Range {
        int64_t start, end;
        double frameRate;
    };
    void Play(const Range& range, double speed = 1);
    void Stop();
    bool IsPlaying() const { return isPlaying_; }
    double GetSpeed() const { return speed_; }  // of the last run

private:
    using Clock = std::chrono::steady_clock;
    void ShowFrame();

    Range range_{};
    double speed_ = 1;
    bool isPlaying_ = false;
    Clock::time_point begin_;  // when range_.start showed
    platform::Timer frame_{[this] { ShowFrame(); }};
};
