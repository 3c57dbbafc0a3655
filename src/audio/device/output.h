// The way of a sound to the device: one thread fills a ring with it, the device's own thread empties that.
//
//   LSoundOutput output;
//   if (!output.Open(sound)) ...         no device, or not for this sound
//   while (output.Fill() == Filled) {}   until there is enough
//   output.Start();                      from now on whenever the device has consumed something
//
// Open, Stop and SetDevice are called while nobody fills.
#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "audio/core/samples.h"
#include "audio/core/source.h"
#include "audio/device/play_device.h"
#include "corelib/threads/signal.h"
#include "platform/audio.h"

class LSoundOutput {
public:
    LSoundOutput() = default;
    ~LSoundOutput() { Stop(); }
    LSoundOutput(const LSoundOutput&) = delete;
    LSoundOutput& operator=(const LSoundOutput&) = delete;

    void SetDevice(const LSoundPlayDevice& device);  // stops what plays on another one

    bool Open(const LSoundSource& source);  // which plays from its position on
    bool Start();
    void Stop();  // what is queued isn't heard any more

    // On the thread that fills. It alone uses the source, unless the caller keeps it from doing so with a lock.

    enum class Step { Filled, Full, AtEnd };
    Step Fill();  // with a thirtieth of a second at most
    int64_t GetQueuedFrames() const;
    bool IsHeard() const;  // all that was filled in
    bool IsGrowing() const { return source_->IsGrowing(); }
    // Takes back what is queued but for the little that the device may ask for at any moment. The source goes back by
    // as much, and what it gives there from now on is heard instead.
    void DropQueued();

    // [any thread]

    int64_t GetPosition() const;                                 // the frame of the source that is being heard
    LDBMultiChannel GetLevels() const;                           // of what is being heard
    const LSignalObject& Consumed() const { return consumed_; }  // set about 30 times a second while the device runs
    void DrainConsumed() { consumed_.Drain(); }

private:
    int64_t Render(int32_t* to, int64_t frames);
    void Meter(const int32_t* samples, int64_t frames);
    void PublishLevels();
    void MarkPosition();

    LSoundPlayDevice device_;
    LSoundSource source_;
    int channels_ = 2;
    int64_t block_ = 1;  // frames that are filled in at once, and between two reports of the levels

    // Frames are counted from Open on: `written_` by the thread that fills, `read_` by the device.
    std::vector<int32_t> ring_;
    int64_t capacity_ = 0;
    std::atomic<int64_t> written_ = 0, read_ = 0;

    mutable std::mutex markLock_;  // never taken by the device
    struct Mark {
        int64_t position = 0;  // of the source,
        int64_t written = 0;   // when so much had been filled in
    } mark_;
    mutable int64_t heard_ = 0;  // never goes back

    std::array<double, 255> amplitudes_{};  // of each channel, times frames
    int64_t metered_ = 0;
    std::array<std::atomic<LdB>, 255> levels_{};
    LSignalObject consumed_;

    std::unique_ptr<platform::AudioOutput> output_;  // last: its callback uses everything else
};
