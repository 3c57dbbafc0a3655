#include "imaging/kernels/noise.h"

#include "imaging/core/pixels.h"
#include "imaging/kernels/rows.h"
#include "imaging/kernels/xor_shift.h"

LResult LNoise::Apply(LTaskContext& task, LImageBuffer& image) const {
    constexpr uint32_t kAll = 10000;
    const auto amount = static_cast<uint32_t>(strength * 255), share = static_cast<uint32_t>(coverage * kAll),
               spread = static_cast<uint32_t>(colors * 127);  // between the channels of a grain
    if (amount == 0 || share == 0) return LResult::Done;
    return ChangePixels(task, image, [=, this](uint32_t* pixels, int count, int x, int y) {
        LXorShift128 random(time + x, y);
        for (int i = 0; i < count; ++i) {
            if (share < kAll && random.Below(kAll) >= share) continue;
            const uint32_t grain = random.Below(255);
            const auto mixed = [&](int shift) {
                const uint32_t channel = grain + (spread ? random.Below(spread) : 0);
                return ((channel & 255) * amount + (pixels[i] >> shift & 255) * (255 - amount)) / 255;
            };
            const uint32_t red = mixed(16), green = mixed(8), blue = mixed(0);
            pixels[i] = MakeArgb(pixels[i] >> 24, red, green, blue);
        }
    });
}
