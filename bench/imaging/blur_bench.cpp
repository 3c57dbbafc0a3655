#include "bench/imaging/compare.h"
#include "imaging/kernels/box_blur.h"
#include "imaging/kernels/gaussian.h"

namespace {

void Gaussian(benchmark::State& state) {
    LImageBuffer image(PixelBGRA32, 1920, 1080), target(image.GetFormat()), other(image.GetFormat());
    image.Fill(0xFF336699);
    LPlainTaskContext task;
    const LGaussianKernel kernel(-static_cast<double>(state.range(0))), yardstick(-10);
    Compare(
        state, [&] { FilterGaussian32(task, target, image, kernel); },
        [&] { FilterGaussian32(task, other, image, yardstick); });
}
void Box(benchmark::State& state) {
    LImageBuffer image(PixelBGRA32, 1920, 1080), other(image.GetFormat());
    image.Fill(0xFF336699);
    other.Fill(0xFF336699);
    LPlainTaskContext task;
    Compare(
        state, [&] { BoxBlur(task, image, static_cast<double>(state.range(0))); }, [&] { BoxBlur(task, other, 10); });
}
BENCHMARK(Box)->Arg(1)->Arg(10)->Arg(200)->UseManualTime()->Iterations(20);
BENCHMARK(Gaussian)->Arg(1)->Arg(3)->Arg(10)->Arg(50)->Arg(200)->Arg(600)->UseManualTime()->Iterations(20);

}  // namespace
