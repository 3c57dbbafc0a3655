// Typing in the middle of a long text. Run it with QT_QPA_PLATFORM=offscreen.
#include <benchmark/benchmark.h>

#include "platform/loop.h"
#include "platform/textcontrols.h"
#include "platform/window.h"

using namespace platform;

namespace {

// Types into a text of 100 KB. The argument is the number of its paragraphs; every second word is bold.
void typedLetter(benchmark::State& state) {
    const App app("bench");
    const auto window = makeRef<Window>(Rect{0, 0, 500, 400}, Window::Titled);
    const auto view = makeRef<TextView>();
    window->setContent(view);

    constexpr int kBytes = 100'000;
    const std::string word = "слово ";  // 6 letters, 11 bytes
    const int words = kBytes / 11, paragraph = words / static_cast<int>(state.range(0));
    std::string text;
    for (int i = 1; i <= words; ++i) text += i % paragraph ? word : "конец\n";
    view->setText(text);
    for (int i = 0; i < words; i += 2) view->setStyle({i * 6, 6}, TextView::Bold, {.bold = true});
    window->show();
    while (runOnce(0.05) == Pass::Handled) {
    }

    const int middle = view->length() / 2;
    for (auto _ : state) {
        view->replace({middle, 0}, "я");
        view->displayNow();
    }
    window->close();
}
BENCHMARK(typedLetter)->Arg(1000)->Arg(20)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
