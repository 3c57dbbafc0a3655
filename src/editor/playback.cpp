#include "editor/playback.h"

#include <algorithm>
#include <utility>

#include "model/time_math.h"

namespace {

constexpr double kScrubPause = 2;  // seconds without a piece after which the dragging is over

}  // namespace

void MVPlayback::Play(const MVSourceComposition& scene, int64_t start, int64_t end, double speed) {
    silence_.stop();
    end_ = end;
    frameRate_ = scene.format.frameRate;
    speed_ = speed;
    sound_.Play(scene, start, speed);
    Start(start);
    if (!std::exchange(isPlaying_, true)) stateChanged.Notify();
}

void MVPlayback::Start(int64_t time) {
    time_ = static_cast<double>(time);
    knownAt_ = Clock::now();
    frame_.start(0);
}

void MVPlayback::Stop() {
    frame_.stop();
    silence_.stop();
    sound_.Stop();
    if (std::exchange(isPlaying_, false)) stateChanged.Notify();
}

void MVPlayback::PlayFrameSound(const MVSourceComposition& scene) {
    if (isPlaying_) return;
    sound_.PlayFrame(scene, scene.currentTime);
    silence_.start(kScrubPause);
}

// Where there is no sound, or no longer, the clock goes on from the last time that was heard.
double MVPlayback::GetTime() {
    const auto now = Clock::now();
    const std::chrono::duration<double, std::milli> since = now - knownAt_;
    const auto heard = sound_.GetTime();
    if (!heard) return time_ + since.count() * speed_;
    time_ = std::max(time_, static_cast<double>(*heard));
    knownAt_ = now;
    return time_;
}

void MVPlayback::ShowFrame() {
    const double time = GetTime();
    if (time >= static_cast<double>(end_)) {
        const int64_t end = end_;
        if (loops && end > 0) {
            sound_.Replay(0);
            Start(0);
        } else {
            Stop();
        }
        return onFrame(loops ? 0 : end);
    }
    const auto frame = static_cast<int64_t>(time / 1000 * frameRate_);
    const auto next = static_cast<double>(frame + 1) * FrameLength(frameRate_);
    frame_.start((next - time) / 1000 / speed_);
    onFrame(TimeOfFrame(frame, frameRate_));
}
