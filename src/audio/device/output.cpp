/*
 * Moves sound from a source to a device through a ring of interleaved samples. Fill reads from the
 * source and advances `written_`; Render, called by the device, copies samples out and advances
 * `read_`, so neither has to wait for the other. A mark pairs the source's position with the
 * frames written at that time, from which GetPosition works out what is being heard. Open must
 * succeed before Start, Fill or DropQueued is called.
 */
#include "audio/device/output.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int64_t kRingSamples = 1 << 18;  // three seconds of stereo sound
constexpr int kReportsPerSecond = 30;
constexpr int kKeptBlocks = 2;  // the number of device blocks that remain when queued sound is dropped

}  // namespace

void LSoundOutput::SetDevice(const LSoundPlayDevice& device) {
    if (device == device_) return;
    Close();
    device_ = device;
}

bool LSoundOutput::Open(const LSoundSource& source) {
    Stop();
    if (!source->IsUsable()) return false;
    if (!output_) {
        const auto uid = GetOutputDeviceId(device_.device);
        if (uid) output_ = platform::audio().openOutput(*uid);
        if (!output_) return false;
        output_->setCallback([this](int32_t* to, int64_t frames) { return Render(to, frames); });
    }
    channels_ = source->GetChannels();
    // With equal settings, the right side takes the channel before the left one, or channel 1 if
    // left is 0: 2 and 2 play channels 2 and 1. The limits make both sides 0 for a mono sound.
    const int last = channels_ - 1, left = std::clamp(device_.left, 0, last);
    const int right = device_.right != device_.left ? device_.right : left > 0 ? left - 1 : 1;
    if (!output_->setFormat(source->GetSampleRate(), channels_, left, std::clamp(right, 0, last))) {
        output_.reset();  // the device may be disconnected; the next Open looks for it again
        return false;
    }

    source_ = source;
    ring_.resize(kRingSamples);
    // Counted in whole frames, so some samples at the end may stay unused: three channels give
    // 87381 frames and leave one sample over.
    capacity_ = kRingSamples / channels_;
    // At 44100 Hz this is 1470 frames. The upper limit matters with many channels: 255 of them
    // leave 1028 frames in the ring, so a block has at most 128.
    block_ = std::clamp<int64_t>(source->GetSampleRate() / kReportsPerSecond, 1, capacity_ / 8);
    // The device must be stopped here, since Render uses these fields without a lock.
    written_ = read_ = heard_ = 0;
    amplitudes_ = {};
    metered_ = 0;
    for (auto& level : levels_) level = kSilentLevel;
    consumed_.Drain();
    MarkPosition();
    return true;
}

bool LSoundOutput::Start() {
    output_->reset();
    return output_->start();
}

void LSoundOutput::Stop() {
    if (output_) {
        output_->stop();
        output_->reset();
    }
    source_.Reset();
}

void LSoundOutput::Close() {
    Stop();
    output_.reset();
}

// Filling the ring

LSoundOutput::Step LSoundOutput::Fill() {
    if (!source_->Prepare()) return Step::Preparing;
    const int64_t left = source_->GetLength() - source_->GetPosition();
    if (left <= 0) return Step::AtEnd;
    // After DropQueued, the device may already have read beyond `written_`. Writing then continues
    // at `read_`, since frames placed before it would never be played.
    const int64_t written = std::max(written_.load(), read_.load());
    if (written + block_ > read_ + capacity_) return Step::Full;

    const int64_t frames = std::min(left, block_), at = written % capacity_;
    // A block that crosses the end of the ring is read in two parts: in a ring of 131072 frames,
    // 1470 frames at 131000 become 72 there and 1398 at the start.
    const int64_t first = std::min(frames, capacity_ - at);
    source_->Read(&ring_[static_cast<size_t>(at * channels_)], first);
    if (first < frames) source_->Read(ring_.data(), frames - first);
    // Advanced only after the samples are stored, so that Render doesn't play frames that are
    // still being filled.
    written_ = written + frames;
    MarkPosition();
    return Step::Filled;
}

