// All blend modes at 1920 x 1080, compared with copying the same bytes.
#include <cstring>

#include "bench/imaging/compare.h"
#include "imaging/kernels/blend.h"

namespace {

void Blend(benchmark::State& state) {
    const auto mode = static_cast<LBlendMode>(state.range(0));
    LImageBuffer layer(PixelBGRA32, 1920, 1080, LAlpha::Premultiplied), target(layer.GetFormat());
    LImageBuffer copy(layer.GetFormat());
    for (int y = 0; y < layer.GetHeight(); ++y)
        for (int x = 0; x < layer.GetWidth(); ++x) {
            // The colour is half the alpha, so no channel exceeds it, as premultiplied pixels
            // require. For x = 200 the alpha is 200 and each channel 100, which gives 0xC8646464.
            layer.Row<uint32_t>(y)[x] = (x & 255u) << 24 | (x & 255u) / 2 * 0x010101;
            target.Row<uint32_t>(y)[x] = (y & 255u) << 24 | (y & 255u) / 3 * 0x010101;
        }
    // `target` isn't refilled between runs, so each blend starts from what the one before left
    // there. The yardstick copies all rows as one block, which works because both buffers share a
    // format.
    Compare(
        state, [&] { BlendImages(mode, target, layer); },
        [&] { std::memcpy(copy.Row(0), layer.Row(0), layer.GetFormat().GetByteSize()); });
}
// The ranges count through the enum's values, so they depend on the order of LBlendMode.
BENCHMARK(Blend)
    ->Arg(static_cast<int>(LBlendMode::Normal))
    ->Arg(static_cast<int>(LBlendMode::Dissolve))
    ->DenseRange(static_cast<int>(LBlendMode::Darken), static_cast<int>(LBlendMode::Multiply))
    ->DenseRange(static_cast<int>(LBlendMode::Lighten), static_cast<int>(LBlendMode::Screen))
    ->Arg(static_cast<int>(LBlendMode::Overlay))
    ->DenseRange(static_cast<int>(LBlendMode::StencilAlpha), static_cast<int>(LBlendMode::SilhouetteLuma))
    ->UseManualTime()
    ->Iterations(100);

}  // namespace
