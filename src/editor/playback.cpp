#include "editor/playback.h"

#include <utility>

#include "model/time_math.h"

void MVPlayback::Play(const Range& range, double speed) {
    range_ = range;
    speed_ = speed;
    begin_ = Clock::now();
    frame_.start(0);
    if (!std::exchange(isPlaying_, true)) stateChanged.Notify();
}

void MVPlayback::Stop() {
    frame_.stop();
    if (std::exchange(isPlaying_, false)) stateChanged.Notify();
}

void MVPlayback::ShowFrame() {
    const double played = std::chrono::duration<double, std::milli>(Clock::now() - begin_).count() * speed_;
    const double time = static_cast<double>(range_.start) + played;
    if (time >= static_cast<double>(range_.end)) {
        const int64_t end = range_.end;
        if (loops) {
            Play({0, range_.end, range_.frameRate}, speed_);
        } else {
            Stop();
        }
        return onFrame(loops ? 0 : end);
    }
    const auto frame = static_cast<int64_t>(time / 1000 * range_.frameRate);
    const auto next = static_cast<double>(frame + 1) * FrameLength(range_.frameRate);
    frame_.start((next - time) / 1000 / speed_);
    onFrame(TimeOfFrame(frame, range_.frameRate));
}
