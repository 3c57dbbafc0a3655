/*
 * Measures how long a table takes to place the 100 controls of a dialog. FillDialog refers to
 * controls by id, counting 2 groups * 25 rows * 2 = 100, and LayOutDialog adds views with the same
 * ids, 1 to 100, to the window.
 */
#include <benchmark/benchmark.h>

#include "gui/layout/layout.h"
#include "gui/units.h"
#include "gui/windows/window.h"
#include "platform/loop.h"

namespace {

// A dialog of 100 controls: two groups side by side, each of 25 labels with a field beside them.
void FillDialog(LGUILayoutTable& table) {
    int id = 1;
    table.NewRow();
    for (int group = 0; group < 2; ++group) {
        LGUILayoutTable& rows = table.AddTable();
        for (int row = 0; row < 25; ++row) {
            rows.NewRow();
            rows.AddLayoutItemsWithGaps({{id, {60, kCellHeight, 0, 0}}, {id + 1, {100, UnitY(1.23), 100, 0}}});
            id += 2;
        }
    }
    table.AddDialogButtons({});
}

void LayOutDialog(benchmark::State& state) {
    // Must come before the App is made. The 0 keeps a platform that the environment already names.
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    const platform::App app("bench");
    LWindow window;
    window.CreateNativeWindow({800, 700}, platform::Window::Titled);
    for (int id = 1; id <= 100; ++id) window.AddControl(id, platform::makeRef<platform::View>());
    LGUILayoutTable table(&window);
    FillDialog(table);
    window.ShowModeless(nullptr, LPlacement::OnScreen);
    double width = 800;
    for (auto _ : state) {
        // Alternates between 900 and 800, so no pass repeats the width of the one before.
        width = width == 800 ? 900 : 800;
        table.Place({0, 0, width, 700});
    }
    window.DestroyWindow();
}

}  // namespace

BENCHMARK(LayOutDialog)->Unit(benchmark::kMicrosecond);