int64_t LSoundOutput::GetQueuedFrames() const { return std::max<int64_t>(0, written_ - read_); }

bool LSoundOutput::IsHeard() const { return GetQueuedFrames() == 0 && output_->pending() == 0; }

void LSoundOutput::DropQueued() {
    const int64_t queued = GetQueuedFrames();
    // With 6000 frames queued and device blocks of 512, 1024 remain and 4976 are dropped. The
    // source moves back by the same number, so the next Fill continues exactly where the kept
    // sound ends.
    const int64_t dropped = queued - std::min<int64_t>(queued, kKeptBlocks * output_->maxBlock());
    written_ -= dropped;
    source_->SetPosition(source_->GetPosition() - dropped);
    MarkPosition();
}

void LSoundOutput::MarkPosition() {
    // Without the lock, GetPosition could combine a new position with an old frame count.
    const std::scoped_lock guard(markLock_);
    mark_ = {source_->GetPosition(), written_};
}

// Sound in the device's own buffer isn't heard yet. While the device fetches a block, `read_` and pending() may not
// match, so the result is limited by `heard_`.
int64_t LSoundOutput::GetPosition() const {
    const std::scoped_lock guard(markLock_);
    if (output_) heard_ = std::max(heard_, read_ - output_->pending());
    // The source is ahead by the frames written but not heard: at position 48000, with 10000
    // written and 7000 heard, the result is 45000.
    return std::max<int64_t>(0, mark_.position - std::max<int64_t>(0, mark_.written - heard_));
}

// The device's thread. These functions must not wait or allocate memory.

int64_t LSoundOutput::Render(int32_t* to, int64_t frames) {
    // The count is 0 if DropQueued has moved `written_` behind `read_`. It can be smaller than
    // `frames`, and the result tells the device how many were supplied.
    const int64_t read = read_, count = std::clamp<int64_t>(written_ - read, 0, frames);
    for (int64_t done = 0; done < count;) {
        const int64_t at = (read + done) % capacity_, piece = std::min(count - done, capacity_ - at);
        const int32_t* const samples = &ring_[static_cast<size_t>(at * channels_)];
        Meter(samples, piece);
        SamplesToDevice(to + done * channels_, samples, piece * channels_);
        done += piece;
    }
    read_ = read + count;
    // Counts the requested frames, not just the supplied ones, so a gap lowers the levels as
    // silence would.
    metered_ += frames;
    if (metered_ >= block_ || count < frames) PublishLevels();
    return count;
}

void LSoundOutput::Meter(const int32_t* samples, int64_t frames) {
    for (int channel = 0; channel < channels_; channel++) {
        const LdB level = MeanSquareToDecibels(GetChannelMeanSquare(channel, samples, frames, channels_));
        // Decibels can't be averaged directly, so they become amplitudes first: -20 dB gives 0.1.
        // The weight is needed because pieces differ in length.
        amplitudes_[static_cast<size_t>(channel)] += std::pow(10, level / 20.0) * static_cast<double>(frames);
    }
}

void LSoundOutput::PublishLevels() {
    for (size_t channel = 0; channel < static_cast<size_t>(channels_); channel++) {
        const double average =
            std::exchange(amplitudes_[channel], 0) / static_cast<double>(std::max<int64_t>(metered_, 1));
        // The logarithm of 0 would be minus infinity, so silence has its own value.
        levels_[channel] = average > 0 ? RoundDecibels(20 * std::log10(average)) : kSilentLevel;
    }
    metered_ = 0;
    // Also set when the ring runs short, which wakes a filling thread that waits for it.
    consumed_.Set();
}

LDBMultiChannel LSoundOutput::GetLevels() const {
    LDBMultiChannel levels{static_cast<uint8_t>(channels_)};
    for (size_t channel = 0; channel < levels.channels; channel++) levels.decibels[channel] = levels_[channel];
    return levels;
}
