// The canvas on a screen of 2560 x 1440 pixels. Run it with QT_QPA_PLATFORM=offscreen.
#include <benchmark/benchmark.h>

#include "canvas/canvas_display.h"
#include "gui/windows/window.h"
#include "model/shape_object.h"
#include "paint/image_painter.h"
#include "platform/loop.h"

namespace {

constexpr LSize kScreen = {2560, 1440};

struct Display : MVCanvasDisplay {
    using MVCanvasDisplay::MVCanvasDisplay;
    using MVCanvasDisplay::Paint;
};

// A scene of 30 shapes, painted as often as it can be, after whatever `change` does to it.
template <class Change>
void paint(benchmark::State& state, Change change) {
    const platform::App app("canvas_bench");
    MVEditorSession session;
    session.CreateProject();
    MVSourceComposition& scene = *session.GetScene();
    for (int i = 0; i < 30; ++i) {
        auto& shape = scene.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        shape.GetVertexPath().SetEllipse({i % 6 * 0.25 - 0.6, i / 6 * 0.2 - 0.4}, 0.15, 0.1);
        shape.GetFillColor().constant = {i / 30.0, 0.5, 0.8};
        shape.GetTransform().GetOpacity().constant = 0.8;
    }
    LWindow window;
    Display display(session);
    window.CreateNativeWindow({1.0 * kScreen.width, 1.0 * kScreen.height}, platform::Window::Titled);
    display.Attach(window, 1);
    window.SetControlRect(1, {0, 0, 1.0 * kScreen.width, 1.0 * kScreen.height});
    LImageBuffer screen(PixelBGRA32, kScreen.width, kScreen.height, LAlpha::Premultiplied);
    LImagePainter painter(screen);
    for (auto _ : state) {
        change(scene, display);
        display.Paint(painter.Context());
    }
    display.DetachView();
    window.DestroyWindow();
}

void edited(benchmark::State& state) {
    paint(state, [](MVSourceComposition& scene, Display& display) {
        static_cast<MVObject&>(*scene.GetChildren()[7]).GetTransform().GetPosition().constant.x += 0.001;
        display.Rerender();
    });
}

void panned(benchmark::State& state) {
    paint(state, [](MVSourceComposition& scene, Display&) { scene.viewOffset.x += 1; });
}

void unchanged(benchmark::State& state) {
    paint(state, [](MVSourceComposition&, Display&) {});
}

BENCHMARK(edited)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(panned)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(unchanged)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
