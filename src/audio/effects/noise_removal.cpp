#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "audio/core/process.h"
#include "audio/core/samples.h"
#include "audio/effects/effects.h"

namespace {

constexpr int kBands = 4;
// In Hz; frequencies below the first one are removed.
constexpr std::array<double, kBands> kCorners = {50, 400, 1100, 2600};
constexpr std::array<int, kBands> kLevelOffsets = {3, 0, -3, 0};  // in dB

struct Band {
    std::vector<int32_t> samples;
    int32_t peak = 0;
};
using Bands = std::array<Band, kBands>;

// Splits a sound into bands with a sequence of first-order filters.
class Splitter {
public:
    Splitter(int32_t sampleRate, int channels) : states_(channels) {
        for (int i = 0; i < kBands; i++)
            shares_[i] = int32_t((1 - std::exp(-2 * std::numbers::pi * kCorners[i] / sampleRate)) * 256);
    }

    void Split(const int32_t* samples, int64_t frames, Bands& bands) {
        const int channels = int(states_.size());
        for (int channel = 0; channel < channels; channel++) {
            auto& [below, first, second, third] = states_[channel];
            for (int64_t i = channel; i < frames * channels; i += channels) {
                const int64_t sample = samples[i] - below / 256;
                const auto take = [i](Band& band, int64_t& state, int32_t share, int64_t rest) {
                    state += (rest - state / 256) * share;
                    band.samples[i] = SaturateSample(state / 256);
                    return rest - state / 256;
                };
                int64_t rest = take(bands[0], first, shares_[1], sample);
                rest = take(bands[1], second, shares_[2], rest);
                bands[3].samples[i] = SaturateSample(take(bands[2], third, shares_[3], rest));
                below += sample * shares_[0];
            }
        }
        for (Band& band : bands) band.peak = GetSamplePeak(band.samples.data(), frames, channels);
    }

    void Clear() { std::ranges::fill(states_, State{}); }

private:
    using State = std::array<int64_t, kBands>;  // the output of each filter, multiplied by 256
    std::array<int32_t, kBands> shares_;        // how far each filter follows a sample, in 256ths
    std::vector<State> states_;                 // one for each channel
};

class LSoundNoiseRemovalSource : public LSoundBlockProcessor {
public:
    LSoundNoiseRemovalSource(const LSoundSource& input, int level)
        : LSoundBlockProcessor(input, BlockLength(input->GetSampleRate()), 1),
          splitter_(GetSampleRate(), GetChannels()) {
        for (Bands* bands : {&current_, &next_})
            for (Band& band : *bands) band.samples.resize(BlockFrames() * GetChannels());
        for (int i = 0; i < kBands; i++)
            factors_[i] = SaturateSample(int64_t(65536 * std::pow(10, -(level + kLevelOffsets[i]) / 20.0)));
    }

private:
    static int64_t BlockLength(int32_t sampleRate) {
        return sampleRate < 600 ? 20 : std::min<int64_t>(sampleRate / 30, kSoundBlock);
    }

    void Restart() override {
        splitter_.Clear();
        isFirst_ = true;
    }

    void BlockArrived(const int32_t* samples) override {
        std::swap(current_, next_);
        splitter_.Split(samples, BlockFrames(), next_);
    }

    void ProcessBlock(int32_t* samples) override {
        FindSteps();
        const int channels = GetChannels();
        std::fill_n(samples, BlockFrames() * channels, 0);
        for (int band = 0; band < kBands; band++) {
            const int32_t* from = current_[band].samples.data();
            int32_t* to = samples;
            for (int64_t i = 0; i < BlockFrames(); i++, gains_[band] += steps_[band])
                for (int channel = 0; channel < channels; channel++) *to++ += MultiplyGain(*from++, gains_[band]);
        }
    }

    // A band opens within one block and closes within two; the lowest band closes within four.
    void FindSteps() {
        // The level of a band is its peak without the sound that leaks in from the neighbouring bands.
        const int32_t peaks[] = {next_[0].peak, next_[1].peak, next_[2].peak, next_[3].peak};
        const int32_t levels[kBands] = {peaks[0] - peaks[1] / 4, peaks[1] - peaks[0] / 16 - peaks[2] / 4,
                                        peaks[2] - peaks[1] / 8 - peaks[3] / 16, peaks[3] - peaks[2] / 8};
        for (int band = 0; band < kBands; band++) {
            const int32_t openness = std::clamp(MultiplyGain(levels[band], factors_[band]) - 512, 0, 2048);
            const int32_t target = openness * (kUnityGain / 2048);
            const int64_t frames = BlockFrames() * (target > gains_[band] ? 1 : band == 0 ? 4 : 2);
            if (isFirst_) gains_[band] = target;
            steps_[band] = int32_t((target - gains_[band]) / frames);
        }
        isFirst_ = false;
    }

    int64_t Memory() const override { return GetSampleRate(); }
    int64_t RunUp() const override { return Memory(); }

    Splitter splitter_;
    Bands current_, next_;
    bool isFirst_ = true;
    std::array<int32_t, kBands> factors_;  // in Q24; converts the level of a band to how far it is open
    std::array<int32_t, kBands> gains_{};  // in Q24
    std::array<int32_t, kBands> steps_{};  // the change of `gains_` per frame
};

}  // namespace

LSoundSource LSoundNoiseRemovalEffect::Apply(const LSoundSource& input) const {
    if (!input->IsUsable()) return input;
    return MakeCounted<LSoundNoiseRemovalSource>(input, std::clamp(level_, -124, 124));
}
