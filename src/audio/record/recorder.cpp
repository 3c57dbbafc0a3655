/*
 * Carries sound over three threads: the device's thread fills a ring of blocks in Capture, the
 * recorder's thread takes them in Run and writes them, and Report tells the listener on the main
 * thread. Run switches between waiting for sound and writing, by comparing the level of each block
 * with the threshold. progress_ is shared under progressLock_, while the ring relies on two atomic
 * counters. Start and Stop belong to the main thread, and Close undoes all that Start has set up.
 */
#include "audio/record/recorder.h"

#include <algorithm>

#include "corelib/base/geometry.h"
#include "corelib/settings/settings.h"

namespace {

constexpr int kBlocksPerSecond = 10;
constexpr int kShortestBlock = 512, kLongestBlock = 8192;  // in frames
constexpr int kSecondsAhead = 4;
// In milliseconds; without any sound for this time, the device is considered disconnected.
constexpr int kDeviceTimeout = 3000;
constexpr int kFirstBlocks = 5;  // skipped, since they contain the clicks that devices make when they start
constexpr int64_t kTail = 450;   // in milliseconds; the silence to keep after the last sound
constexpr LdB kSoundRange = 4;   // in decibels; a continuing sound may be this much quieter than the threshold

}  // namespace

// A recording that is still running is stopped first, and its listener is told, even if the new
// one then can't start.
bool LSoundRecorder::Start(const LSoundWriterRef& writer, const LRecordingOptions& options) {
    Stop();
    if (writer->IsFailed()) return false;
    writer_ = writer;
    options_ = options;
    isWriting_ = options.startsAtOnce;
    // The writer may already contain sound. Starting from its present end keeps RemoveLastSilence
    // from cutting into that.
    lastLoud_ = GetRecordedTime();
    progress_ = {.isWriting = isWriting_, .time = lastLoud_};
    // The input is opened first because Run uses it. The fields above are set before the thread
    // starts, since it reads them without a lock.
    if (!OpenInput() || !thread_.StartThread([this](LTaskContext& task) { Run(task); }, LThreadPriority::High)) {
        Close();
        return false;
    }
    // Set before the listener is called, because Stop reports the end only if this is true.
    isRunning_ = true;
    if (listener_) options.startsAtOnce ? listener_->OnRecordingStarted() : listener_->OnWaitingForSound();
    return true;
}

void LSoundRecorder::Stop() {
    Close();
    // The flag is cleared before the call, so a listener that calls Stop again isn't told twice.
    if (std::exchange(isRunning_, false) && listener_) listener_->OnRecordingStopped();
}

void LSoundRecorder::Close() {
    // The order matters: the thread uses the input and the writer, and the input's callback uses
    // the writer. So the thread ends first, then the input, and the writer is let go last.
    thread_.StopAndWait();
    input_.reset();
    writer_ = MakeNullSoundWriter();
    ended_ = false;
}

// The device

bool LSoundRecorder::OpenInput() {
    // A copy, so that changes to `device` during a recording affect only the next one.
    opened_ = device;
    deviceUid_ = GetInputDeviceUID(device);
    if (!deviceUid_.empty()) input_ = platform::audio().openInput(deviceUid_);
    if (!input_) return false;
    const int rate = writer_->GetSampleRate(), channels = writer_->GetChannels();
    // Asks for a tenth of a second within the limits: 4410 frames at 44100 Hz, but 8192 rather
    // than 9600 at 96000 Hz. The device answers with the size that it really uses.
    const int frames = input_->open(rate, channels, opened_.channel,
                                    std::clamp(rate / kBlocksPerSecond, kShortestBlock, kLongestBlock));
    if (frames <= 0) return false;
    // With 4410 frames at 44100 Hz this makes 41 blocks: 40 for four seconds, and one more because
    // the division rounds down.
    blocks_.assign(static_cast<size_t>(kSecondsAhead * rate / frames + 1),
                   {std::vector<int32_t>(static_cast<size_t>(frames) * static_cast<size_t>(channels))});
    // The counters and the signal may hold remains of the last recording, so they are reset before
    // the callback can run.
    filled_ = taken_ = 0;
    captured_.Drain();
    input_->setCallback([this](const int32_t* from, int64_t count) { Capture(from, count); });
    return input_->start();
}

