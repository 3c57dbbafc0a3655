#include "effects/nodes/color_effects.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <random>

#include "effects/nodes/effect_filter.h"
#include "effects/records/object_effects.h"
#include "imaging/core/pixels.h"
#include "imaging/kernels/color.h"
#include "imaging/kernels/color_key.h"
#include "imaging/kernels/mix.h"
#include "imaging/kernels/neighbours.h"
#include "imaging/kernels/rows.h"

namespace {

struct Frame {
    LTaskContext& task;
    LImageBuffer& image;
    const MVEffectParams& params;
    int64_t time;

    double Value(std::string_view key = "") const {  // curves may leave the range between two keys
        const MVEffectParamNumber& field = params.GetField(key);
        const auto& [initial, minimum, maximum] = field.Type().range;
        return std::clamp(field.GetValueAtTime(static_cast<double>(time)), minimum, maximum);
    }
    double Part(std::string_view key = "") const { return Value(key) / 100; }  // of a percentage
    LGuiColor Color(std::string_view red, std::string_view green, std::string_view blue) const {
        const auto channel = [&](std::string_view key) { return static_cast<uint8_t>(Value(key)); };
        return {channel(red), channel(green), channel(blue)};
    }
};

void blackWhite(const Frame& frame) { FilterGrayscaleMix(frame.task, frame.image, frame.Part()); }
void sepia(const Frame& frame) { SepiaImage(frame.task, frame.image, frame.Part()); }
void negative(const Frame& frame) { InvertImage(frame.task, frame.image, frame.Part()); }

void noise(const Frame& frame) {
    const auto strength = static_cast<uint32_t>(frame.Part("intensity") * 255);
    const auto spread = static_cast<uint32_t>(frame.Part("saturation") * 127);  // between the channels of a grain
    const auto share = static_cast<uint32_t>(frame.Part("coverage") * 10000);
    if (strength == 0 || share == 0) return;
    ChangePixels(frame.task, frame.image, [&](uint32_t* pixels, int count, int x, int y) {
        // The same grains whenever this frame is drawn.
        std::mt19937 random(static_cast<uint32_t>(frame.time * 104729 + y * 7919 + x));
        for (int i = 0; i < count; ++i) {
            if (random() % 10000 >= share) continue;
            const auto grain = static_cast<uint32_t>(random() % 255);
            const auto mixed = [&](int shift) {
                const uint32_t channel = grain + (spread ? static_cast<uint32_t>(random() % spread) : 0);
                return ((channel & 255) * strength + (pixels[i] >> shift & 255) * (255 - strength)) / 255;
            };
            pixels[i] = MakeArgb(pixels[i] >> 24, mixed(16), mixed(8), mixed(0));
        }
    });
}

void colorAdjust(const Frame& frame) {
    const LColorLevels levels = {static_cast<int>(frame.Value("brightness")), static_cast<int>(frame.Value("contrast")),
                                 frame.Value("gamma")};
    if (levels != LColorLevels()) FilterApplyLut(frame.task, frame.image, levels.MakeTable());
}

void edges(const Frame& frame) {
    LImageBuffer found;
    if (DetectEdges(found, frame.image)) MixImages(frame.image, frame.image, found, frame.Part());
}

void posterize(const Frame& frame) {
    LImageBuffer few;
    if (!few.CopyFrom(frame.image) || PosterizeImage(frame.task, few) != LResult::Done) return;
    MixImages(frame.image, frame.image, few, frame.Part());
}

// Moves the channels away from their mean, or towards it.
void saturation(const Frame& frame) {
    const double amount = std::round(frame.Value());
    const double nearGrey = amount < -89 ? std::pow(amount + 90, 3) - 90 : amount;
    const auto factor = static_cast<float>(amount > 0 ? std::pow(3, amount / 100) : std::pow(10, nearGrey / 100));
    ChangePixels(frame.task, frame.image, [&](uint32_t* pixels, int count, int, int) {
        for (int i = 0; i < count; ++i) {
            const uint32_t pixel = pixels[i];
            const auto channel = [&](int shift) { return static_cast<int>(pixel >> shift & 255); };
            const int mean = (channel(16) + channel(8) + channel(0)) / 3;
            const auto moved = [&](int shift) {
                const float value =
                    static_cast<float>(channel(shift) - mean) * factor + static_cast<float>(mean) + 0.5f;
                return static_cast<uint32_t>(std::clamp(value, 0.0f, 255.0f));
            };
            pixels[i] = MakeArgb(pixel >> 24, moved(16), moved(8), moved(0));
        }
    });
}

void hue(const Frame& frame) {
    LColorMatrix::ForHue(static_cast<int>(std::lround(frame.Value()))).Apply(frame.task, frame.image);
}

void temperature(const Frame& frame) {
    const int shift = static_cast<int>(std::lround(frame.Value())), amount = std::abs(shift);
    if (shift == 0) return;
    const auto gains = [&](int most) { return static_cast<uint8_t>(most * amount / 128); };
    const auto keeps = [&](int most) {
        return static_cast<uint8_t>(255 - (most * amount + (shift < 0 ? 127 : 0)) / 128);
    };
    const LColorMatrix warm = {{{255, 0, 0}, {gains(50), keeps(50), 0}, {gains(77), gains(77), keeps(155)}}};
    const LColorMatrix cold = {{{keeps(155), gains(77), gains(77)}, {0, keeps(50), gains(50)}, {0, 0, 255}}};
    (shift > 0 ? warm : cold).Apply(frame.task, frame.image);
}

void greenScreen(const Frame& frame) {
    const LColorKey key(frame.Color("r", "g", "b"), static_cast<int>(frame.Value("bg")),
                        static_cast<int>(frame.Value("fg")), static_cast<LKeyDistance>(frame.Value("mode")));
    ChromaKeyImage(frame.task, frame.image, key, frame.Part("fe"));
}

void tint(const Frame& frame) {
    const double part = frame.Part("intensity");
    const auto table = [&](uint8_t color) {
        LColorTable values;
        for (int i = 0; i < 256; ++i)
            values[i] = static_cast<uint8_t>(static_cast<int>(color * part) + static_cast<int>(i * (1 - part)));
        return values;
    };
    const LGuiColor color = frame.Color("red", "green", "blue");
    FilterApplyLut(frame.task, frame.image, table(color.red), table(color.green), table(color.blue));
}

// What is brighter than the mean takes the second colour.
void twoTone(const Frame& frame) {
    std::atomic<uint64_t> sum = 0;
    ChangePixels(frame.task, frame.image, [&](uint32_t* pixels, int count, int, int) {
        uint64_t row = 0;
        for (int i = 0; i < count; ++i) {
            row += ((pixels[i] >> 16 & 255) * 306 + (pixels[i] >> 8 & 255) * 601 + (pixels[i] & 255) * 117 + 512) >> 10;
        }
        sum += row;
    });
    const uint64_t count = uint64_t{1} * frame.image.GetWidth() * frame.image.GetHeight();
    TwoToneImage(frame.task, frame.image, static_cast<int>(sum / count), frame.Color("ra", "ga", "ba"),
                 frame.Color("rb", "gb", "bb"));
}

constexpr struct {
    int effectId;
    void (*apply)(const Frame&);
} kColorEffects[] = {
    {EffectBlackWhite, blackWhite},
    {EffectSepia, sepia},
    {EffectNegative, negative},
    {EffectNoise, noise},
    {EffectColorAdjust, colorAdjust},
    {EffectEdges, edges},
    {EffectPosterize, posterize},
    {EffectSaturation, saturation},
    {EffectHue, hue},
    {EffectTemperature, temperature},
    {EffectGreenScreen, greenScreen},
    {EffectTint, tint},
    {EffectTwoTone, twoTone},
};

class LColorEffectFilter : public LVideoEffectFilter32 {
public:
    LColorEffectFilter(LMediaSourceRef upstream, std::unique_ptr<MVEffectParams> params, void (*apply)(const Frame&))
        : LVideoEffectFilter32(std::move(upstream)), params_(std::move(params)), apply_(apply) {}

private:
    void ChangeFrame(LTaskContext& task, LVideoFrame& frame) override {
        apply_({task, frame.image, *params_, frame.time});
    }

    const std::unique_ptr<MVEffectParams> params_;
    void (*const apply_)(const Frame&);
};

}  // namespace

LMediaSourceRef MakeColorEffect(const MVEffect& effect, const LMediaSourceRef& upstream) {
    const auto found = std::ranges::find(kColorEffects, effect.effectId, [](const auto& row) { return row.effectId; });
    if (found == std::end(kColorEffects)) return nullptr;
    auto params = CreateEffectParameterSet(effect);
    return params ? MakeCounted<LColorEffectFilter>(upstream, std::move(params), found->apply) : nullptr;
}
