/*
 * Measures how long a command takes to reach a window, either posted by another thread or sent
 * directly. For the round trip, the main thread raises `asked` to wake the worker, which posts a
 * command by the window's id; the main thread then runs the event loop until Receiver has counted
 * it in `got`.
 */
#include <atomic>
#include <thread>

#include <benchmark/benchmark.h>

#include "gui/windows/window.h"
#include "platform/loop.h"

namespace {

struct Receiver : LWindow {
    void OnCommand(int, int) override { ++got; }
    std::atomic<int64_t> got = 0;
};

}  // namespace

// Sends a command from a thread to the main thread, which waits for events, and one back.
static void BM_CommandThereAndBack(benchmark::State& state) {
    const platform::App app("bench");
    Receiver window;
    window.CreateNativeWindow({400, 300}, platform::Window::Titled);
    window.ShowModeless(nullptr, LPlacement::AsItIs);
    // Handles the events of opening the window first, so that they don't fall into the
    // measurement.
    while (platform::runOnce(0.05) == platform::Pass::Handled) {
    }
    std::atomic<int64_t> asked = 0;
    std::atomic<bool> over = false;
    window.got = 0;
    std::thread worker([&, id = window.Id()] {
        for (int64_t seen = 0; !over; ++seen) {
            asked.wait(seen);
            PostCommandToWindow(id, 1);
        }
    });
    for (auto _ : state) {
        const int64_t before = window.got;
        ++asked;
        asked.notify_one();
        while (window.got == before) platform::runOnce(1);
    }
    // Set before `asked` is raised, so that the worker, once woken, sees it and leaves its loop
    // after one last command.
    over = true;
    ++asked;
    asked.notify_one();
    worker.join();
}
BENCHMARK(BM_CommandThereAndBack)->UseRealTime()->Unit(benchmark::kMicrosecond);

static void BM_SendCommand(benchmark::State& state) {
    const platform::App app("bench");
    Receiver window;
    window.CreateNativeWindow({400, 300}, platform::Window::Titled);
    for (auto _ : state) window.SendCommand(1);
}
BENCHMARK(BM_SendCommand);
