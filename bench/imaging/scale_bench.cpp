// Smooth scaling, compared with swscale's bicubic scaling with the same weights. `psnr` and `yardstick_psnr` tell how
// near both come to the result in floating point, in dB.
#include <cmath>
#include <vector>

#include "bench/imaging/compare.h"
#include "bench/imaging/swscale.h"
#include "imaging/ops/scale.h"

#ifdef HAVE_SWSCALE

namespace {

// The cubic weight of a pixel at distance x: 1 at 0, and 0 at 1 and from 2 on. Halfway between two
// pixels the four weights are -0.0625, 0.5625, 0.5625 and -0.0625, which add up to 1.
double Bicubic(double x) {
    x = std::abs(x);
    return x < 1 ? (1.5 * x - 2.5) * x * x + 1 : x < 2 ? ((-0.5 * x + 2.5) * x - 4) * x + 2 : 0;
}

// Scales a plane in one direction. The second call gets rows and columns exchanged.
std::vector<float> Scaled(const std::vector<float>& from, int width, int height, int toWidth) {
    std::vector<float> to(static_cast<size_t>(toWidth) * height);
    // When shrinking, the weights are stretched so that every source pixel counts: from 1920 to
    // 960 `wide` is 2 and they reach 4 pixels to each side. When enlarging, it stays 1.
    const double step = static_cast<double>(width) / toWidth, wide = std::max(1.0, step);
    for (int x = 0; x < toWidth; ++x) {
        // Pixel centers lie at halves. From 1920 to 960, target pixel 0 has its center at 0.5 * 2
        // - 0.5 = 0.5, between source pixels 0 and 1.
        const double center = (x + 0.5) * step - 0.5;
        std::vector<std::pair<int, double>> weights;
        double sum = 0;
        for (int i = static_cast<int>(std::ceil(center - 2 * wide)); i <= center + 2 * wide; ++i) {
            // Beyond the edges the outermost pixel is repeated. The weight still comes from the
            // unclamped position.
            weights.push_back({std::clamp(i, 0, width - 1), Bicubic((i - center) / wide)});
            sum += weights.back().second;
        }
        for (int y = 0; y < height; ++y) {
            double value = 0;
            // Dividing by the sum keeps even areas unchanged, as the sampled weights needn't add
            // up to exactly 1.
            for (const auto& [i, weight] : weights) value += from[static_cast<size_t>(y) * width + i] * weight / sum;
            to[static_cast<size_t>(x) * height + y] = static_cast<float>(value);  // exchanges rows and columns
        }
    }
    return to;
}

// Compares the first byte of each pixel with the exact plane, which must have the same width and
// height. An error of 1 in every pixel gives about 48.1 dB, and an image without any error gives
// infinity.
double Psnr(const LImageBuffer& image, const std::vector<float>& exact) {
    const int bytes = std::max(1, BitsPerPixel(image.GetType()) / 8);
    double squares = 0;
    for (int y = 0; y < image.GetHeight(); ++y)
        for (int x = 0; x < image.GetWidth(); ++x) {
            // Negative weights let the exact result overshoot, which 8 bits can't hold, so that
            // part isn't counted as an error.
            const float wanted = std::clamp(exact[static_cast<size_t>(y) * image.GetWidth() + x], 0.0f, 255.0f);
            squares += std::pow(image.Row(y)[x * bytes] - wanted, 2);
        }
    return 10 * std::log10(255.0 * 255 * image.GetWidth() * image.GetHeight() / squares);
}

void Scale(benchmark::State& state) {
    const auto type = static_cast<LPixelType>(state.range(0));
    const auto width = static_cast<int>(state.range(1)), toWidth = static_cast<int>(state.range(2));
    // Heights are rounded down: a width of 60 gives 60 * 9 / 16 = 33.
    LImageBuffer from(type, width, width * 9 / 16), to(type, toWidth, toWidth * 9 / 16);
    LImageBuffer theirs(to.GetFormat());
    const int bytes = std::max(1, BitsPerPixel(type) / 8);
    from.Fill(0xFF808080);
    std::vector<float> first;  // the first channel
    for (int y = 0; y < from.GetHeight(); ++y)
        for (int x = 0; x < width; ++x) {
            // Stays between 18 and 238, so it fits in a byte without clamping.
            const double value = 128 + 60 * std::sin(x * 0.05 + y * 0.02) + 50 * std::sin(x * y * 0.0007);
            // Drops the fraction just as the stored byte does, so the exact result starts from the
            // same input as both scalers.
            first.push_back(static_cast<float>(static_cast<int>(value)));
            for (int i = 0; i < std::min(bytes, 3); ++i) from.Row(y)[x * bytes + i] = static_cast<uint8_t>(value);
        }

    SwscaleYardstick swscale(from, theirs, SWS_BICUBIC);
    Compare(
        state, [&] { ScaleImage(to, from); }, swscale);
    // The inner call scales the width and returns the plane with rows and columns exchanged. The
    // outer one therefore scales the height and exchanges them back.
    const std::vector<float> exact =
        Scaled(Scaled(first, width, from.GetHeight(), toWidth), from.GetHeight(), toWidth, to.GetHeight());
    state.counters["psnr"] = Psnr(to, exact);
    state.counters["yardstick_psnr"] = Psnr(theirs, exact);
}
BENCHMARK(Scale)
    ->ArgsProduct({{PixelBGRA32, PixelBGR24, PixelYUV420P}, {1920}, {60, 120, 240, 480, 960, 1280, 3840}})
    ->Args({PixelBGRA32, 1280, 1920})
    ->Args({PixelYUV420P, 1280, 1920})
    ->UseManualTime()
    ->Iterations(40);

}  // namespace

#endif
