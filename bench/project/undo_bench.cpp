/*
 * Measures what an undoable edit costs in projects of different sizes. An edit is a snapshot, a
 * change of one object, the keeping of the new state and the wait until it is written, in that
 * order. The fixture holds the project and the undo manager that these steps share. Three of the
 * benchmarks run the whole edit with the clock stopped and start it for a single step; the others
 * time undo with redo, and saving.
 */
#include <filesystem>

#include <benchmark/benchmark.h>

#include "bench/model/large_project.h"
#include "project/undo.h"
#include "tests/support/no_events.h"

namespace {

// Stays above the benchmarks: registering them builds UndoBench objects during static
// initialization, and each of these makes its clipboard from events.
NoEvents events;

// Moves one object after another.
class UndoBench : public benchmark::Fixture {
public:
    void SetUp(benchmark::State& state) override {
        project = std::make_unique<MVProject>();
        MakeLarge(*project, state.range(0));
        undo = std::make_unique<MVManagerUndo>(std::filesystem::temp_directory_path() / "undo_bench");
        undo->Reset();
        // One finished edit up front, so that UndoAndRedo has something to undo.
        Edit();
    }
    void TearDown(benchmark::State&) override {
        // The fixture object outlives the run, so the large project is freed here, not by a
        // destructor. moved keeps counting over the runs.
        undo.reset();
        project.reset();
    }

    void Begin() { undo->PushSnapshot("Переместить", *project, nullptr); }
    void Move() {
        const auto objects = project->compositions[0]->Objects();
        // Moves the next object by 40, starting again after the last: with 10 objects the order is
        // 1, 2, up to 9, then 0. Needs at least one object, as the remainder is taken by their
        // number.
        objects[static_cast<ptrdiff_t>(++moved % objects.size())].origin += 40;
    }
    void End() { undo->KeepState(*project, nullptr); }
    void Edit() {
        Begin();
        Move();
        End();
        // Waits for the writing, so that it can't run into the time of the next step.
        undo->FinishWriting();
    }

    std::unique_ptr<MVProject> project;
    std::unique_ptr<MVManagerUndo> undo;
    MVClipboard clipboard{events};
    size_t moved = 0;
};

// Times one action within a pass. Call it with the clock stopped; it leaves it stopped. The loops
// start it again at the end of each pass, because the library expects a running clock there.
template <class Action>
void Measure(benchmark::State& state, Action action) {
    state.ResumeTiming();
    action();
    state.PauseTiming();
}

void Sizes(benchmark::internal::Benchmark* benchmark) {
    benchmark->Arg(10)->Arg(100)->Arg(1000)->Arg(5000)->Unit(benchmark::kMillisecond)->Iterations(20);
}

}  // namespace

BENCHMARK_DEFINE_F(UndoBench, BeginEdit)(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        // The other steps still run, untimed, so each pass takes its snapshot after a complete
        // edit.
        Measure(state, [&] { Begin(); });
        Move();
        End();
        undo->FinishWriting();
        state.ResumeTiming();
    }
}
BENCHMARK_REGISTER_F(UndoBench, BeginEdit)->Apply(Sizes);

BENCHMARK_DEFINE_F(UndoBench, EndEdit)(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        Begin();
        Move();
        Measure(state, [&] { End(); });
        undo->FinishWriting();
        state.ResumeTiming();
    }
}
BENCHMARK_REGISTER_F(UndoBench, EndEdit)->Apply(Sizes);

// The time until the snapshot is on the disk. The main thread isn't blocked.
BENCHMARK_DEFINE_F(UndoBench, WriteForRecovery)(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        Begin();
        Move();
        End();
        // Nothing waits between End and this call, so the measured time is what remains of the
        // writing when End returns.
        Measure(state, [&] { undo->FinishWriting(); });
        state.ResumeTiming();
    }
}
// Real time, because the main thread mostly waits here, and its processor time would show almost
// nothing.
BENCHMARK_REGISTER_F(UndoBench, WriteForRecovery)->Apply(Sizes)->UseRealTime();

BENCHMARK_DEFINE_F(UndoBench, UndoAndRedo)(benchmark::State& state) {
    for (auto _ : state) {
        // Redo takes back what Undo did, so each pass begins with the same state.
        undo->Undo(*project, clipboard, nullptr);
        undo->Redo(*project, clipboard, nullptr);
    }
}
BENCHMARK_REGISTER_F(UndoBench, UndoAndRedo)->Apply(Sizes);

// The user waits for this.
BENCHMARK_DEFINE_F(UndoBench, SaveProject)(benchmark::State& state) {
    const std::string path = std::filesystem::temp_directory_path() / "undo_bench.apj";
    for (auto _ : state) {
        if (!SaveProject(path, *project)) state.SkipWithError("not saved");
    }
    std::filesystem::remove(path);
}
// Real time, so that waiting for the disk counts as well.
BENCHMARK_REGISTER_F(UndoBench, SaveProject)->Apply(Sizes)->UseRealTime();
