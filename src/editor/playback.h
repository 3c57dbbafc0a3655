// Playback: tells, at the right moment, the time of the frame that is to show. The sound leads and the frames follow
// it; without a sound device a clock does.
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
    EveryFrame,  // without sound, and however long a frame takes
    RealTime,    // with sound; frames that come too late are left out
    FromMemory,  // in real time, after all frames that fit into memory have been rendered
    ToLastKey,   // every frame up to the last key
};

// In milliseconds of the composition.
struct MVPlaybackRange {
    int64_t start = 0, end = 0;  // the end shows when all was played
    int64_t loopStart = 0;       // where a loop goes on after the end
};

class MVPlayback {
public:
    explicit MVPlayback(MVManagerFileCache& cache) : sound_(cache) {}

    MVPlaybackMode mode = MVPlaybackMode::EveryFrame;  // of the next run, like the speed
    double speed = 1;                                  // in real time
    void SetLooping(bool loops);                       // also of the current run
    bool IsLooping() const { return loops_; }

    void Play(const MVSourceComposition& composition, const MVPlaybackRange& range);
    void PlayRendered();  // instead of rendering more frames
    void Stop();
    bool IsPlaying() const { return isPlaying_; }
    bool IsRendering() const { return isPlaying_ && isRendering_; }  // the frames that will then play from memory
    const MVPlaybackRange& GetRange() const { return range_; }
    LNotifier<> stateChanged;

    void PlayFrameSound(const MVSourceComposition& composition);  // of its current time, while it is dragged

    // For the view that shows the frames:

    std::function<void(int64_t time)> onFrame;  // milliseconds
    std::function<bool()> isFrameShown;         // some modes wait for each one; null: nobody needs to be waited for
    void CountShownFrame();
    int GetFrameRate() const { return shownRate_; }  // frames a second that were shown; 0: not measured yet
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
    double time_ = 0;  // milliseconds, as known last; the repetitions of a loop count on
    Clock::time_point knownAt_;
    double end_ = 0;         // counted likewise
    int64_t nextFrame_ = 0;  // of a run that leaves none out
    LFPSCounter counter_;
    int shownRate_ = 0;
    platform::Timer frame_{[this] { Tick(); }};
    platform::Timer silence_{[this] { sound_.Stop(); }};
};
