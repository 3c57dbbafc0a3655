// Long lists. Run it with QT_QPA_PLATFORM=offscreen.
#include <memory>
#include <numeric>
#include <string>
#include <vector>

#include <benchmark/benchmark.h>

#include "platform/loop.h"
#include "platform/outline.h"
#include "platform/window.h"

using namespace platform;

namespace {

constexpr int kRows = 10000;

// A flat list of rows. A Row is the address of a string in names, so names must not grow or shrink
// once the view knows the rows: a reallocation would leave it with dangling pointers.
struct Files : RowSource {
    Files() {
        for (int i = 0; i < kRows; ++i) names.push_back("Запись экрана " + std::to_string(i) + ".mp4");
    }
    // A null parent stands for the top level. Every real row reports no children.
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
        // Counted after the real drawing, so a changed count means that the list has been painted.
        ++drawn;
    }
    int drawn = 0;
};

// A window with a list of all files.
struct Fixture {
    Fixture() {
        list->setColumns({{.title = "Имя", .stretches = true}, {.title = "Тип"}, {.title = "Длительность"}});
        list->setRules(true, true);
        list->reload();
        window->setContent(list);
    }
    ~Fixture() {
        window->close();
        // Runs the loop until a pass has nothing to handle, so events of this window don't spill
        // into the next measurement.
        while (runOnce(0) == Pass::Handled) {
        }
    }
    void paint() {
        // Waits for at least one more draw than before the call. There is no other way out of the
        // loop, so call it only when the list has a reason to repaint, such as show or a scroll to
        // other rows.
        for (const int before = list->drawn; list->drawn == before;) runOnce(1);
    }

    // Declared before list, which is built from it and reads its rows, and therefore destroyed
    // after it.
    Files files;
    Ref<List> list = makeRef<List>(files);
    Ref<Window> window = makeRef<Window>(Rect{0, 0, 800, 700}, Window::Titled);
};

void rowsInserted(benchmark::State& state) {
    // App comes before the fixture, so it is still there when the destructor of Fixture runs the
    // loop.
    const App app("bench");
    Fixture all;
    for (auto _ : state) all.list->reload();
}

void selectedRowsReloaded(benchmark::State& state) {
    const App app("bench");
    Fixture all;
    std::vector<int> rows(kRows);
    // Selects rows 0 to 9999, so reload has to deal with a selection of the whole list.
    std::iota(rows.begin(), rows.end(), 0);
    all.list->select(rows, false);
    for (auto _ : state) all.list->reload();
}

void everySecondRowRemoved(benchmark::State& state) {
    const App app("bench");
    Fixture all;
    for (auto _ : state) {
        // Removes the rows of names 0, 2, 4 and so on, 5000 in all. Their places shift with each
        // removal, so indexOf looks up the current one: once name 0 is gone, name 2 is at 1, not
        // 2. names itself stays whole, and the reload below brings the rows back for the next
        // pass. Both the lookups and the reload are timed.
        for (size_t i = 0; i < kRows; i += 2) all.list->removed(nullptr, all.list->indexOf(&all.files.names[i]));
        all.list->reload();
    }
}

void firstShown(benchmark::State& state) {
    const App app("bench");
    for (auto _ : state) {
        // Building and closing the window are left out. The time runs from show to the first
        // finished draw of the list.
        state.PauseTiming();
        auto all = std::make_unique<Fixture>();
        state.ResumeTiming();
        all->window->show();
        all->paint();
        state.PauseTiming();
        all.reset();
        state.ResumeTiming();
    }
}

void scrolledToOtherRows(benchmark::State& state) {
    const App app("bench");
    Fixture all;
    all.window->show();
    int row = 0;
    for (auto _ : state) {
        // A jump of 997 rows can't stay within a window 700 high, so each pass paints other rows.
        // 997 and 10,000 have no common factor, so all rows have their turn before one repeats:
        // 9970 is followed by 967.
        all.list->scrollToRow(row = (row + 997) % kRows);
        all.paint();
    }
}

BENCHMARK(rowsInserted)->Unit(benchmark::kMillisecond);
BENCHMARK(selectedRowsReloaded)->Unit(benchmark::kMillisecond);
BENCHMARK(everySecondRowRemoved)->Unit(benchmark::kMillisecond);
BENCHMARK(firstShown)->Unit(benchmark::kMillisecond);
BENCHMARK(scrolledToOtherRows)->Unit(benchmark::kMillisecond);

}  // namespace
