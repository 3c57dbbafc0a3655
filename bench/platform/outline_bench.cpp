// Long lists. Run it with QT_QPA_PLATFORM=offscreen.
#include <string>
#include <vector>

#include <benchmark/benchmark.h>

#include "platform/loop.h"
#include "platform/outline.h"
#include "platform/window.h"

using namespace platform;

namespace {

constexpr int kRows = 10000;

struct Files : RowSource {
    Files() {
        for (int i = 0; i < kRows; ++i) names.push_back("Запись экрана " + std::to_string(i) + ".mp4");
    }
    int count(Row parent) override { return parent ? 0 : static_cast<int>(names.size()); }
    Row child(Row, int index) override { return &names[static_cast<size_t>(index)]; }
    Cell cell(Row row, int column) override {
        return {.text = column == 0 ? *static_cast<std::string*>(row) : column == 1 ? "Видео" : "00:12:41"};
    }
    std::vector<std::string> names;
};

struct List : OutlineView {
    using OutlineView::OutlineView;
    void draw(Painter& painter, Rect dirty) override {
        OutlineView::draw(painter, dirty);
        ++drawn;
    }
    int drawn = 0;
};

struct Shown {
    Shown() {
        list->setColumns({{.title = "Имя", .stretches = true}, {.title = "Тип"}, {.title = "Длительность"}});
        list->setRules(true, true);
        list->reload();
        window->setContent(list);
    }
    ~Shown() {
        window->close();
        while (runOnce(0) == Pass::Handled) {
        }
    }
    void paint() {
        for (const int before = list->drawn; list->drawn == before;) runOnce(1);
    }

    static App& app() {
        static App& instance = *new App("bench");  // never ends: Qt must not outlive its own statics
        return instance;
    }
    App& running = app();
    Files files;
    Ref<List> list = makeRef<List>(files);
    Ref<Window> window = makeRef<Window>(Rect{0, 0, 800, 700}, Window::Titled, Window::Kind::Window);
};

void rowsInserted(benchmark::State& state) {
    Shown shown;
    for (auto _ : state) shown.list->reload();
}

void selectedRowsReloaded(benchmark::State& state) {
    Shown shown;
    std::vector<int> all(kRows);
    for (int i = 0; i < kRows; ++i) all[static_cast<size_t>(i)] = i;
    shown.list->select(all, false);
    for (auto _ : state) shown.list->reload();
}

void rowsFoundAndRemoved(benchmark::State& state) {
    Shown shown;
    for (auto _ : state) {
        for (size_t i = 0; i < kRows; i += 2) shown.list->removed(nullptr, shown.list->indexOf(&shown.files.names[i]));
        shown.list->reload();
    }
}

void firstShown(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        auto shown = std::make_unique<Shown>();
        state.ResumeTiming();
        shown->window->show();
        shown->paint();
        state.PauseTiming();
        shown.reset();
        state.ResumeTiming();
    }
}

void scrolled(benchmark::State& state) {
    Shown shown;
    shown.window->show();
    int row = 0;
    for (auto _ : state) {
        shown.list->scrollToRow(row = (row + 997) % kRows);
        shown.paint();
    }
}

BENCHMARK(rowsInserted)->Unit(benchmark::kMillisecond);
BENCHMARK(selectedRowsReloaded)->Unit(benchmark::kMillisecond);
BENCHMARK(rowsFoundAndRemoved)->Unit(benchmark::kMillisecond);
BENCHMARK(firstShown)->Unit(benchmark::kMillisecond);
BENCHMARK(scrolled)->Unit(benchmark::kMillisecond);

}  // namespace
