// The kernels at 1920 x 1080, compared with copying the same bytes. Run it with and without `taskset -c 1` to see how
// much the other cores help.
#include <cstring>
#include <functional>

#include "bench/imaging/compare.h"
#include "imaging/kernels/blend.h"
#include "imaging/kernels/border.h"
#include "imaging/kernels/box_blur.h"
#include "imaging/kernels/color.h"
#include "imaging/kernels/color_key.h"
#include "imaging/kernels/curves.h"
#include "imaging/kernels/denoise.h"
#include "imaging/kernels/gaussian.h"
#include "imaging/kernels/mix.h"
#include "imaging/kernels/neighbours.h"
#include "imaging/kernels/remap.h"
#include "imaging/kernels/tile_relief.h"

namespace {

// At namespace scope because the kernels in the table are lambdas that capture nothing and still
// need a task.
LPlainTaskContext task;

// Measures one kernel from the table. The kernel gets an image to change and an untouched source
// of the same format, and may use either or both as its input.
void Run(benchmark::State& state, const std::function<void(LImageBuffer&, const LImageBuffer&)>& kernel) {
    LImageBuffer source(PixelBGRA32, 1920, 1080), image(source.GetFormat()), copy(source.GetFormat());
    // An opaque pattern with changing colours, so that kernels don't meet large even areas. At x =
    // 64, y = 64 the product gives 64 * 0x010203 = 0x4080C0, and the XOR with 0x400 makes it
    // 0xFF4084C0. The largest product is 32353 * 0x010203, which still fits in an int.
    for (int y = 0; y < 1080; ++y)
        for (int x = 0; x < 1920; ++x)
            source.Row<uint32_t>(y)[x] = 0xFF000000 | static_cast<uint32_t>((x * y >> 6) * 0x010203 ^ x << 4);
    // Done once, not before each run. A kernel that ignores `source` therefore works on its own
    // previous result from the second run on, and its timing includes no copy.
    image.CopyPixels(source);
    Compare(
        state, [&] { kernel(image, source); },
        [&] { std::memcpy(copy.Row(0), source.Row(0), source.GetFormat().GetByteSize()); });
}

// One entry for each benchmark. A lambda that leaves its second parameter unnamed works in place,
// the others read `source`. This table must stay above `registered`: globals of one source file
// are initialised in the order of their definitions, and `registered` reads the entries.
const struct {
    const char* name;
    std::function<void(LImageBuffer&, const LImageBuffer&)> kernel;
} kernels[] = {
    {"Overlay",
     [](LImageBuffer& image, const LImageBuffer& source) { BlendImages(LBlendMode::Overlay, image, source); }},
    {"Gaussian", [](LImageBuffer& image,
                    const LImageBuffer& source) { FilterGaussian32(task, image, source, LGaussianKernel(-10)); }},
    {"BoxBlur", [](LImageBuffer& image, const LImageBuffer&) { BoxBlur(task, image, 10); }},
    {"Invert", [](LImageBuffer& image, const LImageBuffer&) { InvertImage(task, image, 1); }},
    {"AutoLevels", [](LImageBuffer& image, const LImageBuffer&) { AutoLevelsImage(task, image); }},
    {"Hue", [](LImageBuffer& image, const LImageBuffer&) { LColorMatrix::ForHue(70).Apply(task, image); }},
    {"Sepia", [](LImageBuffer& image, const LImageBuffer&) { SepiaImage(task, image, 0.5); }},
    {"Grey", [](LImageBuffer& image, const LImageBuffer&) { FilterGrayscaleMix(task, image, 0.5); }},
    {"TwoTone", [](LImageBuffer& image, const LImageBuffer&) { TwoToneImage(task, image, 99, {}, {}); }},
    {"ColorKey",
     [](LImageBuffer& image, const LImageBuffer&) {
         ChromaKeyImage(task, image, {{0, 255, 0}, 20, 50});
     }},
    {"Circle",
     [](LImageBuffer& image, const LImageBuffer&) {
         LBorderMask{{}, LBorderShape::Circle}.Apply(task, image);
     }},
    {"Vignette",
     [](LImageBuffer& image, const LImageBuffer&) {
         VignetteImage(task, image, {{}, 0.3, 0.5});
     }},
    {"Mix", [](LImageBuffer& image, const LImageBuffer& source) { MixImages(image, image, source, 0.4); }},
    {"Pixelate", [](LImageBuffer& image, const LImageBuffer& source) { Pixelate(image, source, 30); }},
    {"FishEye",
     [](LImageBuffer& image, const LImageBuffer& source) {
         LLensDistortion{1, 1}.Apply(image, source);
     }},
    {"Panorama",
     [](LImageBuffer& image, const LImageBuffer& source) {
         MapPanoramaView(image, source, {30, 10});
     }},
    {"Edges", [](LImageBuffer& image, const LImageBuffer& source) { DetectEdges(image, source); }},
    {"OilPaint", [](LImageBuffer& image, const LImageBuffer&) { OilPaintImage(task, image, 5); }},
    {"Denoise",
     [](LImageBuffer& image, const LImageBuffer&) {
         DenoiseNonLocalMeans(task, image, {0.05f, 1});
     }},
    {"Tiles", [](LImageBuffer& image, const LImageBuffer&) { RenderTileRelief(task, image, {}); }},
};

// The table is only known at run time, so the BENCHMARK macro can't be used and the initialiser of
// this constant registers the entries. The value itself has no meaning.
const bool registered = [] {
    // With manual time, the reported time is what Compare sets for our kernel, without the
    // yardstick that runs in the same iteration. The number of iterations is fixed, so the
    // benchmark library doesn't choose it from those times.
    for (const auto& entry : kernels)
        benchmark::RegisterBenchmark(entry.name, Run, entry.kernel)->UseManualTime()->Iterations(30);
    return true;
}();

}  // namespace
