// Effects that change colours where they are.
#include <algorithm>
#include <cmath>

#include "effects/nodes/image_effects.h"
#include "effects/records/color_curves.h"
#include "imaging/kernels/color.h"
#include "imaging/kernels/color_key.h"
#include "imaging/kernels/noise.h"

namespace {

// Halves go away from zero: 2.5 becomes 3, and -2.5 becomes -3.
int Rounded(double value) { return static_cast<int>(std::lround(value)); }

}  // namespace

LResult BlackWhiteEffect(const LEffectFrame& frame) {
    return FilterGrayscaleMix(frame.task, frame.image, frame.Part());
}

LResult SepiaEffect(const LEffectFrame& frame) { return SepiaImage(frame.task, frame.image, frame.Part()); }

LResult NegativeEffect(const LEffectFrame& frame) { return InvertImage(frame.task, frame.image, frame.Part()); }

LResult NoiseEffect(const LEffectFrame& frame) {
    // The corner of the whole object goes along with the time and the grain, because the image may
    // show only a part of the object.
    const LNoise noise = {frame.Part("intensity"), frame.Part("saturation"),
                          frame.Part("coverage"),  frame.time,
                          frame.view.grain,        {frame.view.whole.left, frame.view.whole.top}};
    return noise.Apply(frame.task, frame.image);
}

LResult ColorAdjustEffect(const LEffectFrame& frame) {
    // The casts cut off fractions, so a brightness of 0.9 counts as 0. If all three values are the
    // defaults, the image isn't touched.
    const LColorLevels levels = {static_cast<int>(frame.Value("brightness")), static_cast<int>(frame.Value("contrast")),
                                 frame.Value("gamma")};
    return levels == LColorLevels() ? LResult::Done : FilterApplyLut(frame.task, frame.image, levels.MakeTable());
}

LResult PosterizeEffect(const LEffectFrame& frame) { return PosterizeImage(frame.task, frame.image, frame.Part()); }

LResult ColorStretchEffect(const LEffectFrame& frame) {
    if (!frame.IsOn()) return LResult::Done;
    // The remainder is taken first, so the angle stays between 0 and 359 however long the object
    // is. At 1250 ms, 250 * 360 / 1000 gives 90 degrees.
    const auto degrees = static_cast<int>(frame.time % 1000 * 360 / 1000);  // a full circle each second
    return LColorMatrix::ForHue(degrees).Apply(frame.task, frame.image);
}

LResult SaturationEffect(const LEffectFrame& frame) {
    const double amount = Rounded(frame.Value());
    // Down to -89 the factor falls gently: -50 gives 10^-0.5, about 0.32. That alone would leave a
    // tenth of the colour at -100, so a cubic takes over below: -95 becomes -215 and gives about
    // 0.007, and -100 becomes -1090, which is practically 0. Both parts meet at -90. Upwards, 100
    // gives a factor of 3.
    const double nearGrey = amount < -89 ? std::pow(amount + 90, 3) - 90 : amount;
    const double factor = amount > 0 ? std::pow(3, amount / 100) : std::pow(10, nearGrey / 100);
    return SaturateImage(frame.task, frame.image, factor);
}

LResult HueEffect(const LEffectFrame& frame) {
    return LColorMatrix::ForHue(Rounded(frame.Value())).Apply(frame.task, frame.image);
}

LResult TemperatureEffect(const LEffectFrame& frame) {
    const int shift = Rounded(frame.Value()), amount = std::abs(shift);
    if (shift == 0) return LResult::Done;
    // A shift of 100 gives gains(50) = 39 and keeps(50) = 216, which add up to 255. For cold
    // shifts, keeps() rounds the loss up instead, which gives 215. The results fit into a byte for
    // amounts up to 210; beyond that, keeps(155) would wrap around.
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
    // The background limit must not lie above the foreground limit. If it does, it becomes nine
    // tenths of it: 60 with a foreground of 40 becomes 36.
    const double foreground = frame.Value("fg"), wanted = frame.Value("bg"),
                 background = wanted > foreground ? 0.9 * foreground : wanted;
    const LColorKey key(frame.Color(), static_cast<int>(background), static_cast<int>(foreground),
                        static_cast<LKeyDistance>(frame.Setting("mode")));
    const double side = std::min(frame.image.GetWidth(), frame.image.GetHeight());
    // The softness refers to the shorter side of the whole object. If the image shows only 500 of
    // its 1000 pixels, 10 percent becomes 0.2, so the edge doesn't change with the part in view.
    const double softness = frame.Part("fe") * (frame.view.shorterSide > 0 ? frame.view.shorterSide / side : 1);
    return ChromaKeyImage(frame.task, frame.image, key, softness);
}

LResult TintEffect(const LEffectFrame& frame) {
    const double part = frame.Part("intensity");
    // Mixes the colour with each level. With a colour of 200 and an intensity of 25 percent, level
    // 100 becomes 50 + 75 = 125. Both terms are cut off separately, so the sum can't exceed 255.
    const auto table = [&](uint8_t color) {
        LColorTable values;
        for (int i = 0; i < 256; ++i)
            values[i] = static_cast<uint8_t>(static_cast<int>(color * part) + static_cast<int>(i * (1 - part)));
        return values;
    };
    const LGuiColor color = frame.Color("red", "green", "blue");
    return FilterApplyLut(frame.task, frame.image, table(color.red), table(color.green), table(color.blue));
}

LResult TwoToneEffect(const LEffectFrame& frame) {
    // The colours are divided at the mean brightness of the whole object if there is a miniature,
    // so that the limit doesn't depend on the part in view. A miniature that can't be read fails
    // the effect instead of falling back to the image, which would make the colours jump.
    const LMediaSourceRef& miniature = frame.view.miniature;
    LVideoFrame small;
    if (miniature && (!miniature->Seek(frame.time) || !miniature->ReadFrame(frame.task, small, kNoTimeout)))
        return LResult::Failed;
    small.image.Unpremultiply();
    const int middle = GetMeanLuma(miniature ? small.image : frame.image);
    return TwoToneImage(frame.task, frame.image, middle, frame.Color("ra", "ga", "ba"), frame.Color("rb", "gb", "bb"));
}

LResult ColorCurvesEffect(const LEffectFrame& frame) {
    // Throws std::bad_cast if the parameters are of another type, so this function may only be
    // used for colour curves.
    const auto& curves = dynamic_cast<const MVEffectParamsColorCurves&>(frame.params);
    return ApplyColorCurves(frame.task, frame.image, curves.master, curves.red, curves.green, curves.blue);
}

LResult ExposureEffect(const LEffectFrame& frame) {
    // The value is an exponent: 0 gives the factor 1, and 0.3 gives about 2.
    return FilterApplyLut(frame.task, frame.image, MakeToneTable(std::pow(10, frame.Value())));
}

LResult OpacityEffect(const LEffectFrame& frame) {
    return ApplyAlphaFactor(frame.task, frame.image, Rounded(frame.Part() * 255));
}

LResult FadeInEffect(const LEffectFrame& frame) {
    // In milliseconds, like the time. Without a positive duration there is no fade, which also
    // keeps the division below from dividing by 0. At 500 of 2000 ms, the alpha factor is 64 of
    // 255. At the very start the image is erased.
    const int duration = frame.Setting("fadeduration");
    if (duration <= 0 || frame.time >= duration) return LResult::Done;
    if (frame.time > 0)
        return ApplyAlphaFactor(frame.task, frame.image, Rounded(255.0 * static_cast<double>(frame.time) / duration));
    frame.image.Erase();
    return LResult::Done;
}
