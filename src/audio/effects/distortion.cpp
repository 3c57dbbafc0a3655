/*
 * Distorts a sound by passing each sample through a fixed curve, then blending the result with the
 * original. The effect converts its settings to a degree from 0 to 1 and a level in sample units,
 * from which the source's constructor computes the slopes and offsets of the curve. Processing
 * only reads these, so no sample depends on an earlier one.
 */
#include <algorithm>
#include <cmath>

#include "audio/core/process.h"
#include "audio/core/samples.h"
#include "audio/effects/effects.h"

namespace {

constexpr double kZeroDecibels = 131072;

double LevelToSamples(double decibels) {
    return std::trunc(std::pow(10, std::clamp(decibels, -127.0, 36.0) / 20) * kZeroDecibels);
}
double SamplesToLevel(double level) {
    // A stored level of 0 has no logarithm, so it becomes the silent level.
    return level > 0 ? RoundDecibels(20 * std::log10(level / kZeroDecibels)) : kSilentLevel;
}

constexpr LSoundEffectTable kTable = {
    "Искажение",
    5,
    {{"Градус", "%", LSoundParamKind::Double, 0, 100, 50, 1},
     {"Уровень", "dB", LSoundParamKind::SignedByte, -20, 12, -8, 1}},
    {{"Клип", {100, -20}}, {"Тяжелый", {60, -12}}, {"Средний", {30, -6}}, {"Легкий", {10, 0}}},
    {{8192, LChunkKind::Float, 0, [](double percent) { return percent / 100; }, [](double part) { return part * 100; }},
     {8193, LChunkKind::Int32, 1, LevelToSamples, SamplesToLevel}}};

// Maps samples with a curve of three straight lines, which meet at a quarter of the level and at the level. Negative
// samples are treated symmetrically.
class LSoundDistortionSource : public LSoundProcessor {
public:
    LSoundDistortionSource(const LSoundSource& input, double degree, int32_t level, int mixPercent)
        : LSoundProcessor(input), bend_(level / 4), level_(level), mixPercent_(mixPercent) {
        // The first two slopes are chosen so that a sample exactly at the level keeps its value: a
        // quarter of the way at 4 - 3 * middle plus three quarters at middle gives 1. Degree 0
        // makes all slopes 1; degree 1 makes the last one 0, which clips at the level.
        const double middle = 1 - 0.22 * degree;
        slopes_[0] = int32_t((4 - 3 * middle) * kUnityGain);
        slopes_[1] = int32_t(middle * kUnityGain);
        slopes_[2] = int32_t((1 - degree) * kUnityGain);
        // The offsets join the lines without a jump. With degree 0.5 and level 1000, the slopes
        // are 1.33, 0.89 and 0.5 and the offsets about 0, 110 and 500, so 2000 becomes 1500.
        offsets_[1] = MultiplyGain(bend_, slopes_[0]) - MultiplyGain(bend_, slopes_[1]);
        offsets_[2] = MultiplyGain(level_, slopes_[1]) - MultiplyGain(level_, slopes_[2]) + offsets_[1];
    }

private:
    void Process(int32_t* samples, int64_t frames) override {
        for (int64_t i = 0; i < frames * GetChannels(); i++) {
            const int32_t sample = samples[i];
            // Widened first, because the absolute value of the lowest int32_t doesn't fit into 32
            // bits.
            const int64_t height = std::abs(int64_t{sample});
            const int piece = height < bend_ ? 0 : height < level_ ? 1 : 2;
            const int32_t bent =
                MultiplyGain(sample, slopes_[piece]) + (sample < 0 ? -offsets_[piece] : offsets_[piece]);
            samples[i] =
                mixPercent_ == 100
                    ? bent
                    : SaturateSample((int64_t{bent} * mixPercent_ + int64_t{sample} * (100 - mixPercent_)) / 100);
        }
    }

    const int32_t bend_, level_;
    const int mixPercent_;
    int32_t slopes_[3];  // in Q24
    int32_t offsets_[3] = {};
};

}  // namespace

LSoundDistortionEffect::LSoundDistortionEffect(double degreePercent, double level, int mixPercent)
    : LSoundTableEffect(kTable, {degreePercent, level}), mixPercent_(std::clamp(mixPercent, 0, 100)) {}

LSoundSource LSoundDistortionEffect::Apply(const LSoundSource& input) const {
    return MakeCounted<LSoundDistortionSource>(input, std::clamp(Value(0) / 100, 0.0, 1.0),
                                               int32_t(LevelToSamples(Value(1))), mixPercent_);
}
