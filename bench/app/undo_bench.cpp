// The time from Ctrl+Z until all panes show 1,000 objects with 20 keyed properties each, with all rows unfolded. It
// should be at most 100 ms. Run it with QT_QPA_PLATFORM=offscreen.
#include <benchmark/benchmark.h>

#include "app/main_window.h"
#include "bench/event_loop.h"
#include "bench/timeline/keyed_objects.h"
#include "corelib/settings/settings.h"
#include "editor/edit.h"
#include "editor/messages.h"

namespace {

void WaitUntilShown(const MVEditorSession& session) {  // the canvas gets its frame from another thread
    do platform::runOnce(0.001);
    while (!const_cast<MVEditorSession&>(session).GetPlayback().isFrameShown());
    HandleEvents();
}

}  // namespace

static void BM_Undo(benchmark::State& state) {
    const platform::App app("app_bench");
    WriteSetting("Settings", "EnableWelcomeDialog", "0");
    MainDialog editor;
    editor.Start({});
    MVEditorSession& session = editor.GetSession();
    session.CreateProject();
    AddKeyedObjects(*session.GetComposition());
    session.Notify({MVChange::Replaced});
    session.requests.Send(editor::UnfoldObjectRows{0, true});
    WaitUntilShown(session);
    for (auto _ : state) {
        state.PauseTiming();
        {
            MVEdit edit(session, "Правка");
            edit.Change(*session.GetComposition()->ListObjects()[500]).GetTransform().GetPosition().constant.x += 0.1;
        }
        WaitUntilShown(session);
        state.ResumeTiming();
        session.Undo();
        WaitUntilShown(session);
    }
    editor.DestroyWindow();
}
BENCHMARK(BM_Undo)->Iterations(10)->Unit(benchmark::kMillisecond)->UseRealTime();
