// The editor's toolbar, painted whole: 27 buttons on a wide screen.
#include <benchmark/benchmark.h>

#include "controls/toolbar/tabbed_toolbar.h"
#include "gui/windows/window.h"
#include "platform/loop.h"

static void PaintToolBar(benchmark::State& state) {
    // The last argument keeps a platform that the caller has already set. This must come before
    // the application is created, which picks the platform.
    setenv("QT_QPA_PLATFORM", "offscreen", 0);
    const platform::App app("bench");
    std::vector<LToolBar::ToolBarItem> items(27, {LToolBar::Button, 1, 312, "Новый проект", "Создать новый проект"});
    // Items 0, 5, 10, 15, 20 and 25 become drop-down buttons, six of the 27.
    for (size_t i = 0; i < items.size(); i += 5) items[i].kind = LToolBar::DropDownButton;
    const std::vector<LToolBar::Tab> tabs(6, {2350, "Главная", items});
    LWindow window;
    LTabbedToolBar bar;
    window.CreateNativeWindow({3000, 200}, platform::Window::Titled);
    bar.InitTabs(window, 2000, tabs);
    window.SetControlRect(2000, {0, 0, 3000, bar.GetNaturalHeight()});
    window.ShowModeless(nullptr, LPlacement::AsItIs);
    while (platform::runOnce(0.05) == platform::Pass::Handled) {
    }
    for (auto _ : state) {
        // Marks the whole bar as outdated, so that RedrawNow has all of it to paint in each pass.
        bar.Invalidate();
        bar.RedrawNow();
    }
    window.DestroyWindow();
}
BENCHMARK(PaintToolBar)->Unit(benchmark::kMicrosecond);
