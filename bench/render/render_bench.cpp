// Frames of 1920 x 1080. Run it with QT_QPA_PLATFORM=offscreen; docs/performance.md has the figures.
#include <cmath>
#include <filesystem>
#include <random>

#include <benchmark/benchmark.h>

#include "imagecodecs/codecs.h"
#include "imaging/files/image_file.h"
#include "model/shape_object.h"
#include "model/source_object.h"
#include "model/text_object.h"
#include "platform/loop.h"
#include "project/project_file.h"
#include "render/manager_render.h"

namespace {

LPlainTaskContext task;
constexpr LSize kSize = {1920, 1080};

// Writes a BMP into the temporary directory and returns its path. The name is fixed, so each run
// replaces the photo of the last one.
std::string makePhoto() {
    RegisterImageCodecs();
    LImageBuffer image(PixelBGR24, 1920, 1080);
    // Here x counts bytes, three to a pixel. The cast keeps the sum modulo 256: the last byte of
    // the last row is 5759 / 8 + 1079 / 4 = 719 + 269 = 988, stored as 220.
    for (int y = 0; y < 1080; ++y)
        for (int x = 0; x < 1920 * 3; ++x) image.Row(y)[x] = static_cast<uint8_t>(x / 8 + y / 4);
    const std::string path = std::filesystem::temp_directory_path() / "render_bench.bmp";
    (void)SaveImageFile(image, path);  // fails only if there is no disk space
    return path;
}

double timeOf(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
}

// Renders one frame per iteration and walks through the composition's time, which has to last
// longer than 0 ms because of the remainder below. The results are counters: the best frame by
// wall clock and by CPU time, the main thread's average, and the rate.
void renderFrames(benchmark::State& state, const MVSourceComposition& composition, LSize size = kSize) {
    // Once a large block has been freed, the allocator keeps memory for later frames, as it does in the editor.
    benchmark::DoNotOptimize(std::vector<char>(16 << 20).data());
    MVManagerRender render;
    render.SetEffectThreads(false);  // every frame is finished
    const MVMatrix view = GetUnitsToPixels(size, composition.GetAspect());
    LImageBuffer frame;
    int64_t time = 0;
    const double start = timeOf(CLOCK_THREAD_CPUTIME_ID);
    double best = HUGE_VAL, bestCpu = HUGE_VAL;
    for (auto _ : state) {
        // The process clock adds up the time of all threads, so best_cpu_ms can exceed best_ms:
        // four threads busy for 5 ms make 20 ms of CPU time.
        const double began = timeOf(CLOCK_MONOTONIC), beganCpu = timeOf(CLOCK_PROCESS_CPUTIME_ID);
        if (!render.RenderFrame(task, composition, time, view, size, frame)) state.SkipWithError("no frame");
        best = std::min(best, timeOf(CLOCK_MONOTONIC) - began);
        bestCpu = std::min(bestCpu, timeOf(CLOCK_PROCESS_CPUTIME_ID) - beganCpu);
        // Steps of 33 ms give about 30 frames a second. With a duration of 5000 the frame at 4983
        // is followed by the one at 16, so the second pass renders times that the first one did
        // not.
        time = (time + 33) % composition.duration;
    }
    // The best frame is the one that other programs disturbed least.
    state.counters["best_ms"] = best * 1e3;
    state.counters["best_cpu_ms"] = bestCpu * 1e3;
    // The main thread's share limits the speed on any number of cores.
    state.counters["main_ms"] =
        (timeOf(CLOCK_THREAD_CPUTIME_ID) - start) * 1e3 / static_cast<double>(state.iterations());
    // A rate counter is divided by the measured time, which configure sets to wall time, so this
    // is an average and includes the slow frames that best_ms leaves out.
    state.counters["fps"] = benchmark::Counter(static_cast<double>(state.iterations()), benchmark::Counter::kIsRate);
}

// Subtracting 1 makes the smallest random number, which is 1, give exactly low. The generator
// starts from its fixed default seed and runs on from one benchmark to the next, so a scene
// depends on how many numbers were drawn before it.
double between(double low, double high) {
    static std::minstd_rand random;
    return low + (high - low) * static_cast<double>(random() - 1) / static_cast<double>(random.max());
}

// Each object flies over the composition once, and turns.
void letFly(MVObject& object) {
    MVTransform& transform = object.GetTransform();
    // A braced list is evaluated from left to right, so the random numbers go to x and y in a
    // fixed order.
    transform.GetPosition().SetKeyAtTime({between(-0.8, 0.8), between(-0.45, 0.45)}, 0);
    transform.GetPosition().SetKeyAtTime({between(-0.8, 0.8), between(-0.45, 0.45)}, 5000);
    transform.GetRotation().SetKeyAtTime(between(0, 360), 0);
    transform.GetRotation().SetKeyAtTime(between(0, 360), 5000);
}

// Ellipses and rectangles with gradients, 80 % opaque. The arguments are their number, the width of the largest one in
// pixels, and the width of the frame.
void shapes(benchmark::State& state) {
    // A unit is 1080 pixels here, so 90 becomes 0.083 and 900 becomes 0.833. The divisor stays the
    // same for wider frames: the scene doesn't grow with them, only the view does.
    const double widest = static_cast<double>(state.range(1)) / 1080;
    MVSourceComposition composition("Сцена", {16, 9});
    for (int i = 0; i < state.range(0); ++i) {
        auto& shape = composition.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        const double width = widest * between(0.15, 1), height = widest * 0.67 * between(0.2, 1);
        if (i % 2) {
            shape.GetVertexPath().SetEllipse({}, width / 2, height / 2);
        } else {
            shape.GetVertexPath().SetRectangle(-width / 2, -height / 2, width, height);
        }
        shape.fillKind = MVObjectShape::Gradient;
        const MVColor from = {between(0, 1), between(0, 1), between(0, 1)}, to = {between(0, 1), between(0, 1), 1};
        shape.GetGradient().constant.stops = {{from, 0}, {to, 1}};
        shape.GetTransform().GetOpacity().constant = 0.8;
        letFly(shape);
    }
    const auto frameWidth = static_cast<int32_t>(state.range(2));
    // The multiplication comes first: 3840 * 9 / 16 is 2160, while 9 / 16 alone would be 0 in
    // whole numbers.
    renderFrames(state, composition, {frameWidth, frameWidth * 9 / 16});
}

// 2,000 curves of 10 to 90 pixels.
void strokes(benchmark::State& state) {
    MVSourceComposition composition("Сцена", {16, 9});
    for (int i = 0; i < 2000; ++i) {
        auto& shape = composition.AppendChild(std::make_unique<MVObjectShape>("Линия"));
        const auto place = [] { return MVPoint{between(-0.04, 0.04), between(-0.04, 0.04)}; };
        shape.GetVertexPath().constant = {{place(), place(), place()}, {place(), place(), place()}};
        shape.GetVertexPath().openPath = true;
        shape.fillKind = MVObjectShape::None;
        shape.GetStrokeWidth().constant = between(0.001, 0.005);
        shape.GetStrokeColor().constant = {between(0, 1), between(0, 1), between(0, 1)};
        letFly(shape);
    }
    renderFrames(state, composition);
}

// SAMPLES has to be a string literal from the build, since it is joined to the slash at compile
// time. The scene rendered is the project's active composition, so a sample must have one.
void sample(benchmark::State& state, const std::string& name) {
    const platform::App app("render_bench");
    RegisterImageCodecs();
    MVProject project;
    if (LoadProject(task, SAMPLES "/" + name + ".apj", project) != LResult::Done) {
        state.SkipWithError("no sample");
        return;
    }
    renderFrames(state, *project.GetActiveComposition());
}

// 20 large, half transparent shapes that turn.
void gradients(benchmark::State& state) {
    MVSourceComposition composition("Сцена", {16, 9});
    for (int i = 0; i < 20; ++i) {
        auto& shape = composition.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        shape.GetVertexPath().SetEllipse({}, 0.6, 0.4);
        shape.fillKind = MVObjectShape::Gradient;
        // Runs from 0 to 0.95, which spreads the colours and moves the centres from (-0.5, -0.2)
        // to (0.45, 0.18).
        const double part = i / 20.0;
        shape.GetGradient().constant.stops = {{{part, 0.5, 1}, 0}, {{1, part, 0.2}, 1}};
        shape.GetGradient().constant.type = i % 2;
        MVTransform& transform = shape.GetTransform();
        transform.GetPosition().constant = {part - 0.5, part * 0.4 - 0.2};
        transform.GetOpacity().constant = 0.5;
        transform.GetRotation().SetKeyAtTime(0, 0);
        transform.GetRotation().SetKeyAtTime(360, 5000);
    }
    renderFrames(state, composition);
}

// 20 objects that move: texts, photos, masks, two of them blended.
void mixed(benchmark::State& state) {
    const platform::App app("render_bench");
    const std::string photo = makePhoto();
    MVSourceComposition composition("Сцена", {16, 9});
    // Of every four objects one is a text, one a photo and two are ellipses. Each is inserted at
    // index 0, before those already in the list.
    for (int i = 0; i < 20; ++i) {
        MVObject* object;
        if (i % 4 == 0) {
            auto text = std::make_unique<MVObjectText>("Текст");
            text->GetText().constant.SetText("Двадцать предметов\nв одной сцене");
            text->font.size = 12;
            object = &composition.InsertChild(0, std::move(text));
        } else if (i % 4 == 1) {
            object = &composition.InsertChild(
                0, std::make_unique<MVObjectImage>(MVImageSource(photo, LImageFormat(PixelBGRA32, 1920, 1080))));
            object->GetTransform().GetScale().constant = {0.7, 0.7};
        } else {
            auto shape = std::make_unique<MVObjectShape>("Фигура");
            shape->GetVertexPath().SetEllipse({}, 0.3, 0.25);
            object = &composition.InsertChild(0, std::move(shape));
        }
        // Objects 3, 8, 13 and 18 get a mask: two ellipses, a text and a photo. The feather is 1
        // for the odd ones, 3 and 13, and 0 for the others.
        if (i % 5 == 3)
            object->GetMasks()
                .AppendChild(MVMask::CreateRectangular({-0.2, -0.2, 0.2, 0.2}, "Маска"))
                .GetFeather()
                .constant = i % 2;
        if (i == 9) object->blendMode = static_cast<int32_t>(LBlendMode::Multiply);
        if (i == 14) object->blendMode = static_cast<int32_t>(LBlendMode::Screen);
        MVTransform& transform = object->GetTransform();
        transform.GetOpacity().constant = 0.8;
        // Object 0 goes from -0.7 to 0.7 and object 19 from 0.63 to -0.63, so the paths cross in
        // the middle of the frame.
        transform.GetPosition().SetKeyAtTime({i * 0.07 - 0.7, -0.3}, 0);
        transform.GetPosition().SetKeyAtTime({0.7 - i * 0.07, 0.3}, 5000);
        transform.GetRotation().constant = i * 3;
    }
    renderFrames(state, composition);
}

// A page of text that moves, with a stroke or without.
void text(benchmark::State& state) {
    const platform::App app("render_bench");
    MVSourceComposition composition("Сцена", {16, 9});
    auto& text = composition.AppendChild(std::make_unique<MVObjectText>("Текст"));
    std::string lines;
    for (int i = 0; i < 20; ++i) lines += "Съешь же ещё этих мягких французских булок, да выпей чаю\n";
    text.GetText().constant.SetText(lines);
    text.font.size = 4;
    text.GetStrokeWidth().constant = state.range(0) * 0.1;
    text.GetTransform().GetPosition().SetKeyAtTime({-0.8, 0}, 0);
    text.GetTransform().GetPosition().SetKeyAtTime({-0.8, -0.5}, 5000);
    renderFrames(state, composition);
}

// The argument is the number of objects. Only ten of them are visible.
void hidden(benchmark::State& state) {
    MVSourceComposition composition("Сцена", {16, 9});
    for (int i = 0; i < state.range(0); ++i) {
        auto& shape = composition.AppendChild(std::make_unique<MVObjectShape>("Фигура"));
        // 2 by 1 units cover a 16:9 frame, which is 1.78 by 1. The first nine objects become
        // ellipses instead, so object 9 is the first to fill the frame, and it hides those after
        // it.
        shape.GetVertexPath().SetRectangle(-1, -0.5, 2, 1);
        if (i < 9) shape.GetVertexPath().SetEllipse({}, 0.1 * i, 0.1);
        shape.GetTransform().GetPosition().SetKeyAtTime({}, 0);
    }
    renderFrames(state, composition);
}

void fromMemory(benchmark::State& state) {
    MVSourceComposition composition("Сцена", {16, 9});
    MVManagerRender render;
    render.SetEffectThreads(false);
    const MVMatrix view = GetUnitsToPixels(kSize, composition.GetAspect());
    // Renders the hundred times once before the measurement, so the loop below asks for previews
    // that have been made already. It has to stay within the same hundred times and the same view.
    for (int64_t time = 0; time < 100; ++time) render.RenderPreview(task, composition, time, view, kSize);
    int64_t time = 0;
    for (auto _ : state) benchmark::DoNotOptimize(render.RenderPreview(task, composition, ++time % 100, view, kSize));
}

// MeasureProcessCPUTime counts the work of all threads, not just the main one, and UseRealTime
// makes wall time decide the number of iterations and the rates.
void configure(benchmark::internal::Benchmark* bench) {
    bench->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);
}

// The second set is the base: the third has ten times as many shapes, and the fourth four times as
// many pixels.
BENCHMARK(shapes)
    ->Args({20, 900, 1920})
    ->Args({2000, 90, 1920})
    ->Args({20'000, 90, 1920})
    ->Args({2000, 90, 3840})
    ->Apply(configure);
BENCHMARK(strokes)->Apply(configure);
BENCHMARK_CAPTURE(sample, northern_lights, "northern_lights")->Apply(configure);
BENCHMARK_CAPTURE(sample, year_in_numbers, "year_in_numbers")->Apply(configure);
BENCHMARK_CAPTURE(sample, dance, "dance")->Apply(configure);
BENCHMARK_CAPTURE(sample, good_morning, "good_morning")->Apply(configure);
BENCHMARK_CAPTURE(sample, meeting, "meeting")->Apply(configure);
BENCHMARK(gradients)->Apply(configure);
BENCHMARK(mixed)->Apply(configure);
BENCHMARK(text)->Arg(0)->Arg(1)->Apply(configure);
BENCHMARK(hidden)->Arg(10)->Arg(1000)->Apply(configure);
BENCHMARK(fromMemory)->Unit(benchmark::kMicrosecond);

}  // namespace
