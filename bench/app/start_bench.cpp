// Starts the program as a user does, on the screen of DISPLAY, or without one if QT_QPA_PLATFORM=offscreen. The
// window should appear within 300 ms, need less than 150 MB, and use no processor time while idle.
#include <chrono>
#include <cstdio>
#include <ctime>
#include <fstream>
#include <thread>

#include <benchmark/benchmark.h>

#include "corelib/text/format.h"
#include "tests/app/running_program.h"

namespace {

double ReadMegabytes(int process) {
    std::ifstream status(FormatString("/proc/%d/status", process));
    double kilobytes = 0;
    for (std::string word; status >> word;) {
        if (word == "VmRSS:") status >> kilobytes;
    }
    return kilobytes / 1024;
}

double ReadProcessorSeconds(int process) {
    clockid_t clock;
    timespec used{};
    if (clock_getcpuclockid(process, &clock) == 0) clock_gettime(clock, &used);
    return static_cast<double>(used.tv_sec) + static_cast<double>(used.tv_nsec) * 1e-9;
}

// Only the test driver can tell when the window has appeared.
bool HasDriver([[maybe_unused]] benchmark::State& state) {
#ifdef PLATFORM_DRIVER
    return true;
#else
    state.SkipWithError("The program was built without its driver: cmake --preset release -D PLATFORM_DRIVER=ON");
    return false;
#endif
}

}  // namespace

static void BM_Start(benchmark::State& state) {
    if (!HasDriver(state)) return;
    const FreshHome home;
    for (auto _ : state) {
        RunningProgram program;
        for (int pass = 0; pass < 2; ++pass) program.Do("tree");  // the first answer comes before the first paint
        state.PauseTiming();
        program.Tell("quit");
        program.Wait();
        state.ResumeTiming();
    }
}
BENCHMARK(BM_Start)->Unit(benchmark::kMillisecond)->UseRealTime();

static void BM_Idle(benchmark::State& state) {
    if (!HasDriver(state)) return;
    const FreshHome home;
    const RunningProgram program;
    program.Do("tree");
    std::this_thread::sleep_for(std::chrono::seconds(1));
    const double before = ReadProcessorSeconds(program.Id());
    for (auto _ : state) std::this_thread::sleep_for(std::chrono::seconds(2));
    state.counters["MB"] = ReadMegabytes(program.Id());
    state.counters["processor_ms"] = (ReadProcessorSeconds(program.Id()) - before) * 1000;
}
BENCHMARK(BM_Idle)->Unit(benchmark::kSecond)->UseRealTime()->Iterations(1);
