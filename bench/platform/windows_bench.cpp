// The cost of the event loop, and the time until a window full of controls appears. Run it with
// QT_QPA_PLATFORM=offscreen.
#include <benchmark/benchmark.h>

#include "platform/controls.h"
#include "platform/loop.h"
#include "platform/paint.h"
#include "platform/textcontrols.h"
#include "platform/window.h"

using namespace platform;

namespace {

// Tells windowWith200Controls that the whole window has been painted. It draws nothing itself.
struct LastOne : View {  // painted last, since it lies above all other views
    using View::View;
    void draw(Painter&, Rect) override { drawn = true; }
    bool drawn = false;
};

// Makes a control with its usual content. Kinds 0 to 8 are listed, and any other number gives a
// text field, so each call returns a control.
Ref<Control> controlOf(int kind) {
    const auto button = [](Button::Shape shape, const char* title) {
        const auto made = makeRef<Button>(Rect(), shape);
        made->setTitle(title);
        return made;
    };
    switch (kind) {
        case 0: return makeRef<Label>(Rect(), "Положение:");
        case 1: return button(Button::Push, "Применить");
        case 2: return button(Button::CheckBox, "Показывать");
        case 3: return button(Button::Radio, "По центру");
        case 4: return button(Button::Flat, "Свойства");
        case 5: return makeRef<Slider>();
        case 6: return makeRef<ProgressBar>();
        case 7: return makeRef<Stepper>();
        case 8: {
            const auto list = makeRef<PullDown>();
            list->menu = makeRef<Menu>();
            list->menu->items.push_back(makeRef<MenuItem>());
            list->menu->items[0]->title = "Плавно";
            // The choice is one of the menu's own items, so the menu has to be filled before it.
            list->choose(list->menu->items[0].get());
            return list;
        }
        default: {
            const auto field = makeRef<TextField>();
            field->setText("100");
            return field;
        }
    }
}

void emptyPass(benchmark::State& state) {
    const App app("bench");
    // Lets the events of the start run out, so that the passes measured below find an idle loop.
    while (runOnce(0.01) == Pass::Handled) {
    }
    for (auto _ : state) runOnce(0);
}

void postedCall(benchmark::State& state) {
    const App app("bench");
    for (auto _ : state) {
        post([] {});
        // Each posted call is followed by a pass, so that calls don't pile up. The time covers
        // both posting and running.
        runOnce(0);
    }
}

void windowWith200Controls(benchmark::State& state) {
    const App app("bench");
    for (auto _ : state) {
        const auto window = makeRef<Window>(Rect{0, 0, 1000, 600}, Window::Titled);
        const auto content = makeRef<View>();
        for (int i = 0; i < 200; ++i) {
            // i % 10 gives both the kind and the column, so each kind fills a column of 20.
            // Control 137 is of kind 7, at x = 700 and y = 13 * 30 = 390. i / 10 must stay a
            // division of integers, or the rows would turn into a slope. The grid fills the 1000 x
            // 600 of the window exactly.
            const Ref<Control> control = controlOf(i % 10);
            control->setFrame({i % 10 * 100.0, i / 10 * 30.0, 90, 24});
            content->insert(control);
        }
        const auto last = makeRef<LastOne>(Rect{0, 0, 1000, 600});
        // Inserted after the controls to lie on top, and as large as the window, so that painting
        // the window reaches it.
        content->insert(last);
        window->setContent(content);
        // The loop below runs until the topmost view is drawn, so the time covers making the
        // controls, showing the window and its first painting.
        window->show();
        while (!last->drawn) runOnce(1);
        // Closing is not timed, nor are the events it leaves, which are handled here so that the
        // next window starts with an idle loop.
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
