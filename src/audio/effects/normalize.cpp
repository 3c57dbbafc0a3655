#include "audio/effects/normalize.h"

#include <algorithm>
#include <vector>

#include "audio/core/samples.h"

namespace {

int32_t MeasurePeak(LSoundSourceBase& sound, int64_t start, int64_t end) {
    std::vector<int32_t> samples(size_t(kSoundBlock * sound.GetChannels()));
    int32_t peak = 0;
    sound.SetPosition(start);
    for (int64_t at = start; at < end; at += kSoundBlock) {
        const int64_t frames = std::min(kSoundBlock, end - at);
        sound.Read(samples.data(), frames);
        peak = std::max(peak, GetSamplePeak(samples.data(), frames, sound.GetChannels()));
    }
    return peak;
}

class LSoundNormalizeSource : public LSoundSourceFilter {
public:
    LSoundNormalizeSource(const LSoundSource& input, int64_t start, int64_t end, double percent)
        : LSoundSourceFilter(input),
          start_(std::max<int64_t>(start, 0)),
          end_(std::min(end, input->GetLength())),
          wanted_(percent / 100 * kPeak16Bit) {
        SetPeak(kUnknownPeak);
    }

    void Read(int32_t* samples, int64_t frames) override {
        if (!gainQ9_) {
            const int64_t position = GetPosition();
            const int32_t peak = MeasurePeak(*input_, start_, end_);
            input_->SetPosition(position);
            gainQ9_ = peak ? std::max(1, SaturateSample(int64_t(512 * wanted_ / peak))) : 512;
        }
        input_->Read(samples, frames);
        ApplySampleGain(gainQ9_, samples, frames * GetChannels());
    }

private:
    const int64_t start_, end_;  // in frames
    const double wanted_;
    int32_t gainQ9_ = 0;  // 0 if the peak hasn't been measured yet
};

}  // namespace

LSoundSource NormalizeSound(const LSoundSource& input, int64_t start, int64_t end, double percent) {
    return MakeCounted<LSoundNormalizeSource>(input, start, end, percent);
}
