// Going through the time of the active composition, and playing it.
#include <algorithm>
#include <chrono>

#include "app/command_tables.h"
#include "app/main_window.h"
#include "model/time_math.h"

namespace {

// When its last object ends.
int64_t GetEnd(const MVSourceComposition& scene) {
    // A composition without objects ends at 0, so GoToTime can then only go to 0.
    int64_t end = 0;
    for (const MVObject& object : scene.Objects())
        end = std::max(end, object.origin + object.inPoint + object.duration);
    // Objects may reach beyond the composition: ends at 4000 and 7000 with a duration of 6000 give
    // 6000.
    return std::min(end, scene.duration);
}

}  // namespace

// The steady clock isn't affected when the system time is changed. Its values are good only for
// differences.
int64_t MainDialog::Now() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

void MainDialog::GoToTime(int64_t time) {
    // Stops first, so that playback doesn't move the time on afterwards.
    player_.Stop();
    SetCurrentTime(std::clamp<int64_t>(time, 0, GetEnd(*project_.GetActiveComposition())));
}

void MainDialog::GoToStart() { GoToTime(0); }
void MainDialog::GoToEnd() { GoToTime(GetEnd(*project_.GetActiveComposition())); }

void MainDialog::StepFrames(int frames) {
    const MVSourceComposition& scene = *project_.GetActiveComposition();
    const double rate = scene.format.frameRate;
    // Counts in frames and converts back, so the new time belongs to a whole frame even if the
    // current one lies between two.
    GoToTime(TimeOfFrame(FrameAt(static_cast<double>(scene.currentTime), rate) + frames, rate));
}

// The longer the key is held, the faster.
void MainDialog::Wind(int direction) {
    int frames = 1;
    // Each halving that starts above 400 ms doubles the step: 1000 ms goes to 500 and 250 and
    // gives 4 frames. The limit of 16 is reached after about 3.2 seconds.
    for (int64_t held = keyDownSince_ ? Now() - keyDownSince_ : 0; held > 400 && frames < 16; held /= 2) frames *= 2;
    StepFrames(direction * frames);
}

bool MainDialog::OnKeyUp(LKey key) {
    keyDownSince_ = 0;
    return LMainWindow::OnKeyUp(key);
}

void MainDialog::GoToKey(int direction) {
    const MVSourceComposition& scene = *project_.GetActiveComposition();
    std::vector<int64_t> times;
    for (MVObject& object : scene.Objects()) {
        for (MVAnimationBase* parameter : CollectParameters(object)) {
            for (const MVKey& key : parameter->KeyList()) times.push_back(object.origin + RoundToInteger(key.time));
        }
    }
    // The factor turns the comparison round for direction -1. A key at the current time is dropped
    // too, or repeated calls would stay on it.
    std::erase_if(times, [&](int64_t time) { return (time - scene.currentTime) * direction <= 0 || time < 0; });
    if (times.empty()) return;
    GoToTime(direction > 0 ? std::ranges::min(times) : std::ranges::max(times));
}

// Playing

void MainDialog::TogglePlayback() {
    if (player_.IsPlaying()) {
        player_.Stop();
    } else {
        Play(kCmdPlayNormal);
    }
}

void MainDialog::Play(int speedCommand) {
    const MVSourceComposition& scene = *project_.GetActiveComposition();
    const double speed = speedCommand == kCmdPlaySlow ? 0.5 : speedCommand == kCmdPlayFast ? 1.5 : 1;
    menu_.CheckRadioItem(kCmdPlayNormal, kCmdPlayFast, speedCommand);
    const int64_t end = GetEnd(scene);
    // At the end there is nothing left to play, so playback starts again from 0.
    player_.Play({scene.currentTime < end ? scene.currentTime : 0, end, scene.format.frameRate}, speed);
}

void MainDialog::ToggleLoop() {
    player_.loops = !player_.loops;
    menu_.CheckItem(kCmdLoop, player_.loops);
}

// The first call ends playback; a call while nothing plays leaves the edit mode.
void MainDialog::Stop() {
    if (player_.IsPlaying()) {
        player_.Stop();
    } else {
        EndEditMode();
    }
}
