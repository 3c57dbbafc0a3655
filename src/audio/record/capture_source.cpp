/*
 * Passes sound from the device's thread to a reader through a ring of samples. Capture alone
 * advances captured_ and Read alone advances read_; both only grow, and their difference is the
 * number of frames waiting. Their remainder by capacity_ gives the place in the ring, so neither
 * side needs a lock.
 */
#include "audio/record/capture_source.h"

#include <algorithm>

#include "audio/core/samples.h"

namespace {

constexpr int kSecondsKept = 4;

}  // namespace

// The ring is measured in samples but capacity_ in frames: 44100 Hz in stereo gives 352800 samples
// and 176400 frames.
LCaptureSoundSource::LCaptureSoundSource(const LSoundRecordDevice& device, int32_t sampleRate, int channels)
    : LSoundSourceBase(sampleRate, channels, kFullScale),
      ring_(static_cast<size_t>(kSecondsKept) * static_cast<size_t>(GetSampleRate()) * GetChannels()),
      capacity_(int64_t{kSecondsKept} * GetSampleRate()) {
    const std::string uid = GetInputDeviceUID(device);
    if (IsUsable() && !uid.empty()) input_ = platform::audio().openInput(uid);
    if (input_ && input_->open(GetSampleRate(), GetChannels(), device.channel, kSoundBlock / 8) > 0) {
        // The callback is set before the start, so that the first frames have somewhere to go.
        input_->setCallback([this](const int32_t* from, int64_t frames) { Capture(from, frames); });
        isCapturing_ = input_->start();
    }
    if (!isCapturing_) SetStatus(LSoundStatus::CannotOpen);
}

void LCaptureSoundSource::Stop() {
    if (input_) input_->stop();
    isCapturing_ = false;
}

// Called on the device's thread. If the ring is full, the newest frames are dropped.
void LCaptureSoundSource::Capture(const int32_t* from, int64_t frames) {
    // With room for 176400 frames, 180000 captured and 10000 read, 170000 are waiting, so only
    // 6400 more are accepted.
    const int64_t captured = captured_, count = std::min(frames, capacity_ - (captured - read_));
    for (int64_t done = 0; done < count;) {
        // A piece ends at the end of the ring. 1000 frames from place 176000 are split into 400
        // there and 600 at place 0.
        const int64_t at = (captured + done) % capacity_, piece = std::min(count - done, capacity_ - at);
        DeviceToSamples(&ring_[static_cast<size_t>(at * GetChannels())], from + done * GetChannels(),
                        piece * GetChannels());
        done += piece;
    }
    // Advanced only after the samples are in place, since Read may use them from this moment.
    captured_ = captured + count;
    arrived_.Set();
}

void LCaptureSoundSource::Read(int32_t* samples, int64_t frames) {
    const int64_t read = read_, count = std::min(frames, captured_ - read);
    for (int64_t done = 0; done < count;) {
        const int64_t at = (read + done) % capacity_, piece = std::min(count - done, capacity_ - at);
        samples = std::copy_n(&ring_[static_cast<size_t>(at * GetChannels())], piece * GetChannels(), samples);
        done += piece;
    }
    // What hasn't arrived yet is filled with silence but not counted as read, so the real frames
    // follow at the next call.
    std::fill_n(samples, (frames - count) * GetChannels(), 0);
    read_ = read + count;
}

void LCaptureSoundSource::WaitForData(uint32_t milliseconds) {
    // The order matters: a signal that comes after Drain either shows in captured_ or ends the
    // wait, so no arrival is missed.
    arrived_.Drain();
    if (captured_ == read_) arrived_.Wait(static_cast<int>(milliseconds));
}
