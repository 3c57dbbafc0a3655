// Changes the sample rate and the number of channels of a sound.
#pragma once

#include "audio/core/effect.h"

// Converts the source to that rate and number of channels. An unusable source may become the silent source.
void ConvertSoundSource(int32_t sampleRate, int channels, LSoundSource& source);

// Usual layouts with up to eight channels are mixed according to the positions of their speakers. For other layouts,
// channels are repeated or left out.
class LSoundChannelsEffect : public LSoundEffect {
public:
    explicit LSoundChannelsEffect(int channels) : channels_(channels) {}  // 0 keeps the channels as they are
    LSoundSource Apply(const LSoundSource& input) const override;

private:
    const int channels_;
};

class LSoundResampleEffect : public LSoundEffect {
public:
    // An approximate ratio is wrong by about a thousandth of a percent, but needs a smaller table.
    explicit LSoundResampleEffect(int32_t sampleRate, bool approximateRatio = false)
        : sampleRate_(sampleRate), approximateRatio_(approximateRatio) {}
    LSoundSource Apply(const LSoundSource& input) const override;

private:
    const int32_t sampleRate_;
    const bool approximateRatio_;
};
