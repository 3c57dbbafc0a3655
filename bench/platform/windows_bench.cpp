// The loop's own cost, and how fast a full window comes up. Run it with QT_QPA_PLATFORM=offscreen.
#include <benchmark/benchmark.h>

#include "platform/loop.h"
#include "platform/paint.h"
#include "platform/view.h"
#include "platform/window.h"

using namespace platform;

namespace {

struct Plate : View {
    using View::View;
    void draw(Painter& painter, Rect) override {
        ++drawn;
        painter.fill(bounds(), Brush::solid({0.9f, 0.9f, 0.9f}));
    }
    static inline int drawn = 0;
};

void emptyPass(benchmark::State& state) {
    const App app("bench");
    while (runOnce(0.01) == Pass::Handled) {
    }
    for (auto _ : state) runOnce(0);
}

void postedCall(benchmark::State& state) {
    const App app("bench");
    for (auto _ : state) {
        post([] {});
        runOnce(0);
    }
}

void windowWith200Controls(benchmark::State& state) {
    const App app("bench");
    for (auto _ : state) {
        const auto window = makeRef<Window>(Rect{0, 0, 1000, 600}, Window::Titled);
        const auto content = makeRef<View>();
        for (int i = 0; i < 200; ++i) content->insert(makeRef<Plate>(Rect{i % 10 * 100.0, i / 10 * 30.0, 90, 24}));
        window->setContent(content);
        window->show();
        for (Plate::drawn = 0; Plate::drawn < 200;) runOnce(1);
        state.PauseTiming();
        window->close();
        while (runOnce(0) == Pass::Handled) {
        }
        state.ResumeTiming();
    }
}

BENCHMARK(emptyPass);
BENCHMARK(postedCall);
BENCHMARK(windowWith200Controls)->Unit(benchmark::kMillisecond);

}  // namespace
