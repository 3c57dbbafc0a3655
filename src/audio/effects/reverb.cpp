/*
 * Adds reverberation to a sound while passing on the sound itself. For each frame, the first two
 * channels are mixed into one quiet input, which runs through the delay lines of each side; the
 * result is added to that side's channel, and further channels get only their own sound. The
 * effect converts its parameters to the gains and filter factors in Settings, which stay fixed for
 * the life of a source. The delay lines carry the sound from block to block until Restart empties
 * them.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <vector>

#include "audio/core/process.h"
#include "audio/core/samples.h"
#include "audio/effects/effects.h"

namespace {

// In milliseconds; above about 4300 the reverberation would become louder by itself.
constexpr double kLongestDecay = 4000;
constexpr int kCombs = 8, kAllPasses = 4;

// Apply reads the parameters by their index here, so their order matters: Value(0) is the decay
// and Value(1) the diffusion.
constexpr LSoundEffectTable kTable = {"Реверберация",
                                      8,
                                      {{"Затухание", "ms", LSoundParamKind::Int32, 1, kLongestDecay, 100},
                                       {"Рассеивание", "%", LSoundParamKind::Byte, 0, 100, 20},
                                       {"Необработанный", "dB", LSoundParamKind::SignedByte, -127, 40, 0, kAnyValue},
                                       {"Обработанный", "dB", LSoundParamKind::SignedByte, -127, 40, 0, kAnyValue}},
                                      {{"Гостиная", {50, 50, 0, 0}},
                                       {"Ванная", {250, 50, 0, 0}},
                                       {"Аудитория", {500, 50, 0, 0}},
                                       {"Ангар", {1000, 50, 0, 0}}},
                                      {{8193, LChunkKind::Int32, 0},
                                       {8194, LChunkKind::Int32, 1},
                                       {8195, LChunkKind::Int32, 2, DecibelsToStoredGain, StoredGainToDecibels},
                                       {8196, LChunkKind::Int32, 3, DecibelsToStoredGain, StoredGainToDecibels}}};

// The lengths of the delay lines at 44100 Hz, for each side.
constexpr int kCombLengths[2][kCombs] = {{1116, 1188, 1277, 1356, 1422, 1491, 1557, 1617},
                                         {1139, 1211, 1300, 1379, 1455, 1514, 1580, 1640}};
constexpr int kAllPassLengths[2][kAllPasses] = {{556, 441, 341, 225}, {579, 464, 364, 248}};

// Decaying sound ends in denormal numbers, which make processors a hundred times slower.
inline float DropTiny(float value) { return std::abs(value) < std::numeric_limits<float>::min() ? 0 : value; }

// A ring of past values. Current is the oldest one, written as many frames ago as the line is
// long, and must be read before it is overwritten.
class DelayLine {
public:
    void SetLength(int length, int32_t sampleRate) {
        // Keeps the delay equal in time at other rates: 1116 values at 44100 Hz become 558 at
        // 22050 Hz. At least one value is needed, since Current has no check for an empty line.
        line_.resize(size_t(std::max(1.0F, float(length) * (float(sampleRate) / 44100))));
    }
    void Clear() { std::ranges::fill(line_, 0.0F); }

    float& Current() { return line_[place_]; }
    void Advance() { place_ = place_ + 1 == line_.size() ? 0 : place_ + 1; }

private:
    std::vector<float> line_;
    size_t place_ = 0;
};

// An echo that repeats at the length of the line, quieter each time. Without damping, with a
// feedback of 0.7 and a line of 3 values, a 1 at frame 0 comes out as 1 at frame 3, 0.7 at frame 6
// and 0.49 at frame 9.
struct Comb : DelayLine {
    float stored = 0;  // the smoothed output

    float Process(float input, float feedback, float damping) {
        const float output = DropTiny(Current());
        // Averages the output with earlier ones before it is fed back, so high frequencies die
        // away sooner than low ones.
        stored = DropTiny(output * (1 - damping) + stored * damping);
        Current() = input + stored * feedback;
        Advance();
        return output;
    }
};

// Makes the echoes denser. A single 1 comes out as -1 at once, then as 1, 0.5, 0.25 and so on, one
// line length apart.
struct AllPass : DelayLine {
    float Process(float input) {
        const float delayed = DropTiny(Current());
        Current() = input + delayed * 0.5F;
        Advance();
        return delayed - input;
    }
};

// The reverberation of one side.
struct Side {
    std::array<Comb, kCombs> combs;
    std::array<AllPass, kAllPasses> allPasses;

    float Process(float input, float feedback, float damping) {
        float sum = 0;
        // The combs work side by side on the same input and their outputs are added, while the
        // all-pass filters each take the output of the one before.
        for (Comb& comb : combs) sum += comb.Process(input, feedback, damping);
        for (AllPass& allPass : allPasses) sum = allPass.Process(sum);
        return sum;
    }
};

struct Settings {
    float feedback, damping, roomGain, ownGain;
};

class LSoundReverbSource : public LSoundProcessor {
public:
    // Mono needs one side only. Process uses a side just for channels 0 and 1, so it never goes
    // beyond `sides_`.
    LSoundReverbSource(const LSoundSource& input, const Settings& settings)
        : LSoundProcessor(input), settings_(settings), sides_(GetChannels() > 1 ? 2 : 1) {
        SetPeak(std::max(GetPeak(), kUnknownPeak));
        for (size_t side = 0; side < sides_.size(); side++) {
            for (int i = 0; i < kCombs; i++) sides_[side].combs[i].SetLength(kCombLengths[side][i], GetSampleRate());
            for (int i = 0; i < kAllPasses; i++)
                sides_[side].allPasses[i].SetLength(kAllPassLengths[side][i], GetSampleRate());
        }
    }

private:
    void Process(int32_t* samples, int64_t frames) override {
        constexpr float kInputGain = 0.015F;
        const auto [feedback, damping, roomGain, ownGain] = settings_;
        const int channels = GetChannels();
        for (int64_t i = 0; i < frames; i++, samples += channels) {
            // Must be computed before the loop over the channels, which overwrites the samples it
            // is made from.
            const float input = (float(samples[0]) + (channels > 1 ? float(samples[1]) : 0)) * kInputGain;
            for (int channel = 0; channel < channels; channel++) {
                float output = float(samples[channel]) * ownGain;
                if (channel < 2) output += sides_[channel].Process(input, feedback, damping) * roomGain;
                samples[channel] = SaturateSample(int64_t(output));
            }
        }
    }

    void Restart() override {
        for (Side& side : sides_) {
            // The smoothed output has to go as well, or the old sound would be fed back into the
            // empty line.
            for (Comb& comb : side.combs) comb.Clear(), comb.stored = 0;
            for (AllPass& allPass : side.allPasses) allPass.Clear();
        }
    }

    int64_t RunUp() const override { return kSoundBlock; }

    int64_t Memory() const override {  // the time until the output of the slowest comb filter has fallen by 80 dB
        // Counts the passes through the longest line. A feedback of 0.7 needs about 26 passes of
        // 1640 / 44100 seconds, which is nearly one second; 0.98 needs about 456, or 17 seconds.
        return int64_t(std::log(1e-4) / std::log(settings_.feedback) * kCombLengths[1][kCombs - 1] / 44100 *
                       GetSampleRate());
    }

    const Settings settings_;
    std::vector<Side> sides_;
};

}  // namespace

LSoundReverbEffect::LSoundReverbEffect(double decayMilliseconds, double diffusionPercent, double roomLevel,
                                       double ownLevel)
    : LSoundTableEffect(kTable, {decayMilliseconds, diffusionPercent, roomLevel, ownLevel}) {}

LSoundSource LSoundReverbEffect::Apply(const LSoundSource& input) const {
    const auto gain = [](double level) { return float(std::pow(10, std::clamp(level, -127.0, 127.0) / 20)); };
    // The feedback runs from 0.7 to 0.98, so it stays below 1 and the echoes fade: a decay of 1000
    // gives 0.25 * 0.28 + 0.7 = 0.77. A diffusion of 50 percent gives a damping of 0.2.
    const Settings settings = {float(std::clamp(Value(0), 0.0, kLongestDecay) / kLongestDecay * 0.28 + 0.7),
                               float(std::clamp(Value(1), 0.0, 100.0) / 100 * 0.4), 3 * gain(Value(2)),
                               2 * gain(Value(3))};
    return MakeCounted<LSoundReverbSource>(input, settings);
}
