// What the timeline adds to each frame of playback: 1,000 unfolded objects of 20 keyed parameters each. Run it with
// QT_QPA_PLATFORM=offscreen.
#include <benchmark/benchmark.h>

#include "bench/model/large_project.h"
#include "editor/messages.h"
#include "gui/windows/window.h"
#include "platform/loop.h"
#include "timeline/timeline_pane.h"

// Fills a session with the large project, shows the timeline pane in a window and starts playback,
// then measures what one step of the current time costs until its events are handled.
static void FrameOfPlayback(benchmark::State& state) {
    const platform::App app("timeline_bench");
    MVEditorSession session;
    MakeLarge(session.GetProject());
    MVSourceComposition& scene = *session.GetProject().compositions[0];
    session.GetProject().activeComposition = scene.Serial();
    scene.duration = 30'000;
    for (MVObject& object : scene.Objects()) object.duration = scene.duration;
    LWindow window;
    MVControlComposition pane(session);
    window.CreateNativeWindow({1600, 400}, platform::Window::Titled);
    pane.CreateAndFit(window);
    pane.MoveWindow({0, 0, 1600, 400});
    window.ShowWindow(true);
    // The scene was changed directly, past the session, so the change is announced here before the
    // rows are unfolded.
    session.Notify({MVChange::Replaced});
    session.requests.Send(editor::UnfoldObjectRows{});
    platform::runOnce(0.1);
    session.GetPlayback().Play(scene, {.end = scene.duration});
    session.GetPlayback().isFrameShown = [] { return false; };  // no frame comes but those that follow
    int64_t time = 0;
    for (auto _ : state) {
        session.SetCurrentTime(time = (time + 33) % 30'000);
        // Runs until no event is handled any more, so the redrawing that a step causes counts
        // towards that step.
        while (platform::runOnce(0) == platform::Pass::Handled) {
        }
    }
    // Playback stops before the pane goes, and the pane goes before the window that holds it.
    session.GetPlayback().Stop();
    pane.DestroyWindow();
    window.DestroyWindow();
}
BENCHMARK(FrameOfPlayback)->UseRealTime()->Unit(benchmark::kMillisecond);
