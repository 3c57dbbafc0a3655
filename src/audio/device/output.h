// Plays a sound on a device, through a ring buffer: one thread fills it, and the device's own thread empties it.
//
//   LSoundOutput output;
//   if (!output.Open(sound)) ...         no device, or not for this sound
//   while (output.Fill() == Filled) {}   until the ring is full
//   output.Start();                      then call Fill whenever Consumed is set
//
// Open, Stop and SetDevice must not be called during Fill.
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

    bool Open(const LSoundSource& source);  // plays from its current position
    bool Start();
    void Stop();  // queued sound is dropped

    // On the thread that fills. It alone uses the source, unless the caller keeps it from doing so with a lock.

    enum class Step { Filled, Full, AtEnd };
    Step Fill();  // with a thirtieth of a second at most
    int64_t GetQueuedFrames() const;
    bool IsHeard() const;  // everything in the ring has been played
    bool IsGrowing() const { return source_->IsGrowing(); }
    // Drops the queued sound, except the part that the device may read at any moment, and moves the source back
    // accordingly. Changes of the source are then heard at once.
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
    int64_t block_ = 1;  // frames written by one Fill, and between two reports of the levels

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
