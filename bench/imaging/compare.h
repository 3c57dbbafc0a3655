// Measures our code and a yardstick in turns, so that other programs disturb both equally. Start it with `taskset -c 1`
// to measure a single core.
#pragma once

#include <algorithm>
#include <chrono>
#include <ctime>

#include <benchmark/benchmark.h>

template <class Work>
double Seconds(Work&& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Includes all threads of this program.
inline double ProcessorSeconds() {
    timespec time;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

// `ratio` compares the best times: below 1 our code is faster. `processor_ratio` compares the processor time of all
// threads, and is also reliable on a busy machine.
// `idle`: seconds of the yardstick that don't count.
template <class Ours, class Yardstick>
void Compare(benchmark::State& state, Ours&& ours, Yardstick&& yardstick, double idle = 0) {
    double best = 1e9, bestYardstick = 1e9, leastWork = 1e9, leastYardstickWork = 1e9;
    for (auto _ : state) {
        const double before = ProcessorSeconds(), seconds = Seconds(ours), between = ProcessorSeconds();
        state.SetIterationTime(seconds);
        best = std::min(best, seconds);
        bestYardstick = std::min(bestYardstick, Seconds(yardstick));
        leastWork = std::min(leastWork, between - before);
        leastYardstickWork = std::min(leastYardstickWork, ProcessorSeconds() - between);
    }
    bestYardstick -= idle;
    state.counters["ms"] = best * 1e3;
    state.counters["yardstick_ms"] = bestYardstick * 1e3;
    state.counters["ratio"] = best / bestYardstick;
    state.counters["processor_ratio"] = leastWork / leastYardstickWork;
}
