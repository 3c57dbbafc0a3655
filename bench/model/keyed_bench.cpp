/*
 * Measures keyed values: evaluating them, building them, and turning them into text and back.
 * Every benchmark gets its data from curve(), so the results differ only in the number of keys and
 * the operation. The ones with long curves report their complexity, which shows whether the cost
 * per key stays the same.
 */
#include <benchmark/benchmark.h>

#include "model/values/keyed_text.h"

namespace {

// Keys lie 100 apart and their values jump about: key 3 has the time 300 and the value 3 * 37 %
// 100 = 11. The handles are updated after the mode is set, for each key as it is added.
MVKeyedValue<double> curve(int64_t keys) {
    MVKeyedValue<double> value;
    for (int64_t i = 0; i < keys; ++i) {
        auto& key = value.SetKeyAtTime(static_cast<double>(i * 37 % 100), static_cast<double>(i * 100));
        key.Set(MVKey::Automatic);
        value.UpdateKeyHandles(key);
    }
    return value;
}

// A frame of a large composition: 10,000 parameters with 20 curved keys each.
void BM_EvaluateComposition(benchmark::State& state) {
    // curve(20) has keys from 0 to 1900, and the vector holds 10,000 copies of it.
    const std::vector<MVKeyedValue<double>> composition(10'000, curve(20));
    double time = 0;
    for (auto _ : state) {
        double sum = 0;
        for (const auto& value : composition) sum += value.GetValueAtTime(time);
        benchmark::DoNotOptimize(sum);
        // Moves on by 33 each time, so that successive evaluations fall between different keys.
        // The last time is 1914, just past the last key, and then it starts again at 0.
        time = time < 1900 ? time + 33 : 0;
    }
}
BENCHMARK(BM_EvaluateComposition)->Unit(benchmark::kMicrosecond);

// The time for each of these must only grow in proportion to the number of keys.
void BM_MakeLongCurve(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(curve(state.range(0)));
    state.SetComplexityN(state.range(0));
}
// Runs with 1000, 10,000 and 100,000 keys and fits the times to a straight line.
BENCHMARK(BM_MakeLongCurve)->RangeMultiplier(10)->Range(1000, 100'000)->Complexity(benchmark::oN);

void BM_WriteAndReadLongCurve(benchmark::State& state) {
    const auto value = curve(state.range(0));
    MVKeyedValue<double> read;
    std::string text;
    for (auto _ : state) {
        WriteText(value, text);
        ParseText(text, read);
    }
    state.SetComplexityN(state.range(0));
}
BENCHMARK(BM_WriteAndReadLongCurve)->RangeMultiplier(10)->Range(1000, 100'000)->Complexity(benchmark::oN);

void BM_WriteText(benchmark::State& state) {
    const auto value = curve(2);
    std::string text;
    for (auto _ : state) WriteText(value, text);
}
BENCHMARK(BM_WriteText);

void BM_ParseText(benchmark::State& state) {
    // The text is made once before the loop, so only the parsing is timed.
    MVKeyedValue<double> value;
    std::string text;
    WriteText(curve(2), text);
    for (auto _ : state) ParseText(text, value);
}
BENCHMARK(BM_ParseText);

}  // namespace
