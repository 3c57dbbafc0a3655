/*
 * Measures reading a stored setting, asking for a missing one and writing one. Each benchmark
 * calls fill first, which points the settings at a folder of their own and stores 500 keys once
 * per process.
 */
#include <filesystem>

#include <benchmark/benchmark.h>
#include <stdlib.h>

#include "corelib/settings/settings.h"
#include "corelib/text/format.h"

namespace {

void fill() {
    static const bool done = [] {
        // Has to come before the first use of a setting.
        setenv("XDG_CONFIG_HOME", "/tmp/morvane-bench-settings", 1);
        std::filesystem::create_directories("/tmp/morvane-bench-settings");
        // Key i goes to section i % 20, 25 keys in each: Key107 lies in Section7, where the
        // benchmarks look for it.
        for (int i = 0; i < 500; ++i)
            WriteSetting(FormatString("Section%d", i % 20), FormatString("Key%d", i), "12345");
        return true;
    }();
    benchmark::DoNotOptimize(done);
}

void readSettingInt(benchmark::State& state) {
    fill();
    for (auto _ : state) benchmark::DoNotOptimize(ReadSettingInt("Section7", "Key107", 10));
}
BENCHMARK(readSettingInt);

void readMissingSetting(benchmark::State& state) {
    fill();
    for (auto _ : state) benchmark::DoNotOptimize(ReadSettingInt("Section7", "NoSuchKey", 10));
}
BENCHMARK(readMissingSetting);

void writeSetting(benchmark::State& state) {
    fill();
    int64_t value = 0;
    // The number grows, so each pass has a new value to store.
    for (auto _ : state) WriteSettingNumber("Section7", "Key107", ++value);
}
BENCHMARK(writeSetting)->Unit(benchmark::kMicrosecond);

}  // namespace
