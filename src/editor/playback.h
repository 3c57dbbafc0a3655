// Playback: tells, at the right moment, the time of the frame that is to show. The sound leads and the pictures follow
// it; without a sound device a clock does. Frames that come too late are left out.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>

#include "corelib/base/notifier.h"
#include "platform/loop.h"
#include "render/composition_player.h"

class MVPlayback {
public:
    explicit MVPlayback(MVManagerFileCache& cache) : sound_(cache) {}

    bool loops = false;
    std::function<void(int64_t time)> onFrame;  // milliseconds
    LNotifier<> stateChanged;                   // it plays, or no longer

    void Play(const MVSourceComposition& scene, int64_t start, int64_t end, double speed = 1);
    void Stop();
    bool IsPlaying() const { return isPlaying_; }
    double GetSpeed() const { return speed_; }  // of the last run

    void PlayFrameSound(const MVSourceComposition& scene);  // of its current time, while it is dragged

private:
    using Clock = std::chrono::steady_clock;
    void Start(int64_t time);
    double GetTime();
    void ShowFrame();

    MVSoundPlayerComposition sound_;
    int64_t end_ = 0;
    double frameRate_ = 25;
    double speed_ = 1;
    bool isPlaying_ = false;
    double time_ = 0;  // the last one known, in milliseconds,
    Clock::time_point knownAt_;
    platform::Timer frame_{[this] { ShowFrame(); }};
    platform::Timer silence_{[this] { sound_.Stop(); }};
};
