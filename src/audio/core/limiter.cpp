#include "audio/core/limiter.h"

#include <algorithm>
#include <array>

#include "audio/core/process.h"
#include "audio/core/samples.h"

namespace {

constexpr int32_t kHighestLevel = 0x3FFFFF;

// Returns the number of frames in about 29 ms. For a sound that is being recorded, half of that, to keep the delay
// short.
int64_t BlockLength(const LSoundSource& input) {
    return std::clamp<int64_t>(input->GetSampleRate() / (input->IsGrowing() ? 70 : 35), 16, kSoundBlock);
}

class LSoundLimiterSource : public LSoundBlockProcessor {
public:
    LSoundLimiterSource(const LSoundSource& input, int32_t level) : LSoundBlockProcessor(input, BlockLength(input), 2) {
        SetPeak(std::min(level, kHighestLevel));
    }

private:
    void Restart() override { isFirst_ = true; }

    void BlockArrived(const int32_t* samples) override {
        std::rotate(gains_.begin(), gains_.begin() + 1, gains_.end());
        gains_.back() = BlockGain(GetSamplePeak(samples, BlockFrames(), GetChannels()));
    }

    int32_t BlockGain(int32_t peak) const {
        if (GetPeak() >= peak) return kUnityGain;
        return int32_t(int64_t{GetPeak()} * 512 / ((int64_t{peak} + 64) >> 6) * 512);
    }

    void ProcessBlock(int32_t* samples) override {
        auto& [previous, current, next, afterNext] = gains_;
        if (isFirst_) gain_ = previous = current;
        isFirst_ = false;

        // The gain falls as far as this block and the next one need. It rises only as fast as the average of the
        // surrounding blocks.
        const int64_t average = (int64_t{previous} + current + next + afterNext) / 4;
        const int64_t change = std::min<int64_t>(std::min(current, next), average) - gain_;
        const int32_t step = int32_t(change / BlockFrames());
        gain_ += int32_t(change % BlockFrames());
        if (step == 0 && gain_ >= kUnityGain) return;

        for (int64_t frame = 0; frame < BlockFrames(); frame++, gain_ += step)
            for (int channel = 0; channel < GetChannels(); channel++, samples++)
                *samples = MultiplyGain(*samples, gain_);
    }

    std::array<int32_t, 4> gains_{};  // for the previous, the current and the next two blocks
    int32_t gain_ = 0;
    bool isFirst_ = true;
};

}  // namespace

LSoundSource LSoundLimiterEffect::Apply(const LSoundSource& input) const {
    if (level_ >= input->GetPeak()) return input;
    return MakeCounted<LSoundLimiterSource>(input, level_);
}
