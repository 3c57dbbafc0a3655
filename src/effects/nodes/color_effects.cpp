// Effects that change colours where they are.
#include <algorithm>
#include <atomic>
#include <cmath>

#include "corelib/base/vectorized.h"
#include "effects/nodes/picture_effects.h"
#include "effects/nodes/xor_shift.h"
#include "effects/records/color_curves.h"
#include "imaging/core/pixels.h"
#include "imaging/kernels/color.h"
#include "imaging/kernels/color_key.h"
#include "imaging/kernels/mix.h"
#include "imaging/kernels/rows.h"
#include "model/time_math.h"

namespace {

// Moves the channels away from their mean, or towards it.
L_VECTORIZED void SaturateRow(uint32_t* pixels, int count, float factor) {
    for (int i = 0; i < count; ++i) {
        const uint32_t pixel = pixels[i];
        const int red = static_cast<int>(pixel >> 16 & 255), green = static_cast<int>(pixel >> 8 & 255),
                  blue = static_cast<int>(pixel & 255), mean = (red + green + blue) / 3;
        const auto moved = [&](int channel) {
            const float value = static_cast<float>(channel - mean) * factor + static_cast<float>(mean) + 0.5f;
            return static_cast<uint32_t>(static_cast<int>(std::clamp(value, 0.0f, 255.0f)));
        };
        pixels[i] = (pixel & 0xFF000000) | moved(red) << 16 | moved(green) << 8 | moved(blue);
    }
}

L_VECTORIZED uint64_t SumLuma(const uint32_t* pixels, int count) {
    uint32_t sum = 0;
    for (int i = 0; i < count; ++i)
        sum += ((pixels[i] >> 16 & 255) * 306 + (pixels[i] >> 8 & 255) * 601 + (pixels[i] & 255) * 117 + 512) >> 10;
    return sum;
}

int Rounded(double value) { return static_cast<int>(std::lround(value)); }

}  // namespace

LResult BlackWhiteEffect(const LEffectFrame& frame) {
    return FilterGrayscaleMix(frame.task, frame.image, frame.Part());
}

LResult SepiaEffect(const LEffectFrame& frame) { return SepiaImage(frame.task, frame.image, frame.Part()); }

LResult NegativeEffect(const LEffectFrame& frame) { return InvertImage(frame.task, frame.image, frame.Part()); }

LResult NoiseEffect(const LEffectFrame& frame) {
    const auto strength = static_cast<uint32_t>(frame.Part("intensity") * 255);
    const auto spread = static_cast<uint32_t>(frame.Part("saturation") * 127);  // between the channels of a grain
    const auto share = static_cast<uint32_t>(frame.Part("coverage") * 10000);
    if (strength == 0 || share == 0) return LResult::Done;
    return ChangePixels(frame.task, frame.image, [&](uint32_t* pixels, int count, int, int y) {
        LXorShift128 random(frame.time, y);
        for (int i = 0; i < count; ++i) {
            if (random.Below(10000) >= share) continue;
            const uint32_t grain = random.Below(255);
            const auto mixed = [&](int shift) {
                const uint32_t channel = grain + (spread ? random.Below(spread) : 0);
                return ((channel & 255) * strength + (pixels[i] >> shift & 255) * (255 - strength)) / 255;
            };
            const uint32_t red = mixed(16), green = mixed(8), blue = mixed(0);
            pixels[i] = MakeArgb(pixels[i] >> 24, red, green, blue);
        }
    });
}

LResult ColorAdjustEffect(const LEffectFrame& frame) {
    const LColorLevels levels = {static_cast<int>(frame.Value("brightness")), static_cast<int>(frame.Value("contrast")),
                                 frame.Value("gamma")};
    return levels == LColorLevels() ? LResult::Done : FilterApplyLut(frame.task, frame.image, levels.MakeTable());
}

LResult PosterizeEffect(const LEffectFrame& frame) {
    LImageBuffer few;
    if (!few.CopyFrom(frame.image)) return LResult::Failed;
    const LResult result = PosterizeImage(frame.task, few);
    if (result == LResult::Done) MixImages(frame.image, frame.image, few, frame.Part());
    return result;
}

LResult ColorStretchEffect(const LEffectFrame& frame) {
    if (!frame.IsOn()) return LResult::Done;
    const auto degrees = static_cast<int>(frame.time % 1000 * 360 / 1000);  // all colours once a second
    return LColorMatrix::ForHue(degrees).Apply(frame.task, frame.image);
}

