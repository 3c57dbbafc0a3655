/*
 * Blends random grains over an image. The pixels come in pieces from ChangePixels, possibly on
 * several threads, so nothing is carried from one piece to the next: the random numbers for a
 * grain are seeded anew from the time and the grain's column and row. Each piece and each row that
 * a grain touches thus gets the same colour.
 */
#include "imaging/kernels/noise.h"

#include <algorithm>
#include <cmath>

#include "imaging/core/pixels.h"
#include "imaging/kernels/rows.h"
#include "imaging/kernels/xor_shift.h"

LResult LNoise::Apply(LTaskContext& task, LImageBuffer& image) const {
    constexpr uint32_t kAll = 10000;
    const auto amount = static_cast<uint32_t>(strength * 255), share = static_cast<uint32_t>(coverage * kAll),
               spread = static_cast<uint32_t>(colors * 127);  // between the channels of a grain
    if (amount == 0 || share == 0) return LResult::Done;
    const double side = std::max(1.0, size);
    const auto grainAt = [=](int pixel) { return static_cast<int>(std::floor(pixel / side)); };
    return ChangePixels(task, image, [=, this](uint32_t* pixels, int count, int x, int y) {
        const int row = grainAt(y - origin.y);
        for (int i = 0, column = grainAt(x - origin.x); i < count; ++column) {
            // The end of the grain, relative to this piece. With a side of 2.5, column 0 covers
            // pixels 0 to 2 and column 1 covers 3 and 4.
            const int end = std::min(count, static_cast<int>(std::ceil((column + 1) * side)) + origin.x - x);
            LXorShift128 random(time + (int64_t{column} << 32), row);
            if (share < kAll && random.Below(kAll) >= share) {
                i = end;
                continue;
            }
            const uint32_t grain = random.Below(255);
            const auto mix = [&] {
                const uint32_t channel = grain + (spread ? random.Below(spread) : 0);
                // Sums above 255 wrap around: 250 + 20 becomes 14.
                return (channel & 255) * amount;
            };
            const uint32_t red = mix(), green = mix(), blue = mix();
            const auto blend = [=](uint32_t channel, uint32_t pixel) {
                // With an amount of 63, channel 200 over 100 gives (12600 + 19200) / 255 = 124.
                return (channel + (pixel & 255) * (255 - amount)) / 255;
            };
            for (; i < end; ++i) {
                const uint32_t pixel = pixels[i];
                pixels[i] =
                    MakeArgb(pixel >> 24, blend(red, pixel >> 16), blend(green, pixel >> 8), blend(blue, pixel));
            }
        }
    });
}
