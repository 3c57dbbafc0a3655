// The cost of a task's calls while it runs in a wait dialog.
#include <benchmark/benchmark.h>

#include "corelib/text/format.h"
#include "dialogs/wait_dialog.h"
#include "platform/loop.h"

namespace {

void InDialog(benchmark::State& state, const std::function<void(LTaskContext&, int)>& call) {
    const platform::App app("bench");
    RunTask(nullptr, {.title = "Экспорт", .showsTimeLeft = true}, [&](LTaskContext& task) {
        for (int i = 0; state.KeepRunning(); ++i) call(task, i);
        return LResult::Done;
    });
}

void AskWhetherToStop(benchmark::State& state) {
    InDialog(state, [](LTaskContext& task, int) { benchmark::DoNotOptimize(task.ShouldStop()); });
}
BENCHMARK(AskWhetherToStop);

void WaitForNothing(benchmark::State& state) {  // one pass of the event loop for each call
    InDialog(state, [](LTaskContext& task, int) { benchmark::DoNotOptimize(task.WaitAny({}, 0)); });
}
BENCHMARK(WaitForNothing);

void TellProgress(benchmark::State& state) {
    InDialog(state, [](LTaskContext& task, int i) { task.SetProgress(i % 100000 / 100000.0); });
}
BENCHMARK(TellProgress);

void TellFileNames(benchmark::State& state) {
    InDialog(state, [](LTaskContext& task, int i) { task.SetStatusLine(FormatString("Отпуск %d.mp4", i), 1); });
}
BENCHMARK(TellFileNames);

}  // namespace
