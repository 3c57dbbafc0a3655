// A move of the mouse in a fast stroke with the widest brush of the sketch window.
#include <benchmark/benchmark.h>

#include "canvas/sketch/sketch_canvas.h"
#include "gui/windows/window.h"
#include "platform/loop.h"

namespace {

struct Canvas : LSketchCanvas {
    using LSketchCanvas::LSketchCanvas;
    using LSketchCanvas::OnLButtonDown;
    using LSketchCanvas::OnMouseMove;
};

void sketch(benchmark::State& state) {
    const platform::App app("sketch_bench");
    LWindow window;
    Canvas canvas(16.0 / 9);
    window.CreateNativeWindow({1600, 900}, platform::Window::Titled);
    canvas.Attach(window, 1);
    window.SetControlRect(1, {0, 0, 1600, 900});
    canvas.SetBrush({.tool = static_cast<LSketchBrush::Tool>(state.range(0)), .size = 100, .smoothing = 2});
    canvas.OnLButtonDown({800, 450});
    int step = 0;
    for (auto _ : state) {
        canvas.OnMouseMove(
            {200.0 + ++step * 170 % 1200, 200.0 + step * 60 % 500});  // at least 180 points away from the last place
    }
    canvas.DetachView();
    window.DestroyWindow();
}
BENCHMARK(sketch)->Arg(LSketchBrush::Pencil)->Arg(LSketchBrush::Eraser)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
