#include <benchmark/benchmark.h>

#include "bench/model/large_project.h"
#include "project/undo.h"

namespace {

void PushSnapshot(benchmark::State& state) {
    MVProject project;
    MakeLarge(project);
    MVManagerUndo undo;
    undo.Reset();
    for (auto _ : state) {
        if (!undo.PushSnapshot("Правка", project, nullptr)) state.SkipWithError("not saved");
        state.PauseTiming();
        undo.Reset();
        state.ResumeTiming();
    }
}
BENCHMARK(PushSnapshot)->Unit(benchmark::kMillisecond);

}  // namespace
