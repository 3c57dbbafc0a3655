// Changes the sample rate and the number of channels of a sound.
#pragma once

#include "audio/core/effect.h"

// Makes the source deliver that rate and number of channels. An unusable source may become silence.
void ConvertSoundSource(int32_t sampleRate, int channels, LSoundSource& source);

// Up to four of the usual layouts are mixed by their speakers' places; other counts repeat or drop channels.
class LSoundChannelsEffect : public LSoundEffect {
public:
    explicit LSoundChannelsEffect(int channels) : channels_(channels) {}  // 0: leaves them as they are
    LSoundSource Apply(const LSoundSource& input) const override;

private:
    const int channels_;
};

class LSoundResampleEffect : public LSoundEffect {
public:
    // An approximate ratio is off by about a thousandth of a percent, and needs a smaller table.
    explicit LSoundResampleEffect(int32_t sampleRate, bool approximateRatio = false)
        : sampleRate_(sampleRate), approximateRatio_(approximateRatio) {}
    LSoundSource Apply(const LSoundSource& input) const override;

private:
    const int32_t sampleRate_;
    const bool approximateRatio_;
};
