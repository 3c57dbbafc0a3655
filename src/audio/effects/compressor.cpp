/*
 * Evens out loudness by measuring the sound in short blocks and scaling the samples with a
 * gradually moving gain. Apply gathers the settings and wraps the input in a source, or hands the
 * input back when there is nothing to do. For each block, the source looks up the gain that suits
 * the level of the following block, limits how far it may move in dB, and derives a change per
 * frame. The gain carries over between blocks, so they must be processed in order after a restart.
 */
#include <algorithm>
#include <cmath>

#include "audio/core/process.h"
#include "audio/core/samples.h"
#include "audio/effects/effects.h"

namespace {

constexpr int32_t kPeak = 0x3FFFFF;
constexpr int64_t kLongestBlock = 4096;
constexpr double kBlockMilliseconds = 20;

// A gain of 42 dB is a factor of about 125.9. In Q24 that is about 2.11e9, just below the int32_t
// maximum of about 2.147e9.
constexpr double kHighestGain = 42;  // in dB; the greatest gain that Q24 can hold

// An index into the parameters of kTable, not a ratio; it must match the place of the slope there.
constexpr int kRatio = 1;
constexpr double kLeastRatio = 1, kGreatestRatio = 5;

double SlopeToFactor(double slope) { return std::pow(10, slope / -20); }
double FactorToSlope(double factor) { return factor > 0 ? -20 * std::log10(factor) : kGreatestRatio; }

constexpr LSoundEffectTable kTable = {
    "Компрессор",
    2,
    {{"Порог", "dB", LSoundParamKind::SignedByte, -48, 12, -48},
     {"Соотношение", "", LSoundParamKind::Double, kLeastRatio, kGreatestRatio, 1, 0.08},
     {"Время атаки", "ms", LSoundParamKind::Int64, 1, 1000, 20},
     {"Предел", "dB", LSoundParamKind::SignedByte, -48, 12, 12},
     {"Время спада", "ms", LSoundParamKind::Int64, 1, 1000, 500}},
    {{"Общий уровень голоса", {-10, 0, 100, 4, kKeepSetting}}, {"ТВ / Радио реклама", {-6, 0, 100, 3, kKeepSetting}}},
    {{8192, LChunkKind::Int32, 0, DecibelsToStoredGain, StoredGainToDecibels},
     {8193, LChunkKind::Float, kRatio, SlopeToFactor, FactorToSlope},
     {8194, LChunkKind::Int32, 2},
     {.tag = 8198, .kind = LChunkKind::Int32, .param = 4, .isYounger = true},
     {8195, LChunkKind::Int32, 3, DecibelsToStoredGain, StoredGainToDecibels}}};

struct Settings {
    double threshold, slope, attack, limit, release;

    // Returns the gain in dB for a sound with the given level.
    double Gain(int level) const {
        // With threshold -30, slope 0.5 and limit 0, a level of -10 gets 5 dB, and levels of -30
        // or less get 15 dB. At level 4 this term is 0, and the next line subtracts the 4 dB above
        // the limit.
        const double bent = slope * (limit - std::max(std::min<double>(level, limit), threshold));
        return std::min(bent - std::max(level - limit, 0.0), kHighestGain);
    }
};

// Measures blocks of 20 ms. Within each block, the gain changes gradually to that of the next block.
class LSoundCompressorSource : public LSoundBlockProcessor {
public:
    LSoundCompressorSource(const LSoundSource& input, const Settings& settings)
        : LSoundBlockProcessor(input, std::clamp<int64_t>(input->GetSampleRate() / 50, 1, kLongestBlock), 1),
          settings_(settings) {
        SetPeak(kPeak);
    }

private:
    void Restart() override { isFirst_ = true; }

    void ProcessBlock(int32_t* samples) override {
        // The first block has no earlier gain to move from, so it starts directly at the gain for
        // its own level.
        if (isFirst_) {
            decibels_ = settings_.Gain(Level(0));
            gain_ = target_ = ToGain(decibels_);
            step_ = 0;
        }
        isFirst_ = false;
        const int64_t start = target_;
        // At the end of the sound, the gain continues to change at the same rate.
        if (input_->GetPosition() <= input_->GetLength()) {
            // Attack and release are the times for a change of 10 dB. A release of 500 ms allows a
            // rise of 0.4 dB per block, an attack of 20 ms a fall of 10 dB.
            const double most = 10 * kBlockMilliseconds / settings_.release;
            const double least = -10 * kBlockMilliseconds / settings_.attack;
            decibels_ += std::clamp(settings_.Gain(Level(1)) - decibels_, least, most);
            target_ = ToGain(decibels_);
            const int64_t frames = BlockFrames();
            // A fall covers about four fifths of the distance to the target within the block. A
            // rise is slower: it aims at the middle between the old and new targets and covers
            // half of that distance. What remains is left to later blocks, because gain_ isn't set
            // to target_ here.
            step_ = target_ < gain_ ? (target_ - gain_) / (frames + frames / 4)
                                    : ((target_ + start) / 2 - gain_) / (2 * frames);
        }
        for (int64_t i = 0; i < BlockFrames(); i++) {
            // The steps may lead outside the valid range.
            const int32_t gain = SaturateSample(std::max<int64_t>(gain_, 0));
            for (int channel = 0; channel < GetChannels(); channel++, samples++)
                *samples = MultiplyGain(*samples, gain);
            gain_ += step_;
        }
    }

    int Level(int block) const {
        return MeanSquareToDecibels(GetSampleMeanSquare(Block(block), BlockFrames(), GetChannels()));
    }
    static int64_t ToGain(double decibels) { return int64_t(std::pow(10, decibels / 20) * kUnityGain); }

    int64_t Memory() const override { return GetSampleRate(); }  // in this time the gain can rise by 20 dB
    int64_t RunUp() const override { return Memory(); }

    const Settings settings_;
    bool isFirst_ = true;
    double decibels_ = 0;                       // the gain at the end of the last block
    int64_t gain_ = 0, target_ = 0, step_ = 0;  // in Q24; `step_` is the change per frame
};

}  // namespace

LSoundCompressorEffect::LSoundCompressorEffect(double threshold, double slope, double attackMilliseconds, double limit,
                                               double releaseMilliseconds)
    : LSoundTableEffect(kTable, {threshold, slope, attackMilliseconds, limit, releaseMilliseconds}) {}

LSoundSource LSoundCompressorEffect::Apply(const LSoundSource& input) const {
    // The values follow the order of both kTable and the fields of Settings. At least 1 ms for
    // attack and release keeps ProcessBlock from dividing by 0.
    const Settings settings = {Value(0), Value(1), std::max(Value(2), 1.0), Value(3), std::max(Value(4), 1.0)};
    // Slope 0 raises nothing, and a limit of 12 dB is about full scale, as 0 dB is a quarter of
    // it.
    const bool changesNothing = settings.threshold >= 12 && settings.limit >= 12 && settings.slope == 0;
    if (IsBypassed() || changesNothing || !input->IsUsable()) return input;
    return MakeCounted<LSoundCompressorSource>(input, settings);
}

LSoundEffectParamInfo LSoundCompressorEffect::GetParameterInfo(int number) const {
    LSoundEffectParamInfo info = LSoundTableEffect::GetParameterInfo(number);
    // Limits only the reported value. The stored slope can be 0, as in the presets, and Apply uses
    // it unchanged.
    if (number == kRatio) info.value = std::clamp(info.value, kLeastRatio, kGreatestRatio);
    return info;
}
