/*
 * Turns the distance between a pixel's colour and a key colour into transparency. The constructor
 * converts the key and both tolerances once into limits on the scale of the chosen distance, and
 * `Apply` compares pixels with them, either by chroma alone or by weighted RGB. `ChromaKeyImage`
 * runs this over an image and can then blur the resulting alpha.
 */
#include "imaging/kernels/color_key.h"

#include <algorithm>

#include "corelib/base/vectorized.h"
#include "imaging/kernels/gaussian.h"
#include "imaging/kernels/rows.h"

namespace {

// Chroma in integers, with weights scaled by 10,000,000. They add up to 0, so any grey gives 128,
// here and in `CrOf`. Results are 0 to 255, and the sums fit 32 bits.
int CbOf(int red, int green, int blue) {
    return (5'000'000 * blue - 1'687'359 * red - 3'312'641 * green - 5'000'000) / 10'000'000 + 128;
}

int CrOf(int red, int green, int blue) {
    return (5'000'000 * red - 4'186'876 * green - 813'124 * blue - 5'000'000) / 10'000'000 + 128;
}

constexpr int Square(int value) { return value * value; }

}  // namespace

LColorKey::LColorKey(LGuiColor key, int tolerance, int otherTolerance, LKeyDistance distance)
    : red_(key.red),
      green_(key.green),
      blue_(key.blue),
      cb_(CbOf(key.red, key.green, key.blue)),
      cr_(CrOf(key.red, key.green, key.blue)) {
    const auto [least, most] = std::minmax({key.red, key.green, key.blue});
    // Greys have the same chroma, so by chroma a grey key would remove all of them, from black to
    // white.
    byChroma_ = distance == LKeyDistance::Automatic ? most - least >= 5 : distance == LKeyDistance::Chroma;

    tolerance = std::clamp(tolerance, 0, 255);
    otherTolerance = std::clamp(otherTolerance, 0, 255);
    const bool ordered = tolerance < otherTolerance;
    // `high` always ends up above `low`, as `Apply` divides by the difference of the limits: 40
    // and 40 become 40 and 41, 255 and 255 become 254 and 255.
    const int low = ordered ? tolerance : std::min(otherTolerance, 254);
    const int high = ordered ? otherTolerance : std::min(tolerance + 1, 255);
    lower_ = byChroma_ ? Square(low) : low * 1152;
    upper_ = byChroma_ ? Square(high) : high * 1152;
}

template <bool byChroma>
inline uint32_t LColorKey::Apply(uint32_t pixel) const {
    const int alpha = static_cast<int>(pixel >> 24), red = static_cast<int>(pixel >> 16 & 255),
              green = static_cast<int>(pixel >> 8 & 255), blue = static_cast<int>(pixel & 255);
    const int distance = byChroma ? Square(cb_ - CbOf(red, green, blue)) + Square(cr_ - CrOf(red, green, blue))
                                  : 2 * Square(red - red_) + 4 * Square(green - green_) + 3 * Square(blue - blue_);
    // With chroma tolerances of 10 and 20, the limits are 100 and 400, and a distance of 250 gives
    // an alpha of 127. A pixel never gets more opaque than it was.
    const float seen = static_cast<float>(distance - lower_) * 255 / static_cast<float>(upper_ - lower_);
    const int left = std::min(alpha, static_cast<int>(std::clamp(seen, 0.0f, 255.0f)));
    return distance < lower_ ? 0 : static_cast<uint32_t>(left) << 24 | (pixel & 0xFFFFFF);
}

uint32_t LColorKey::ApplyPixel(uint32_t pixel) const { return byChroma_ ? Apply<true>(pixel) : Apply<false>(pixel); }

L_VECTORIZED void LColorKey::ApplyRow(uint32_t* pixels, int count) const {
    const LColorKey key = *this;  // a copy, so that the compiler knows that it doesn't change
    if (key.byChroma_) {
        for (int i = 0; i < count; ++i) pixels[i] = key.Apply<true>(pixels[i]);
    } else {
        for (int i = 0; i < count; ++i) pixels[i] = key.Apply<false>(pixels[i]);
    }
}

LResult ChromaKeyImage(LTaskContext& task, LImageBuffer& image, const LColorKey& key, double softness) {
    // Comes first, because `ChangePixels` keeps packed RGB types, and the result needs an alpha
    // channel.
    if (!ToColors(image)) return LResult::Failed;
    const LResult result =
        ChangePixels(task, image, [&](uint32_t* pixels, int count, int, int) { key.ApplyRow(pixels, count); });
    const double radius = std::min(image.GetWidth(), image.GetHeight()) * softness * kSoftestKey;
    if (result != LResult::Done || !(radius > 0)) return result;
    return BlurAlphaChannel(task, image, image, LGaussianKernel(-radius, false));
}
