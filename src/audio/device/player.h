// Plays a sound from its current position to its end, on a separate thread.
//
//   LSoundPlayer player_{this};         the listener is optional
//   if (!player_.Play(sound)) ...       the sound isn't usable, or there is no device
#pragma once

#include "audio/device/output.h"
#include "corelib/threads/queued_notify.h"
#include "corelib/threads/thread.h"
#include "platform/loop.h"

// Called on the main thread. The listener may start or stop the player in these functions.
class LSoundPlayerNotify {
public:
    virtual void OnPlayStarted() {}
    virtual void OnPlayStopped() {}  // also called at the end of the sound
    virtual void OnPlayPosition(int64_t /*milliseconds*/) {}
    virtual void OnPlayLevels(const LDBMultiChannel& /*levels*/) {}

protected:
    ~LSoundPlayerNotify() = default;
};

class LSoundPlayer {
public:
    explicit LSoundPlayer(LSoundPlayerNotify* listener = nullptr) : listener_(listener) {}
    ~LSoundPlayer() { StopThread(); }

    void SetDevice(const LSoundPlayDevice& device);

    // Always stops the current sound, even if the new one can't be played. Afterwards only the player may use the
    // source.
    bool Play(const LSoundSource& source);
    void Stop();
    bool IsPlaying() const { return isPlaying_; }
    int64_t GetTime() const;  // the time of the source that is being played, in milliseconds

    // Calls `change`, which can change the source during playback. Queued sound is dropped, so that the change is heard
    // at once.
    void ChangeSource(const std::function<void()>& change);

private:
    void Run(LTaskContext& task);
    void StopThread();
    void Report();

    LSoundPlayerNotify* const listener_;
    LSoundOutput output_;
    int32_t sampleRate_ = 44100;
    bool isPlaying_ = false;
    std::atomic<bool> ended_ = false;
    std::mutex sourceLock_;  // held while the source is read or changed
    LThreadQueuedNotify news_{[this] { Report(); }};
    platform::Timer closing_{[this] { output_.Close(); }};  // runs while nothing is played
    LThread thread_;
};
