// FormatString must not be slower than snprintf, which it replaces.
#include <cstdio>

#include <benchmark/benchmark.h>

#include "corelib/text/format.h"

#pragma GCC diagnostic ignored "-Wformat-security"  // one of the formats takes no arguments

namespace {

template <class... Args>
void viaSnprintf(benchmark::State& state, const char* format, Args... args) {
    for (auto _ : state) {
        benchmark::DoNotOptimize(format);  // hides the format from the compiler, which would print it itself
        char text[512];
        const int length = snprintf(text, sizeof text, format, args...);
        std::string result(text, static_cast<size_t>(length));
        benchmark::DoNotOptimize(result);
    }
}

template <class... Args>
void viaFormatString(benchmark::State& state, const char* format, Args... args) {
    for (auto _ : state) {
        benchmark::DoNotOptimize(format);
        std::string result = FormatString(format, args...);
        benchmark::DoNotOptimize(result);
    }
}

}  // namespace

#define BENCHMARK_FORMAT(name, ...)                    \
    BENCHMARK_CAPTURE(viaSnprintf, name, __VA_ARGS__); \
    BENCHMARK_CAPTURE(viaFormatString, name, __VA_ARGS__)

BENCHMARK_FORMAT(Integer, "%d", 12345);
BENCHMARK_FORMAT(TimeCode, "%.2d:%.2d:%.2d.%.2d", 1, 23, 45, 6);
BENCHMARK_FORMAT(Double, "%f", 1234.5678);
BENCHMARK_FORMAT(Keys, "position%d=%f&userdata%d=%llu", 17, 1234.5678, 17, 42ull);
BENCHMARK_FORMAT(Message, "Не удалось открыть файл \"%s\" (%d)", "/home/user/Видео/Отпуск 2024.mp4", 2);
BENCHMARK_FORMAT(Plain, "Недостаточно памяти для загрузки");
