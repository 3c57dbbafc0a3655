// Plays a composition: requests each frame at the right moment. The frames follow the sound or, without a sound device,
// a clock.
//
//   playback.mode = MVPlaybackMode::RealTime;
//   playback.Play(composition, {.start = composition.currentTime, .end = composition.duration});
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>

#include "corelib/base/notifier.h"
#include "editor/fps_counter.h"
#include "platform/loop.h"
#include "render/composition_player.h"

enum class MVPlaybackMode {
    EveryFrame,  // shows all frames without sound, even if that takes longer
    RealTime,    // with sound; late frames are skipped
    FromMemory,  // renders all frames that fit into memory, then plays them in real time
    ToLastKey,   // shows all frames up to the last key
};

// In milliseconds of composition time.
struct MVPlaybackRange {
    int64_t start = 0, end = 0;  // after playback, the frame at `end` is shown
    int64_t loopStart = 0;       // where each repetition begins
};

class MVPlayback {
public:
    explicit MVPlayback(MVManagerFileCache& cache) : sound_(cache) {}

    MVPlaybackMode mode = MVPlaybackMode::EveryFrame;  // used by the next Play, like `speed`
    double speed = 1;                                  // in real-time mode
    void SetLooping(bool loops);                       // also changes the current playback
    bool IsLooping() const { return loops_; }

    void Play(const MVSourceComposition& composition, const MVPlaybackRange& range);
    void PlayCachedInRealTime();  // stops rendering and plays the frames that are ready
    void Stop();
    bool IsPlaying() const { return isPlaying_; }
    // True while frames are rendered that will then play from memory.
    bool IsRendering() const { return isPlaying_ && isRendering_; }
    const MVPlaybackRange& GetRange() const { return range_; }
    LNotifier<> stateChanged;

    // Plays a short piece of sound at the current time, while the user drags it.
    void PlayFrameSound(const MVSourceComposition& composition);

    // Set by the view that shows the frames.

    std::function<void(int64_t time)> onFrame;  // in milliseconds
    // Modes that show every frame wait until this returns true; null if there is no need to wait.
    std::function<bool()> isFrameShown;
    void CountShownFrame();
    int GetFrameRate() const { return shownRate_; }  // the number of frames shown in a second; 0 until it is measured
    LNotifier<> frameRateMeasured;

private:
    using Clock = std::chrono::steady_clock;
    void StartClock(int64_t time);
    double GetTime();
    double GetEndOfPass(double time) const;
    bool CanLoop() const;
    void PlayInRealTime();
    void Tick();
    void ShowCurrentFrame();
    void ShowNextFrame();
    void End();

    MVSoundPlayerComposition sound_;
    MVPlaybackRange range_;
    MVPlaybackMode runMode_ = MVPlaybackMode::EveryFrame;
    double frameRate_ = 25, runSpeed_ = 1;
    bool loops_ = false, isPlaying_ = false, isRendering_ = false;
    double time_ = 0;  // the last known time, in milliseconds; it continues to increase when playback loops
    Clock::time_point knownAt_;
    double end_ = 0;         // the end, on the same scale as time_
    int64_t nextFrame_ = 0;  // the next frame to show in modes that skip none
    LFPSCounter counter_;
    int shownRate_ = 0;
    platform::Timer frame_{[this] { Tick(); }};
    platform::Timer silence_{[this] { sound_.Stop(); }};
};
