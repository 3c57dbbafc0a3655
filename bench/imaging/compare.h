// Times a piece of work beside a yardstick, in turns, so that both see the same machine. For figures of one core start
// the program under `taskset -c 1`.
#pragma once

#include <algorithm>
#include <chrono>

#include <benchmark/benchmark.h>

template <class Work>
double Seconds(Work&& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// `ratio` compares the best times: below 1 our work is the faster. `idle`: seconds of the yardstick that don't count.
template <class Ours, class Yardstick>
void Compare(benchmark::State& state, Ours&& ours, Yardstick&& yardstick, double idle = 0) {
    double best = 1e9, bestYardstick = 1e9;
    for (auto _ : state) {
        const double seconds = Seconds(ours);
        state.SetIterationTime(seconds);
        best = std::min(best, seconds);
        bestYardstick = std::min(bestYardstick, Seconds(yardstick));
    }
    bestYardstick -= idle;
    state.counters["ms"] = best * 1e3;
    state.counters["yardstick_ms"] = bestYardstick * 1e3;
    state.counters["ratio"] = best / bestYardstick;
}
