/*
 * Adds echoes with a feedback delay line: each output sample is the input plus a reduced copy of
 * the output from one delay earlier. As the line stores output rather than input, one stored value
 * produces a whole series of fading repeats. The effect limits gain and delay before it creates
 * the source, which keeps the line and its place in it from one call to the next.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "audio/core/process.h"
#include "audio/core/samples.h"
#include "audio/effects/effects.h"
#include "corelib/base/geometry.h"

namespace {

constexpr double kShortest = 1, kLongest = 4000;  // in milliseconds
constexpr int64_t kFewestSamples = 20;            // the minimum length of the delay line
constexpr double kInaudible = 1e-4;               // -80 dB
constexpr int64_t kLongestMemory = 10;            // in seconds

constexpr LSoundEffectTable kTable = {"Эхо",
                                      3,
                                      {{"Усиление", "%", LSoundParamKind::Int32, 1, 99, 50},
                                       {"Время", "ms", LSoundParamKind::Int64, kShortest, kLongest, 1000}},
                                      {{"Гостиная", {10, 50}}, {"Пещера", {40, 400}}, {"Гранд-Каньон", {75, 750}}},
                                      {{8193, LChunkKind::Int32, 0},
                                       {8194, LChunkKind::Int32, 1},
                                       {.tag = 8195, .kind = LChunkKind::Int64, .param = 1, .isYounger = true}}};

class LSoundEchoSource : public LSoundProcessor {
public:
    LSoundEchoSource(const LSoundSource& input, int gainPercent, int64_t delay)
        : LSoundProcessor(input),
          gainQ9_(gainPercent * 512 / 100),
          delayLine_(std::max(delay * GetChannels(), kFewestSamples)) {
        SetPeak(std::max(GetPeak(), kUnknownPeak));
    }

private:
    void Process(int32_t* samples, int64_t frames) override {
        for (int64_t count = frames * GetChannels(); count > 0;) {
            // Ends each run at the end of the line, so that the inner loop needs no check for
            // wrapping.
            const int64_t run = std::min<int64_t>(count, int64_t(delayLine_.size()) - place_);
            for (int64_t i = 0; i < run; i++) {
                int32_t& delayed = delayLine_[place_ + i];
                // The slot still holds the output of one delay ago, and is replaced after it is
                // read. At 50 %, a single sample of 1000 returns as 500, 250 and 125. Saturating
                // before storing keeps the feedback within the sample range.
                samples[i] = delayed = SaturateSample(samples[i] + ((int64_t{gainQ9_} * delayed) >> 9));
            }
            place_ = (place_ + run) % int64_t(delayLine_.size());
            samples += run;
            count -= run;
        }
    }

    // The place can stay where it is, since every position in a silent ring is equivalent.
    void Restart() override { std::ranges::fill(delayLine_, 0); }

    int64_t Memory() const override {
        if (gainQ9_ == 0) return 0;
        // Counts the repeats until an echo falls to -80 dB. At 10 % that takes 4, so 200 ms with a
        // delay of 50 ms. At 50 % it takes 14, which the limit of 10 seconds cuts short if the
        // delay is 1000 ms.
        const double repeats = std::ceil(std::log(kInaudible) / std::log(gainQ9_ / 512.0));
        return std::min(int64_t(repeats) * int64_t(delayLine_.size()) / GetChannels(),
                        kLongestMemory * GetSampleRate());
    }

    const int gainQ9_;
    std::vector<int32_t> delayLine_;  // the most recent output of all channels, interleaved
    int64_t place_ = 0;
};

}  // namespace

LSoundEchoEffect::LSoundEchoEffect(double percent, double milliseconds)
    : LSoundTableEffect(kTable, {percent, std::clamp(milliseconds, kShortest, kLongest)}) {}

LSoundSource LSoundEchoEffect::Apply(const LSoundSource& input) const {
    const int gain = int(std::clamp(Value(0), 0.0, 99.0));  // with 100 % or more, echoes would never end
    const auto milliseconds = int64_t(std::clamp(Value(1), kShortest, kLongest));
    return MakeCounted<LSoundEchoSource>(input, gain, MillisecondsToSamples(milliseconds, input->GetSampleRate()));
}
