// Plays a sound, on a thread of its own, from its position to its end.
//
//   LSoundPlayer player_{this};         a listener, or none
//   if (!player_.Play(sound)) ...       nothing to hear, or no device
#pragma once

#include "audio/device/output.h"
#include "corelib/threads/queued_notify.h"
#include "corelib/threads/thread.h"

// Notifications on the main thread. They may start or stop the player.
class LSoundPlayerNotify {
public:
    virtual void OnPlayStarted() {}
    virtual void OnPlayStopped() {}  // also at the end of the sound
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

    // Stops the current sound, even if the new one can't be played. The player now owns the source.
    bool Play(const LSoundSource& source);
    void Stop();
    bool IsPlaying() const { return isPlaying_; }
    int64_t GetTime() const;  // milliseconds of the source, as heard

    // Runs `change`, which alters the source while it plays. Queued sound is dropped, so that it is heard at once.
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
    LThread thread_;
};
