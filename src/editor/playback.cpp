/*
 * Turns the time of the sound, or of a steady clock, into calls of onFrame. Play copies the mode
 * and the speed, then the timer frame_ calls Tick, which either shows the frame that is due now or
 * goes on frame by frame. FromMemory does both: it first goes through the frames one by one, then
 * PlayCachedInRealTime plays that part. In real time, time_ and end_ count on over all
 * repetitions, while range_ stays within the composition.
 */
#include "editor/playback.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "model/time_math.h"

namespace {

constexpr double kScrubPause = 2;      // in seconds; the user has stopped dragging if there is no new piece for so long
constexpr double kFramePause = 0.002;  // in seconds; the delay before asking again for a frame that isn't finished
constexpr double kEndless = std::numeric_limits<double>::infinity();

}  // namespace

void MVPlayback::Play(const MVSourceComposition& composition, const MVPlaybackRange& range) {
    frame_.stop();
    silence_.stop();
    range_ = range;
    runMode_ = mode;
    frameRate_ = composition.format.frameRate > 0 ? composition.format.frameRate : 25;
    runSpeed_ = runMode_ == MVPlaybackMode::RealTime ? speed : 1;
    isRendering_ = runMode_ == MVPlaybackMode::FromMemory;
    counter_ = {};
    shownRate_ = 0;
    isPlaying_ = true;
    if (runMode_ == MVPlaybackMode::RealTime || isRendering_) {
        sound_.Load(composition, range.loopStart, range.end, runSpeed_);
    } else {
        sound_.Stop();
    }
    if (runMode_ == MVPlaybackMode::RealTime) {
        PlayInRealTime();
    } else {
        nextFrame_ = FrameSeenAt(range.start, frameRate_);
        StartClock(range.start);
    }
    stateChanged.Notify();
}

void MVPlayback::PlayCachedInRealTime() {
    if (!IsRendering()) return;
    const int64_t end = TimeOfFrame(nextFrame_, frameRate_);
    // nextFrame_ is the first frame that wasn't requested yet, so the range ends where that frame
    // begins. At least 1 ms is left if rendering stops before the first frame.
    range_.end = std::min(range_.end, std::max(end, range_.start + 1));
    sound_.SetEnd(range_.end);
    isRendering_ = false;
    PlayInRealTime();
    stateChanged.Notify();
}

void MVPlayback::PlayInRealTime() {
    end_ = CanLoop() ? kEndless : static_cast<double>(range_.end);
    sound_.SetLooping(CanLoop());
    sound_.Play(range_.start);
    StartClock(range_.start);
}

void MVPlayback::StartClock(int64_t time) {
    time_ = static_cast<double>(time);
    knownAt_ = Clock::now();
    frame_.start(0);
}

void MVPlayback::Stop() {
    frame_.stop();
    silence_.stop();
    sound_.Stop();
    isRendering_ = false;
    if (std::exchange(isPlaying_, false)) stateChanged.Notify();
}

void MVPlayback::SetLooping(bool loops) {
    loops_ = loops;
    // During rendering it is enough to set loops_, since PlayInRealTime reads it later. Otherwise,
    // looping that is turned off lets the current pass play to its end.
    if (!isPlaying_ || isRendering_) return;
    end_ = CanLoop() ? kEndless : GetEndOfPass(GetTime());
    sound_.SetLooping(CanLoop());
}

bool MVPlayback::CanLoop() const {
    // An empty range could otherwise begin again forever without showing a frame.
    return loops_ && static_cast<double>(range_.end - range_.loopStart) >= FrameLength(frameRate_);
}

double MVPlayback::GetEndOfPass(double time) const {
    const auto end = static_cast<double>(range_.end), length = end - static_cast<double>(range_.loopStart);
    // From 1000 to 3000 a pass takes 2000: time 3500 gives 5000, and so does exactly 3000, where
    // the second pass begins.
    return time < end || length <= 0 ? end : end + (std::floor((time - end) / length) + 1) * length;
}

void MVPlayback::PlayFrameSound(const MVSourceComposition& composition) {
    if (isPlaying_) return;
    sound_.PlayFrame(composition, composition.currentTime);
    silence_.start(kScrubPause);
}

// If there is no sound, or if it ends earlier, the clock continues from the last known time.
double MVPlayback::GetTime() {
    const auto now = Clock::now();
    const std::chrono::duration<double, std::milli> since = now - knownAt_;
    const auto heard = sound_.GetTime();
    if (!heard) return time_ + since.count() * runSpeed_;
    time_ = std::max(time_, *heard);
    knownAt_ = now;
    return time_;
}

void MVPlayback::Tick() {
    if (platform::modalWindow()) return Stop();  // a film behind a dialog could neither be stopped nor watched
    // Once isRendering_ is false, FromMemory takes the other branch, like RealTime.
    if (isRendering_ || runMode_ == MVPlaybackMode::EveryFrame || runMode_ == MVPlaybackMode::ToLastKey) {
        ShowNextFrame();
    } else {
        ShowCurrentFrame();
    }
}

void MVPlayback::ShowCurrentFrame() {
    const double time = GetTime();
    if (time >= end_) return End();
    // The total length of all finished repetitions.
    const double passed = GetEndOfPass(time) - static_cast<double>(range_.end);
    // For time 3500 and a loop from 1000 to 3000, 2000 have passed, so the frame at 1500 is shown.
    const double now = time - passed;
    const int64_t frame = FrameSeenAt(static_cast<int64_t>(now), frameRate_);
    const double wait = static_cast<double>(TimeOfFrame(frame + 1, frameRate_)) - now;
    // The wait is in composition time: 30 ms at double speed take 0.015 s. The timer is set before
    // onFrame, so that a Stop during that call isn't undone.
    frame_.start(std::max(wait, 1.0) / 1000 / runSpeed_);
    onFrame(TimeOfFrame(frame, frameRate_));
}

void MVPlayback::ShowNextFrame() {
    if (isFrameShown && !isFrameShown()) return frame_.start(kFramePause);
    const int64_t time = TimeOfFrame(nextFrame_, frameRate_);
    const double early = isRendering_ ? 0 : static_cast<double>(time) - GetTime();
    if (early > 0) return frame_.start(early / 1000);
    if (-early > FrameLength(frameRate_)) {  // the next frames don't rush to make up for a slow one
        time_ = static_cast<double>(time);
        knownAt_ = Clock::now();
    }
    // In ToLastKey, a frame exactly at the end still belongs to the pass; in the other modes the
    // pass is over there.
    if (runMode_ == MVPlaybackMode::ToLastKey ? time > range_.end : time >= range_.end) {
        if (isRendering_) return PlayCachedInRealTime();
        if (!CanLoop()) return End();
        nextFrame_ = FrameSeenAt(range_.loopStart, frameRate_);
        return StartClock(range_.loopStart);
    }
    ++nextFrame_;
    frame_.start(0);
    onFrame(time);
}

void MVPlayback::End() {
    // Read before Stop, whose listeners may call Play with another range.
    const int64_t end = range_.end;
    Stop();
    onFrame(end);
}

void MVPlayback::CountShownFrame() {
    if (!isPlaying_ || isRendering_) return;
    using namespace std::chrono;
    const auto rate = counter_.Count(duration_cast<milliseconds>(Clock::now().time_since_epoch()).count());
    if (!rate) return;
    shownRate_ = *rate;
    frameRateMeasured.Notify();
}
