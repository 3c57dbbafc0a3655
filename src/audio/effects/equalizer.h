// Makes frequencies louder or quieter, along a curve that all channels share.
//
//   sound = LSoundEqualizerEffect(BuildEqualizerResponse(points, bands, sound->GetSampleRate())).Apply(sound);
#pragma once

#include <span>
#include <vector>

#include "audio/core/effect.h"

constexpr int kMostEqualizerPoints = 64, kMostEqualizerBands = 20;

struct LEqualizerPoint {
    float frequency, gain;  // Hz, dB
};

struct LEqualizerBand {
    int frequency, gain;  // Hz, dB; the frequency is the centre
    float quality;        // the higher, the narrower
};

// The centres of `count` bands, which together cover 20 Hz to 20,480 Hz.
std::vector<int> GetDefaultEqualizerBands(int count);

// The gain of each frequency from 0 to half the sample rate, in percent. The bands count when there are at least three
// of them, otherwise the line through the points, by frequency. Without either it is flat.
std::vector<double> BuildEqualizerResponse(std::span<const LEqualizerPoint> points,
                                           std::span<const LEqualizerBand> bands, int32_t sampleRate);

class LSoundEqualizerEffect : public LSoundEffect {
public:
    explicit LSoundEqualizerEffect(std::vector<double> response) : response_(std::move(response)) {}
    LSoundSource Apply(const LSoundSource& input) const override;

private:
    std::vector<double> response_;
};
