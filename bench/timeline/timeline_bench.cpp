// The rows of 1,000 objects with 20 keyed properties each, all unfolded. Run it with QT_QPA_PLATFORM=offscreen.
// Changes of the view should take less than 8 ms, a step of dragging 1,000 keys less than 16 ms, and a frame of
// playback less than 1 ms.
#include <benchmark/benchmark.h>

#include "bench/event_loop.h"
#include "bench/timeline/keyed_objects.h"
#include "gui/windows/window.h"
#include "timeline/keys/key_gestures.h"
#include "timeline/rows/layer_panel.h"

namespace {

constexpr int kRows = 1;
constexpr platform::Rect kArea{0, 0, 1600, 600};

// The setting that each benchmark builds anew before its loop: a window with the rows of all
// objects unfolded. The constructor handles the events of the first display, so they don't count
// in the measurement.
struct Timeline {
    Timeline() {
        RegisterEffects();
        session.CreateProject();
        AddKeyedObjects(*session.GetComposition());
        scale.width = kArea.w - kTimelineCaptionWidth;
        scale.SetDuration(session.GetComposition()->duration, 30);
        window.CreateNativeWindow({kArea.w, kArea.h}, platform::Window::Titled);
        rows.Attach(window, kRows);
        window.SetControlRect(kRows, kArea);
        window.ShowWindow(true);
        rows.UnfoldAll(true);
        HandleEvents();
    }
    ~Timeline() {
        rows.DetachView();
        window.DestroyWindow();
    }

    // Members are built in this order and destroyed in the reverse one: the app comes before the
    // window, and session and scale before the rows that are given them.
    const platform::App app{"timeline_bench"};
    MVEditorSession session;
    MVTimeScale scale;
    LWindow window;
    MVLayerPanel rows{session, scale};
};

void Scroll(benchmark::State& state) {
    Timeline timeline;
    double y = 0;
    for (auto _ : state) {
        timeline.rows.ScrollTo({0, y += 333});
        timeline.rows.RedrawNow();
        // Steps of 333 reach 300,033 after 901 frames, and then the scrolling starts again from
        // the top.
        if (y > 300'000) y = 0;
    }
}

void Zoom(benchmark::State& state) {
    Timeline timeline;
    bool grows = false;
    for (auto _ : state) {
        grows = !grows;
        timeline.scale.ZoomAt(400, grows ? 1.2 : 0.8);
        timeline.rows.Invalidate();
        timeline.rows.RedrawNow();
    }
}

void MoveCursor(benchmark::State& state) {
    Timeline timeline;
    for (auto _ : state) {
        // One second further in each step, and back to 0 at the end of the 60 s that
        // AddKeyedObjects sets.
        timeline.session.SetCurrentTime((timeline.session.GetComposition()->currentTime + 1000) % 60'000);
        HandleEvents();
    }
}

void DragKeys(benchmark::State& state) {
    Timeline timeline;
    // Starts at x = 400 with the keys that AddKeyedObjects has selected, one in each object.
    MVDragKeys drag(timeline.session, timeline.scale, 400);
    double x = 402;
    drag.Move({{x, 0}});  // stores the undo state
    HandleEvents();
    for (auto _ : state) {
        // Moves 3 to the right until x exceeds 500, then jumps back: 402, 405 and so on up to 501,
        // then 401.
        drag.Move({{x = x > 500 ? 401 : x + 3, 0}});
        HandleEvents();
    }
}

// Only the line at the current time moves.
void PlayFrame(benchmark::State& state) {
    Timeline timeline;
    double x = kTimelineCaptionWidth;
    for (auto _ : state) {
        x = x > 1500 ? kTimelineCaptionWidth : x + 1;
        const platform::Rect shown = timeline.rows.GetVisibleArea();
        // A strip 2 wide and as high as the visible area, so the rest isn't marked for redrawing.
        timeline.rows.Invalidate({x, shown.y, 2, shown.h});
        HandleEvents();
    }
}

BENCHMARK(Scroll)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(Zoom)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(MoveCursor)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(DragKeys)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(PlayFrame)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
