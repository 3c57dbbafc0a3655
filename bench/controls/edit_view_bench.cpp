/*
 * Measures a text view that holds a long styled text: reading and writing it as RTF, putting in a
 * letter, and asking for the style of a selection. Each benchmark creates the application first
 * and then a Window, whose constructor fills the view and handles the pending events before any
 * timing starts. The window also asks for the selection's style whenever its controls are updated,
 * so that cost is part of the edits that cause an update.
 */
#include <benchmark/benchmark.h>

#include "controls/text/edit_view.h"
#include "gui/windows/window.h"
#include "platform/clipboard.h"
#include "platform/loop.h"
#include "platform/text.h"

namespace {

constexpr int kText = 1;

// A view with 100 KB of text and a bold word in every line, beside buttons for the selection's style.
struct Window : LWindow {
    Window() {
        CreateNativeWindow({600, 400}, platform::Window::Titled);
        ShowModeless(nullptr, LPlacement::AsItIs);
        CreateEditView(kText, {}, {0, 0, 600, 400});
        LEditView& view = *GetEditView(kText);
        std::string text;
        while (text.size() < 100'000) text += "Строка с одним жирным словом и несколькими другими\n";
        view.SetText(text);
        for (int line = 0; line < view.GetLineCount(); ++line)
            view.setStyle({view.lineStart(line) + 14, 6}, platform::TextView::Bold, {.bold = true});
        // Handles events until a pass finds none within 0.05 s, so work left over from the setup
        // doesn't fall into the first measurement.
        while (platform::runOnce(0.05) == platform::Pass::Handled) {
        }
    }
    // The view is missing until CreateEditView has run, hence the check for null.
    void UpdateControls() override {
        if (LEditView* view = GetEditView(kText)) benchmark::DoNotOptimize(view->GetSelectionStyle());
    }
};

}  // namespace

static void BM_ReadRtf(benchmark::State& state) {
    const platform::App app("bench");
    Window window;
    LEditView& view = *window.GetEditView(kText);
    const std::string rtf = view.GetRtfText();
    for (auto _ : state) view.SetRtfText(rtf);
}
BENCHMARK(BM_ReadRtf)->Unit(benchmark::kMillisecond);

static void BM_WriteRtf(benchmark::State& state) {
    const platform::App app("bench");
    Window window;
    for (auto _ : state) benchmark::DoNotOptimize(window.GetEditView(kText)->GetRtfText());
}
BENCHMARK(BM_WriteRtf)->Unit(benchmark::kMillisecond);

static void BM_TypedLetter(benchmark::State& state) {
    const platform::App app("bench");
    Window window;
    LEditView& view = *window.GetEditView(kText);
    platform::setClipboardText("я");
    for (auto _ : state) {
        // An empty selection in the middle leaves half of the text behind the new letter. The text
        // grows by one letter per pass, and displayNow brings the painting into the measured time.
        view.select({view.length() / 2, 0});
        view.paste();
        view.displayNow();
    }
}
BENCHMARK(BM_TypedLetter)->Unit(benchmark::kMillisecond);

// The worst case: all of the text is selected.
static void BM_SelectionStyle(benchmark::State& state) {
    const platform::App app("bench");
    Window window;
    LEditView& view = *window.GetEditView(kText);
    view.select({0, view.length()});
    for (auto _ : state) benchmark::DoNotOptimize(view.GetSelectionStyle());
}
BENCHMARK(BM_SelectionStyle)->Unit(benchmark::kMillisecond);
