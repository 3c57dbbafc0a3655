/*
 * Adds a blurred copy of the bright parts of an image to the image itself. A first pass over the
 * rows finds the highest brightness and the mean of the pixels that aren't dark; SelectLight then
 * turns the range between them into the alpha of a copy. That copy is blurred, and AddLight adds
 * it to the image. The image is written only in this last pass, so it is unchanged if an earlier
 * step fails or stops.
 */
#include "imaging/kernels/glow.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "corelib/base/vectorized.h"
#include "imaging/kernels/gaussian.h"
#include "imaging/kernels/rows.h"

namespace {

constexpr uint32_t kLeastLight = 32;

uint32_t LumaOf(uint32_t pixel) {
    // The weights add up to 1024 and 512 rounds, so white gives exactly 255 and pure green 150.
    // Alpha is ignored.
    return ((pixel >> 16 & 255) * 306 + (pixel >> 8 & 255) * 601 + (pixel & 255) * 117 + 512) >> 10;
}

struct Brightness {
    uint32_t highest = 0;
    uint64_t sum = 0, count = 0;  // of pixels that aren't dark

    L_VECTORIZED void AddRow(const uint32_t* pixels, int width) {
        // 32-bit sums match the size of the pixels, which suits vectors. They hold rows of up to
        // 16843009 pixels; the totals need 64 bits.
        uint32_t most = 0, rowSum = 0, rowCount = 0;
        for (int x = 0; x < width; ++x) {
            const uint32_t luma = LumaOf(pixels[x]);
            most = std::max(most, luma);
            rowSum += luma >= kLeastLight ? luma : 0;
            rowCount += luma >= kLeastLight ? 1 : 0;
        }
        highest = std::max(highest, most);
        sum += rowSum;
        count += rowCount;
    }
};

// Replaces alpha by the brightness of the pixel, from 0 at `lowest` to 255 at `highest`.
L_VECTORIZED void SelectLight(uint32_t* pixels, int width, float lowest, float highest) {
    // `highest` must be above `lowest`, which GlowImage checks beforehand. From 100 to 200 the
    // scale is 2.55, so a luma of 150 gives alpha 127.
    const float scale = 255 / (highest - lowest);
    for (int x = 0; x < width; ++x) {
        const uint32_t luma = LumaOf(pixels[x]);
        const float part = luma < kLeastLight ? 0 : (static_cast<float>(static_cast<int>(luma)) - lowest) * scale;
        // Pixels below the mean give negative values, so the clamp has to come before the
        // conversion.
        pixels[x] =
            static_cast<uint32_t>(static_cast<int>(std::clamp(part, 0.0f, 255.0f))) << 24 | (pixels[x] & 0xFFFFFF);
    }
}

// Transparent pixels get the alpha that the light needs.
L_VECTORIZED void AddLight(const uint32_t* light, uint32_t* pixels, int width, float strength) {
    for (int x = 0; x < width; ++x) {
        const float shine = std::min(static_cast<float>(static_cast<int>(light[x] >> 24)) * strength, 255.0f);
        // Light reaches its full colour at 127 already. Alpha 20 with strength 3 gives 60 / 127,
        // so a channel of 200 adds 94.
        const float part = std::min(std::trunc(shine) / 127, 1.0f);
        uint32_t sum = 0, density = 0;
        for (int shift = 0; shift < 24; shift += 8) {
            const float color = static_cast<float>(static_cast<int>(light[x] >> shift & 255)) * part;
            const auto added = static_cast<uint32_t>(static_cast<int>(color));
            // Alpha grows by the largest addition, so no colour that was within its alpha can
            // exceed it afterwards, as premultiplied pixels require.
            density = std::max(density, added);
            sum |= std::min((pixels[x] >> shift & 255) + added, 255u) << shift;
        }
        pixels[x] = sum | std::min((pixels[x] >> 24) + density, 255u) << 24;
    }
}

}  // namespace

LResult GlowImage(LTaskContext& task, LImageBuffer& image, double amount) {
    if (image.GetType() != PixelBGRA32 || !image.IsPremultiplied() || !image.HasPixels()) return LResult::Failed;
    if (!(amount > 0)) return LResult::Done;
    const int width = image.GetWidth(), height = image.GetHeight();

    std::atomic<uint32_t> highest = 0;
    std::atomic<uint64_t> sum = 0, count = 0;
    LResult result = ForRows(task, height, [&](LRowBand& rows) {
        Brightness band;
        for (int y; rows.Next(y);) band.AddRow(image.Row<uint32_t>(y), width);
        sum += band.sum;
        count += band.count;
        // A failed exchange loads the current value into `most`, so the loop ends once this band
        // has stored its maximum or another one has a higher one.
        for (uint32_t most = highest; band.highest > most && !highest.compare_exchange_weak(most, band.highest);) {
        }
    });
    // The mean is rounded down, so it equals the maximum only if all pixels that aren't dark are
    // equally bright. Stopping here also avoids divisions by zero, for the mean and in
    // SelectLight.
    if (result != LResult::Done || count == 0 || sum / count == highest) return result;

    // The blur treats this as premultiplied, so the light takes the colours of everything around it.
    LImageBuffer light, blurred;
    if (!light.CopyFrom(image)) return LResult::Failed;
    const auto mean = static_cast<float>(sum / count);
    result = ForRows(task, height, [&](LRowBand& rows) {
        for (int y; rows.Next(y);) SelectLight(light.Row<uint32_t>(y), width, mean, static_cast<float>(highest.load()));
    });
    // Negative radii blur. Amount 0.5 gives radius 30, and any amount stays above 10, where the
    // blur has its full effect.
    if (result == LResult::Done) result = FilterGaussian32(task, blurred, light, LGaussianKernel(-(40 * amount + 10)));
    if (result != LResult::Done) return result;
    return ForRows(task, height, [&](LRowBand& rows) {
        for (int y; rows.Next(y);)
            AddLight(blurred.Row<uint32_t>(y), image.Row<uint32_t>(y), width, static_cast<float>(3 * amount));
    });
}
