#include "editor/commands/time_commands.h"

#include <algorithm>
#include <chrono>

#include "editor/command_ids.h"
#include "editor/commands/edit_commands.h"
#include "editor/conditions.h"
#include "editor/edit.h"
#include "model/time_math.h"

namespace {

void GoToStart(MVEditorSession& session) { GoToTime(session, 0); }
void GoToEnd(MVEditorSession& session) { GoToTime(session, GetLastEnd(*session.GetScene())); }

void GoToKey(MVEditorSession& session, int direction) {
    const MVSourceComposition& scene = *session.GetScene();
    std::vector<int64_t> times;
    for (MVObject& object : scene.Objects()) {
        for (MVAnimationBase* parameter : CollectParameters(object)) {
            for (const MVKey& key : parameter->KeyList()) {
                times.push_back(TimeOnFrame(static_cast<double>(object.origin) + key.time, scene.format.frameRate));
            }
        }
    }
    std::erase_if(times, [&](int64_t time) { return (time - scene.currentTime) * direction <= 0 || time < 0; });
    if (times.empty()) return;
    GoToTime(session, direction > 0 ? std::ranges::min(times) : std::ranges::max(times));
}

void Play(MVEditorSession& session, double speed) {
    const MVSourceComposition& scene = *session.GetScene();
    const int64_t end = GetLastEnd(scene);
    const int64_t start = scene.currentTime < end ? scene.currentTime : 0;
    session.GetPlayback().Play(scene, start, end, speed);
}

void TogglePlayback(MVEditorSession& session) {
    if (session.GetPlayback().IsPlaying()) {
        session.GetPlayback().Stop();
    } else {
        Play(session, 1);
    }
}

void ToggleLoop(MVEditorSession& session) {
    session.GetPlayback().loops = !session.GetPlayback().loops;
    session.Notify({MVChange::View});
}

void Stop(MVEditorSession& session) {
    if (session.GetPlayback().IsPlaying()) {
        session.GetPlayback().Stop();
    } else {
        EndEditMode(session);
    }
}

template <int frames>
void Step(MVEditorSession& session) {
    StepFrames(session, frames);
}

MVCommand MakePlayCommand(int id, double speed) {
    return {.id = id,
            .isEnabled = HasObjects,
            .run = [=](MVEditorSession& session) { Play(session, speed); },
            .isChecked = [=](const MVEditorSession& session) { return session.GetPlayback().GetSpeed() == speed; }};
}

}  // namespace

int64_t GetLastEnd(const MVSourceComposition& scene) {
    int64_t end = 0;
    for (const MVObject& object : scene.Objects()) end = std::max(end, object.GetEnd());
    return std::min(end, scene.duration);
}

void GoToTime(MVEditorSession& session, int64_t time) {
    session.GetPlayback().Stop();
    session.SetCurrentTime(std::clamp<int64_t>(time, 0, GetLastEnd(*session.GetScene())));
}

void StepFrames(MVEditorSession& session, int frames) {
    const MVSourceComposition& scene = *session.GetScene();
    const double rate = scene.format.frameRate;
    GoToTime(session, TimeOfFrame(FrameAt(static_cast<double>(scene.currentTime), rate) + frames, rate));
}

int GetWindingStep(int64_t heldMilliseconds) {
    int frames = 1;
    for (int64_t held = heldMilliseconds; held > 400 && frames < 16; held /= 2) frames *= 2;
    return frames;
}

void ShowNextComposition(MVEditorSession& session) {
    const auto& all = session.GetProject().compositions;
    const auto active =
        std::ranges::find(all, session.GetProject().activeComposition, [](const auto& each) { return each->Serial(); });
    if (all.size() < 2 || active == all.end()) return;
    const MVSerial next = (active + 1 == all.end() ? all.front() : *(active + 1))->Serial();
    MVEdit edit(session, "Переключить активную композицию");
    edit.ChangeProject().activeComposition = next;
}

std::vector<MVCommand> ListTimeCommands() {
    return {
        {.id = kCmdPlay, .isEnabled = HasObjects, .run = TogglePlayback},
        MakePlayCommand(kCmdPlayNormal, 1),
        MakePlayCommand(kCmdPlaySlow, 0.5),
        MakePlayCommand(kCmdPlayFast, 1.5),
        {.id = kCmdLoop,
         .isEnabled = HasObjects,
         .run = ToggleLoop,
         .isChecked = [](const MVEditorSession& session) { return session.GetPlayback().loops; }},
        {.id = kCmdStop, .isEnabled = HasObjects, .run = Stop},
        {.id = kCmdGoToStart, .isEnabled = HasObjects, .run = GoToStart},
        {.id = kCmdGoToEnd, .isEnabled = HasObjects, .run = GoToEnd},
        {.id = kCmdStepBack, .isEnabled = HasObjects, .run = Step<-1>},
        {.id = kCmdStepForward, .isEnabled = HasObjects, .run = Step<1>},
        {.id = kCmdPreviousKey, .isEnabled = HasObjects, .run = [](MVEditorSession& session) { GoToKey(session, -1); }},
        {.id = kCmdNextKey, .isEnabled = HasObjects, .run = [](MVEditorSession& session) { GoToKey(session, 1); }},
    };
}
