// The time from Ctrl+A until all panes show 5,000 selected objects that move along paths of ten keys. It should be at
// most 100 ms. Run it with QT_QPA_PLATFORM=offscreen.
#include <benchmark/benchmark.h>

#include "app/main_window.h"
#include "bench/event_loop.h"
#include "corelib/settings/settings.h"
#include "editor/command_ids.h"
#include "editor/commands/selection_commands.h"
#include "model/shape_object.h"

// Builds the scene once, untimed, and then times only selecting and showing.
static void BM_SelectAll(benchmark::State& state) {
    const platform::App app("app_bench");
    WriteSetting("Settings", "EnableWelcomeDialog", "0");
    MainDialog editor;
    editor.Start({});
    MVEditorSession& session = editor.GetSession();
    session.CreateProject();
    MVSourceComposition& composition = *session.GetComposition();
    for (int i = 0; i < 5000; ++i) {
        auto& shape = composition.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        shape.GetVertexPath().SetEllipse({0, 0}, 0.01, 0.01);
        // A grid of 40 columns and 25 rows: object 41 stands in column 1, row 1, at (-0.76,
        // -0.415). Object 1000 is back at the first place, so five objects share each.
        const MVPoint place = {i % 40 * 0.04 - 0.8, i / 40 % 25 * 0.035 - 0.45};
        for (int key = 0; key < 10; ++key) {
            shape.GetTransform().GetPosition().SetKeyAtTime(place + MVPoint{key * 0.02, key % 3 * 0.02}, key * 500);
        }
    }
    // The objects were added behind the session's back, so the panes have to be told.
    session.Notify({MVChange::Replaced});
    const auto show = [&] {
        // Runs the loop at least once, then until the canvas has its frame; the events left over
        // are handled after that.
        do platform::runOnce(0.001);
        while (!session.GetPlayback().isFrameShown());
        HandleEvents();
    };
    show();
    for (auto _ : state) {
        session.commands.Run(session, kCmdSelectAll);
        show();
        state.PauseTiming();
        // Untimed, and shown as well, so that each round starts with nothing selected and no work
        // pending.
        DeselectAll(session);
        show();
        state.ResumeTiming();
    }
    editor.DestroyWindow();
}
BENCHMARK(BM_SelectAll)->Iterations(10)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();