LResult SaturationEffect(const LEffectFrame& frame) {
    const double amount = Rounded(frame.Value());
    const double nearGrey = amount < -89 ? std::pow(amount + 90, 3) - 90 : amount;
    const auto factor = static_cast<float>(amount > 0 ? std::pow(3, amount / 100) : std::pow(10, nearGrey / 100));
    return ChangePixels(frame.task, frame.image,
                        [&](uint32_t* pixels, int count, int, int) { SaturateRow(pixels, count, factor); });
}

LResult HueEffect(const LEffectFrame& frame) {
    return LColorMatrix::ForHue(Rounded(frame.Value())).Apply(frame.task, frame.image);
}

LResult TemperatureEffect(const LEffectFrame& frame) {
    const int shift = Rounded(frame.Value()), amount = std::abs(shift);
    if (shift == 0) return LResult::Done;
    const auto gains = [&](int most) { return static_cast<uint8_t>(most * amount / 128); };
    const auto keeps = [&](int most) {
        return static_cast<uint8_t>(255 - (most * amount + (shift < 0 ? 127 : 0)) / 128);
    };
    const LColorMatrix warm = {{{255, 0, 0}, {gains(50), keeps(50), 0}, {gains(77), gains(77), keeps(155)}}};
    const LColorMatrix cold = {{{keeps(155), gains(77), gains(77)}, {0, keeps(50), gains(50)}, {0, 0, 255}}};
    return (shift > 0 ? warm : cold).Apply(frame.task, frame.image);
}

LResult AutoLevelsEffect(const LEffectFrame& frame) {
    return frame.IsOn() ? AutoLevelsImage(frame.task, frame.image) : LResult::Done;
}

LResult GreenScreenEffect(const LEffectFrame& frame) {
    const LColorKey key(frame.Color(), static_cast<int>(frame.Value("bg")), static_cast<int>(frame.Value("fg")),
                        static_cast<LKeyDistance>(frame.Setting("mode")));
    return ChromaKeyImage(frame.task, frame.image, key, frame.Part("fe"));
}

LResult TintEffect(const LEffectFrame& frame) {
    const double part = frame.Part("intensity");
    const auto table = [&](uint8_t color) {
        LColorTable values;
        for (int i = 0; i < 256; ++i)
            values[i] = static_cast<uint8_t>(static_cast<int>(color * part) + static_cast<int>(i * (1 - part)));
        return values;
    };
    const LGuiColor color = frame.Color("red", "green", "blue");
    return FilterApplyLut(frame.task, frame.image, table(color.red), table(color.green), table(color.blue));
}

// What is brighter than the mean takes the second colour.
LResult TwoToneEffect(const LEffectFrame& frame) {
    std::atomic<uint64_t> sum = 0;
    const LResult result = ChangePixels(frame.task, frame.image,
                                        [&](uint32_t* pixels, int count, int, int) { sum += SumLuma(pixels, count); });
    if (result != LResult::Done) return result;
    const uint64_t count = uint64_t{1} * frame.image.GetWidth() * frame.image.GetHeight();
    return TwoToneImage(frame.task, frame.image, static_cast<int>(sum / count), frame.Color("ra", "ga", "ba"),
                        frame.Color("rb", "gb", "bb"));
}

LResult ColorCurvesEffect(const LEffectFrame& frame) {
    const auto& curves = dynamic_cast<const MVEffectParamsColorCurves&>(frame.params);
    return ApplyColorCurves(frame.task, frame.image, curves.master, curves.red, curves.green, curves.blue);
}

LResult ExposureEffect(const LEffectFrame& frame) {
    return FilterApplyLut(frame.task, frame.image, MakeToneTable(std::pow(10, frame.Value())));
}

LResult OpacityEffect(const LEffectFrame& frame) {
    return ApplyAlphaFactor(frame.task, frame.image, Rounded(frame.Part() * 255));
}

LResult FadeInEffect(const LEffectFrame& frame) {
    const int duration = frame.Setting("fadeduration");
    if (duration <= 0 || frame.time >= duration) return LResult::Done;
    if (frame.time > 0)
        return ApplyAlphaFactor(frame.task, frame.image, Rounded(255.0 * static_cast<double>(frame.time) / duration));
    frame.image.Erase();
    return LResult::Done;
}
