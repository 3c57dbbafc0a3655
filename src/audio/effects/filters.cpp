// High-pass and low-pass filters.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "audio/core/process.h"
#include "audio/core/samples.h"
#include "audio/effects/effects.h"

namespace {

using std::numbers::pi;

// Returns for how many frames a filter rings: two periods of its frequency.
int64_t Ringing(double hertz, int32_t sampleRate) { return int64_t(2 * sampleRate / hertz); }

// After the end of a sound, the output of a filter decays to denormal numbers, which make processors a hundred times
// slower. So each block starts without them.
double DropTiny(double value) { return std::abs(value) < 1e-30 ? 0 : value; }

// A Butterworth filter of second order. Its state must have more than 32 bits: with rounded values, a filter at 10 Hz
// would add an offset as loud as the sound.
class LBiquadHighPass {
public:
    LBiquadHighPass(double hertz, int32_t sampleRate, int channels) : histories_(channels) {
        const double angle = 2 * pi * hertz / sampleRate, alpha = std::sin(angle) / 1.414, scale = 1 / (1 + alpha);
        a1_ = -2 * std::cos(angle) * scale;
        a2_ = (1 - alpha) * scale;
        b0_ = (1 + std::cos(angle)) / 2 * scale;
        b1_ = -2 * b0_;
    }

    void Process(int32_t* samples, int64_t frames) {
        const int channels = int(histories_.size());
        for (int channel = 0; channel < channels; channel++) {
            History history = histories_[channel];
            for (int64_t i = channel; i < frames * channels; i += channels) {
                const double x = samples[i];
                const double y = (x + history.x2) * b0_ + history.x1 * b1_ - history.y1 * a1_ - history.y2 * a2_;
                history = {x, history.x1, y, history.y1};
                samples[i] = SaturateSample(std::llrint(y));
            }
            histories_[channel] = {history.x1, history.x2, DropTiny(history.y1), DropTiny(history.y2)};
        }
    }

    void Clear() { std::ranges::fill(histories_, History{}); }

private:
    struct History {
        double x1 = 0, x2 = 0, y1 = 0, y2 = 0;  // the last two samples of input and output
    };
    double a1_, a2_, b0_, b1_;
    std::vector<History> histories_;  // one for each channel
};

class LSoundHighPassSource : public LSoundProcessor {
public:
    LSoundHighPassSource(const LSoundSource& input, double hertz)
        : LSoundProcessor(input), hertz_(hertz), filter_(hertz, GetSampleRate(), GetChannels()) {
        SetPeak(std::max(GetPeak(), kUnknownPeak));
    }

private:
    void Process(int32_t* samples, int64_t frames) override { filter_.Process(samples, frames); }
    void Restart() override { filter_.Clear(); }
    int64_t Memory() const override { return Ringing(hertz_, GetSampleRate()); }
    int64_t RunUp() const override { return Memory(); }

    const double hertz_;
    LBiquadHighPass filter_;
};

constexpr LSoundEffectTable kLowPassTable = {"ФНЧ",
                                             15,
                                             {{"Частота", "Гц", LSoundParamKind::Int32, 1, 20000, 1600}},
                                             {{"Только очень низкие частоты", {50}},
                                              {"Только бас", {330}},
                                              {"Разборчивый человеческий голос", {3400}},
                                              {"Очистка гитары", {5000}},
                                              {"Обрезать высокие частоты", {8000}},
                                              {"Очистка человеческого голоса", {10000}},
                                              {"Обрезать очень высокие частоты", {12000}},
                                              {"Обрезать неслышимые высокие частоты", {20000}}},
                                             {{8192, LChunkKind::Int32, 0}}};

// A filter of first order: the level falls by 6 dB for each octave above the frequency.
class LSoundLowPassSource : public LSoundProcessor {
public:
    LSoundLowPassSource(const LSoundSource& input, double hertz)
        : LSoundProcessor(input),
          hertz_(hertz),
          share_(1 - std::exp(-2 * pi * hertz / GetSampleRate())),
          levels_(GetChannels()) {}

private:
    void Process(int32_t* samples, int64_t frames) override {
        const int channels = GetChannels();
        for (int channel = 0; channel < channels; channel++) {
            double level = levels_[channel];
            for (int64_t i = channel; i < frames * channels; i += channels) {
                level += (samples[i] - level) * share_;
                samples[i] = int32_t(std::lrint(level));
            }
            levels_[channel] = DropTiny(level);
        }
    }
    void Restart() override { std::ranges::fill(levels_, 0.0); }
    int64_t Memory() const override { return Ringing(hertz_, GetSampleRate()); }
    int64_t RunUp() const override { return Memory(); }

    const double hertz_;
    const double share_;          // how far the output moves towards each sample, from 0 to 1
    std::vector<double> levels_;  // the last output of each channel
};

}  // namespace

LSoundSource LSoundHighPassEffect::Apply(const LSoundSource& input) const {
    const double highest = input->GetSampleRate() / 2.0;
    return MakeCounted<LSoundHighPassSource>(input, std::min(hertz_ > 0 ? hertz_ : 10.0, highest));
}

LSoundLowPassEffect::LSoundLowPassEffect(double hertz) : LSoundTableEffect(kLowPassTable, {hertz}) {}

LSoundSource LSoundLowPassEffect::Apply(const LSoundSource& input) const {
    return MakeCounted<LSoundLowPassSource>(input, std::max(Value(0), 1.0));
}
