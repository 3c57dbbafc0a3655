#include "audio/device/player.h"

#include "audio/core/limiter.h"
#include "corelib/base/geometry.h"

namespace {

constexpr int kLead = 10;  // the device starts when a tenth of a second is ready
// In milliseconds; the pause between two fillings, during which other threads can use the source.
constexpr uint32_t kPause = 5;
constexpr uint32_t kGrowthWait = 150;
constexpr int kLongestWait = 1000;
constexpr int kEndWait = 10;
// In seconds; opening the device again takes a moment, while an open one can keep other programs out and a laptop
// awake.
constexpr double kKeptOpen = 5;

}  // namespace

void LSoundPlayer::SetDevice(const LSoundPlayDevice& device) {
    Stop();
    output_.SetDevice(device);
}

bool LSoundPlayer::Play(const LSoundSource& source) {
    Stop();
    if (!source->IsUsable() || !output_.Open(LSoundLimiterEffect().Apply(source))) return false;
    sampleRate_ = source->GetSampleRate();
    if (!thread_.StartThread([this](LTaskContext& task) { Run(task); }, LThreadPriority::RealTime)) {
        StopThread();
        return false;
    }
    isPlaying_ = true;
    closing_.stop();
    if (listener_) listener_->OnPlayStarted();
    return true;
}

void LSoundPlayer::StopThread() {
    thread_.StopAndWait();
    output_.Stop();
    closing_.start(kKeptOpen);
    ended_ = false;
}

void LSoundPlayer::Stop() {
    if (!std::exchange(isPlaying_, false)) return;
    StopThread();
    if (listener_) listener_->OnPlayStopped();
}

int64_t LSoundPlayer::GetTime() const { return UnitsToMilliseconds(output_.GetPosition(), sampleRate_); }

void LSoundPlayer::ChangeSource(const std::function<void()>& change) {
    const std::scoped_lock guard(sourceLock_);
    if (isPlaying_) output_.DropQueued();
    change();
}

void LSoundPlayer::Run(LTaskContext& task) {
    using Step = LSoundOutput::Step;
    bool hasStarted = false;
    while (!task.ShouldStop()) {
        Step step;
        bool isGrowing = false;
        {
            const std::scoped_lock guard(sourceLock_);
            step = output_.Fill();
            isGrowing = step == Step::AtEnd && output_.IsGrowing();
        }
        if (step == Step::Preparing) {
            task.Sleep(1);  // lets other threads use the source
            continue;
        }
        const bool isReady = step != Step::Filled || output_.GetQueuedFrames() >= sampleRate_ / kLead;
        if (!hasStarted && isReady) {
            if (!output_.Start()) break;
            hasStarted = true;
        }
        if (output_.Consumed().IsSet()) {
            output_.DrainConsumed();
            news_.Notify();
        }
        if (step == Step::Full) task.WaitSignal(output_.Consumed(), kLongestWait);
        if (step == Step::Filled && hasStarted) task.Sleep(kPause);
        if (step == Step::AtEnd && isGrowing) task.Sleep(kGrowthWait);
        if (step == Step::AtEnd && !isGrowing) {
            if (output_.IsHeard()) break;
            task.Sleep(kEndWait);
        }
    }
    if (task.ShouldStop()) return;
    ended_ = true;
    news_.Notify();
}

// Several notifications may arrive as one. A notification may also arrive after the player was stopped or restarted.
void LSoundPlayer::Report() {
    if (!isPlaying_) return;
    const bool ended = ended_;
    if (listener_) listener_->OnPlayPosition(GetTime());
    if (ended && ended_) return Stop();
    if (listener_ && isPlaying_) listener_->OnPlayLevels(output_.GetLevels());
}
