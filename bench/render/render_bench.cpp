// Frames of 1920 x 1080. Run it with QT_QPA_PLATFORM=offscreen.
#include <benchmark/benchmark.h>

#include "model/shape_object.h"
#include "render/manager_render.h"

namespace {

LPlainTaskContext task;
constexpr LSize kSize = {1920, 1080};

void renderFrames(benchmark::State& state, const MVSourceComposition& scene) {
    MVManagerRender render;
    MVMatrix view;
    view.SetUnitsToPixels(kSize, scene.GetAspect());
    LImageBuffer frame;
    int64_t time = 0;
    for (auto _ : state) {
        if (!render.RenderFrame(task, scene, time, view, kSize, frame)) state.SkipWithError("no frame");
        time = (time + 33) % scene.duration;
    }
    state.counters["fps"] = benchmark::Counter(static_cast<double>(state.iterations()), benchmark::Counter::kIsRate);
}

// 20 large, half transparent shapes that turn.
void gradients(benchmark::State& state) {
    MVSourceComposition scene("Сцена", {16, 9});
    for (int i = 0; i < 20; ++i) {
        auto& shape = scene.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        shape.GetVertexPath().SetEllipse({}, 0.6, 0.4);
        shape.fillKind = MVObjectShape::Gradient;
        const double part = i / 20.0;
        shape.GetGradient().constant.stops = {{{part, 0.5, 1}, 0}, {{1, part, 0.2}, 1}};
        shape.GetGradient().constant.type = i % 2;
        MVTransform& transform = shape.GetTransform();
        transform.GetPosition().constant = {part - 0.5, part * 0.4 - 0.2};
        transform.GetOpacity().constant = 0.5;
        transform.GetRotation().SetKeyAtTime(0, 0);
        transform.GetRotation().SetKeyAtTime(360, 5000);
    }
    renderFrames(state, scene);
}

BENCHMARK(gradients)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
