// Plays a sound on a device, through a ring buffer: one thread fills it, and the device's own thread empties it.
//
//   LSoundOutput output;
//   if (!output.Open(sound)) ...         there is no device, or it can't play this sound
//   while (output.Fill() == Filled) {}   fills the ring
//   output.Start();                      afterwards, call Fill whenever Consumed is set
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

    void SetDevice(const LSoundPlayDevice& device);  // stops the current sound if the device changes

    bool Open(const LSoundSource& source);  // plays from the source's current position
    bool Start();
    void Stop();   // also drops queued sound
    void Close();  // gives the device back; until then it plays silence after Stop

    // These are called on the thread that fills the ring. While the output is open, only this thread uses the source,
    // unless the caller protects the source with a lock.

    enum class Step { Preparing, Filled, Full, AtEnd };
    Step Fill();  // adds at most a thirtieth of a second, or lets the source prepare itself
    int64_t GetQueuedFrames() const;
    bool IsHeard() const;  // true if everything in the ring has been played
    bool IsGrowing() const { return source_->IsGrowing(); }
    // Drops the queued sound, except the part that the device may read at any moment, and moves the source back by the
    // dropped frames. Later changes of the source are then heard at once.
    void DropQueued();

    // These can be called on any thread.

    int64_t GetPosition() const;                                 // the frame of the source that is being played
    LDBMultiChannel GetLevels() const;                           // the levels of the sound that is being played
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
    int64_t block_ = 1;  // the most frames that one Fill writes, and the frames between two updates of the levels

    // Both count frames since Open. The filling thread changes `written_`, and the device's thread changes `read_`.
    std::vector<int32_t> ring_;
    int64_t capacity_ = 0;
    std::atomic<int64_t> written_ = 0, read_ = 0;

    mutable std::mutex markLock_;  // the device's thread never takes it
    struct Mark {
        int64_t position = 0;  // the position of the source when ...
        int64_t written = 0;   // ... this number of frames had been written
    } mark_;
    mutable int64_t heard_ = 0;  // the highest number of played frames so far, so that GetPosition never goes back

    std::array<double, 255> amplitudes_{};  // the sum of amplitudes of each channel, weighted by frames
    int64_t metered_ = 0;
    std::array<std::atomic<LdB>, 255> levels_{};
    LSignalObject consumed_;

    std::unique_ptr<platform::AudioOutput> output_;  // declared last, since its callback uses all other members
};
