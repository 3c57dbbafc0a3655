// Long lists in a window. Run it with QT_QPA_PLATFORM=offscreen.
#include <algorithm>
#include <random>

#include <benchmark/benchmark.h>

#include "controls/lists/list_view.h"
#include "corelib/text/format.h"
#include "corelib/text/strings.h"
#include "gui/windows/window.h"
#include "platform/loop.h"

namespace {

constexpr int kList = 1, kRows = 10000;

struct FilesWindow : LWindow {
    FilesWindow() {
        CreateNativeWindow({800, 600}, platform::Window::Titled);
        ShowModeless(nullptr, LPlacement::AsItIs);
        for (int i = 0; i < kRows; ++i) names.push_back(FormatString("Запись экрана %d.mp4", i));
        // The fixed seed gives the same generated order in each run of the program, so results can
        // be compared.
        std::shuffle(names.begin(), names.end(), std::mt19937(1));
        // Lets the events of the new window run out before anything is timed.
        while (platform::runOnce(0.05) == platform::Pass::Handled) {
        }
    }
    void Build() override {
        CreateListView(kList, {{.title = "Имя", .stretches = true}, {.title = "Тип"}, {.title = "Длительность"}}, {},
                       {0, 0, 800, 600});
    }
    void Fill() {
        for (const std::string& name : names) AddListViewRow(kList, {name, "Видео", "00:12:41"}, 1);
        GetSelectedListRows(kList);  // inserts the rows now, as any question about them does
    }
    std::vector<std::string> names;
};

}  // namespace

static void BM_RowsInserted(benchmark::State& state) {
    const platform::App app("bench");
    FilesWindow window;
    for (auto _ : state) {
        window.Fill();
        state.PauseTiming();
        // Empties the list while the timer is paused, so each pass inserts into an empty list.
        window.DeleteAllListViewRows(kList);
        state.ResumeTiming();
    }
}
BENCHMARK(BM_RowsInserted)->Unit(benchmark::kMillisecond);

static void BM_RowsSorted(benchmark::State& state) {
    const platform::App app("bench");
    FilesWindow window;
    window.Fill();
    window.SelectAllListViewRows(kList);
    LListView& list = *window.GetListView(kList);
    // With 0 the list keeps its own comparison. With 1 numbers within the names count as numbers,
    // so "Запись экрана 2.mp4" comes before "Запись экрана 10.mp4".
    if (state.range(0)) {
        list.compare = [](const LListItem& a, const LListItem& b, int column) {
            return NaturalCompare(a.Text(column), b.Text(column));
        };
    }
    std::mt19937 random(1);
    for (auto _ : state) {
        state.PauseTiming();
        // Without new names, each pass after the first would sort a list already in order. Names
        // are drawn with repetition, so the sort also meets equal ones.
        for (int row = 0; row < kRows; ++row) list.GetRow(row)->texts[0] = window.names[random() % kRows];
        state.ResumeTiming();
        list.SortRows(0);
    }
}
BENCHMARK(BM_RowsSorted)->ArgName("natural")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

static void BM_EverySecondRowDeleted(benchmark::State& state) {
    const platform::App app("bench");
    FilesWindow window;
    for (auto _ : state) {
        state.PauseTiming();
        // Removes the 5000 rows that the previous pass has left, so each pass starts with the full
        // list.
        window.DeleteAllListViewRows(kList);
        window.Fill();
        state.ResumeTiming();
        // Each deletion moves the later rows up by one, so `row` meets every second original row:
        // after row 0 is gone, row 1 is the original row 2, then row 2 is the original row 4.
        for (int row = 0; row < kRows / 2; ++row) window.DeleteListViewRow(kList, row);
    }
}
BENCHMARK(BM_EverySecondRowDeleted)->Unit(benchmark::kMillisecond);
