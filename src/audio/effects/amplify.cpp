/*
 * Makes a sound louder or quieter by a fixed factor. The percentage becomes an integer gain in
 * which 512 means unchanged, and the source applies it to each block in place.
 */
#include <cmath>

#include "audio/core/process.h"
#include "audio/core/samples.h"
#include "audio/effects/effects.h"

namespace {

// Conversion to a gain truncates and conversion back rounds up, which restores whole percentages:
// with a unity of 512, 33% becomes 168, and 168 gives 32.8, so 33 again.
constexpr LSoundEffectTable kTable = {
    "Усиление",
    1,
    {{"Процент усиления", "%", LSoundParamKind::Int32, 1, 400, 100}},
    {{"Четверть громкости", {25}},
     {"Половина громкости", {50}},
     {"Двойная громкость", {200}},
     {"Тройная громкость", {300}}},
    {{8192, LChunkKind::Int32, 0, [](double percent) { return std::trunc(percent / 100 * kUnityGain); },
      [](double gain) { return std::ceil(gain / kUnityGain * 100); }}}};

class LSoundGainSource : public LSoundProcessor {
public:
    LSoundGainSource(const LSoundSource& input, int32_t gainQ9) : LSoundProcessor(input), gainQ9_(gainQ9) {
        // A smaller gain can't exceed the input's peak, which therefore stays valid.
        if (gainQ9 > 512) SetPeak(kUnknownPeak);
    }

private:
    void Process(int32_t* samples, int64_t frames) override {
        if (gainQ9_ != 512) ApplySampleGain(gainQ9_, samples, frames * GetChannels());
    }

    const int32_t gainQ9_;
};

}  // namespace

LSoundAmplifyEffect::LSoundAmplifyEffect(double percent) : LSoundTableEffect(kTable, {percent}) {}

LSoundSource LSoundAmplifyEffect::Apply(const LSoundSource& input) const {
    // 150% gives 768.
    return MakeCounted<LSoundGainSource>(input, SaturateSample(int64_t(Value(0) / 100 * 512)));
}
