/*
 * Times Gaussian and box blurs of a 1920 x 1080 image by handing Compare two callables, the blur
 * at the benchmark's argument and a yardstick. Gaussian and Box take the same filter at a fixed 10
 * as the yardstick, so their ratio shows how the cost changes with the size.
 * GaussianAndImageMagick runs the `convert` program instead and passes the time of loading alone
 * as the idle time to subtract.
 */
#include <cstdlib>
#include <filesystem>

#include "bench/imaging/compare.h"
#include "imaging/kernels/box_blur.h"
#include "imaging/kernels/gaussian.h"

namespace {

void Gaussian(benchmark::State& state) {
    LImageBuffer image(PixelBGRA32, 1920, 1080), target(image.GetFormat()), other(image.GetFormat());
    image.Fill(0xFF336699);
    LPlainTaskContext task;
    // Both kernels are built before the measuring starts, so only the filtering counts.
    const LGaussianKernel kernel(-static_cast<double>(state.range(0))), yardstick(-10);
    Compare(
        state, [&] { FilterGaussian32(task, target, image, kernel); },
        [&] { FilterGaussian32(task, other, image, yardstick); });
}

// ImageMagick's time is the time of a run with the blur, minus one without.
void GaussianAndImageMagick(benchmark::State& state) {
    const auto file = std::filesystem::temp_directory_path() / "blur_bench.mpc";
    const auto run = [](const std::string& arguments) {
        if (std::system(("convert " + arguments).c_str()) != 0) std::abort();
    };
    run("-size 1920x1080 plasma: " + file.string());
    // The least of five runs is the one that other programs disturbed least, which matters because
    // it is subtracted from the best time of the blur.
    double alone = 1e9;
    for (int i = 0; i < 5; ++i) alone = std::min(alone, Seconds([&] { run(file.string() + " null:"); }));

    LImageBuffer image(PixelBGRA32, 1920, 1080), target(image.GetFormat());
    image.Fill(0xFF336699);
    LPlainTaskContext task;
    const auto radius = static_cast<double>(state.range(0));
    // ImageMagick takes a sigma, which is a third of our radius here: a radius of 10 gives
    // "0x3.333333".
    const std::string blur = " -blur 0x" + std::to_string(radius / 3) + " null:";
    // Here our kernel is built inside the measured call, since the other program has to build its
    // own as well.
    Compare(
        state, [&] { FilterGaussian32(task, target, image, LGaussianKernel(-radius)); },
        [&] { run(file.string() + blur); }, alone);
    std::filesystem::remove(file);
    std::filesystem::remove(file.parent_path() / "blur_bench.cache");
}

void Box(benchmark::State& state) {
    LImageBuffer source(PixelBGRA32, 1920, 1080), image(source.GetFormat());
    // The largest product, 1919 * 1079 = 2070601, fits in 24 bits, so it never reaches the alpha.
    for (int y = 0; y < 1080; ++y)  // without even parts, which take less time
        for (int x = 0; x < 1920; ++x) source.Row<uint32_t>(y)[x] = 0xFF000000 | static_cast<uint32_t>(x * y);
    LPlainTaskContext task;
    // BoxBlur works in place, so every run first restores the pixels. Both sides pay for this
    // copy.
    const auto blur = [&](double sigma) {
        image.CopyPixels(source);
        if (BoxBlur(task, image, sigma) != LResult::Done) std::abort();
    };
    Compare(
        state, [&] { blur(static_cast<double>(state.range(0))); }, [&] { blur(10); });
}
BENCHMARK(Box)->Arg(1)->Arg(10)->Arg(200)->UseManualTime()->Iterations(20);
BENCHMARK(GaussianAndImageMagick)->Arg(3)->Arg(10)->Arg(50)->UseManualTime()->Iterations(5);
BENCHMARK(Gaussian)->Arg(1)->Arg(3)->Arg(10)->Arg(50)->Arg(200)->Arg(600)->UseManualTime()->Iterations(20);

}  // namespace