// Called on the device's thread. If the ring is full, further sound is lost.
void LSoundRecorder::Capture(const int32_t* from, int64_t frames) {
    const int channels = writer_->GetChannels();
    while (frames > 0 && filled_ - taken_ < blocks_.size()) {
        Block& block = blocks_[filled_ % blocks_.size()];
        // A delivery larger than a block is split: 10000 frames fill blocks of 4410, 4410 and
        // 1180.
        block.frames = std::min(frames, std::ssize(block.samples) / channels);
        std::copy_n(from, block.frames * channels, block.samples.begin());
        from += block.frames * channels;
        frames -= block.frames;
        // Hands the block over to the other thread, so it comes after the samples and their number
        // are complete.
        ++filled_;
    }
    captured_.Set();
}

bool LSoundRecorder::TakeBlock(Block& block) {
    if (taken_ == filled_) return false;
    const Block& from = blocks_[taken_ % blocks_.size()];
    const int channels = writer_->GetChannels();
    block.frames = from.frames;
    block.samples.resize(static_cast<size_t>(from.frames * channels));
    DeviceToSamples(block.samples.data(), from.samples.data(), from.frames * channels);
    // From here the device's thread may overwrite `from`; the rest works on the copy in `block`.
    ++taken_;

    // Looked up for each block, so a change of gain is heard during the recording.
    const int32_t gain = DecibelsToGain(GetInputChannelGain(deviceUid_, opened_.channel)) >> 15;
    ApplySampleGain(gain, block.samples.data(), block.frames * channels);
    if (!opened_.isStereo)
        for (auto frame = block.samples.begin(); frame != block.samples.end(); frame += channels)
            std::fill_n(frame, channels, *frame);
    return true;
}

bool LSoundRecorder::WaitForBlock(LTaskContext& task, Block& block) {
    while (!task.ShouldStop()) {
        // Drained before looking for a block. In the other order, a signal set in between would be
        // lost and a filled block could wait until the timeout.
        captured_.Drain();
        if (TakeBlock(block)) return true;
        if (task.WaitSignal(captured_, kDeviceTimeout) != LWait::Ready) return false;
    }
    return false;
}

// Recording

void LSoundRecorder::Run(LTaskContext& task) {
    Block block, leadIn;
    bool goesOn = true;
    for (int i = 0; i < kFirstBlocks && goesOn && !options_.startsAtOnce; i++) goesOn = WaitForBlock(task, block);
    while (goesOn && WaitForBlock(task, block)) {
        LDBMultiChannel levels;
        MeasureLevel(block, block.frames, &levels);
        if (isWriting_)
            goesOn = WriteBlock(block, leadIn);
        else
            WaitForSound(block, leadIn);
        {
            // Only the copy is made under the lock; measuring and writing happen outside it.
            const std::scoped_lock guard(progressLock_);
            progress_.time = GetRecordedTime();
            progress_.levels = levels;
        }
        news_.Notify();
    }
    // After a stop or a timeout goesOn is still true, so blocks left in the ring are written too.
    // It is false when WriteBlock ended the recording, and then they are dropped.
    input_->stop();
    while (goesOn && isWriting_ && TakeBlock(block)) writer_->Write(block.samples.data(), block.frames);
    const std::string trims = ReadSetting("Recorder", "Autotrim");
    if (!trims.empty() && !trims.starts_with('0')) RemoveLastSilence();
    // When asked to stop, the main thread is already waiting in Close, and Stop tells the listener
    // itself.
    if (task.ShouldStop()) return;
    ended_ = true;
    news_.Notify();
}

// If the first half of the block is already loud, the sound may have begun in the previous block. So the second half of
// that block is also written.
void LSoundRecorder::WaitForSound(const Block& block, Block& leadIn) {
    // With the default threshold no level is lower, so the first block that gets here starts the
    // writing.
    if (MeasureLevel(block, block.frames) < options_.threshold) {
        leadIn = block;
        return;
    }
    if (leadIn.frames > 0 && MeasureLevel(block, block.frames / 2) >= options_.threshold) {
        const int64_t left = leadIn.frames / 2;
        writer_->Write(leadIn.samples.data() + left * writer_->GetChannels(), leadIn.frames - left);
    }
    writer_->Write(block.samples.data(), block.frames);
    lastLoud_ = GetRecordedTime();
    SetWriting(true);
}

// Returns false if recording has to end after this block.
bool LSoundRecorder::WriteBlock(const Block& block, Block& leadIn) {
    writer_->Write(block.samples.data(), block.frames);
    if (writer_->IsFailed()) return false;
    const int64_t time = GetRecordedTime();
    // The lower limit avoids flicker between the two states: with a threshold of -30, sound down
    // to -34 still counts. It can't fall below kSilentLevel, the lowest level MeasureLevel
    // returns.
    const int softest = std::max<int>(options_.threshold - kSoundRange, kSilentLevel);
    if (MeasureLevel(block, block.frames) >= softest) {
        lastLoud_ = time;
    } else if (time - lastLoud_ > options_.silenceLimit) {
        leadIn = block;
        SetWriting(false);
    }
    // Checked after the block is written, so a recording can exceed the limit by part of a block.
    return options_.timeLimit <= 0 || time <= options_.timeLimit;
}

// Gives the level of the loudest channel. `frames` may be less than the block holds, to measure
// only its beginning.
LdB LSoundRecorder::MeasureLevel(const Block& block, int64_t frames, LDBMultiChannel* levels) const {
    const int channels = writer_->GetChannels();
    LdB loudest = kSilentLevel;
    if (levels) levels->channels = writer_->GetChannels();
    for (int channel = 0; channel < channels; channel++) {
        const LdB level = PeakToDecibels(GetChannelPeak(channel, block.samples.data(), frames, channels));
        if (levels) levels->decibels[static_cast<size_t>(channel)] = level;
        loudest = std::max(loudest, level);
    }
    return loudest;
}

// Counts what the writer holds rather than the clock, so pauses take no time.
int64_t LSoundRecorder::GetRecordedTime() const {
    return UnitsToMilliseconds(writer_->GetFramesWritten(), writer_->GetSampleRate());
}

void LSoundRecorder::RemoveLastSilence() {
    // If the last sound ended at 10000 ms, 10450 ms are kept, which is 460845 frames at 44100 Hz.
    // A shorter recording isn't touched.
    const int64_t frames = MillisecondsToSamples(lastLoud_ + kTail, writer_->GetSampleRate());
    if (frames < writer_->GetFramesWritten()) writer_->Truncate(frames);
}

void LSoundRecorder::SetWriting(bool isWriting) {
    isWriting_ = isWriting;
    const std::scoped_lock guard(progressLock_);
    progress_.isWriting = isWriting;
    // Stays set until Report reads it, so later blocks don't hide the change. Of two changes
    // between reports, only the last is told.
    progress_.hasNewState = true;
}

// On the main thread

void LSoundRecorder::Report() {
    // News that was queued before Stop can still arrive after it.
    if (!isRunning_) return;
    const bool hasEnded = ended_;  // perhaps after news that nobody has heard yet, if the program was busy
    Progress now;
    {
        // The lock is released before the listener is called. If the listener calls Stop, that
        // waits for the recorder's thread, which may need this lock.
        const std::scoped_lock guard(progressLock_);
        now = progress_;
        progress_.hasNewState = false;
    }
    if (listener_) {
        listener_->OnRecordPosition(now.time);
        // Tested again after each call, because the listener may have stopped the recorder in it.
        if (isRunning_) listener_->OnRecordLevels(now.levels);
        if (isRunning_ && now.hasNewState)
            now.isWriting ? listener_->OnRecordingStarted() : listener_->OnWaitingForSound();
    }
    if (hasEnded && ended_) Stop();  // the listener may have begun the next recording
}
