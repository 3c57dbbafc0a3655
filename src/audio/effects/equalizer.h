// Makes frequencies louder or quieter. All channels use the same curve.
//
//   sound = LSoundEqualizerEffect(BuildEqualizerResponse(points, bands, sound->GetSampleRate())).Apply(sound);
#pragma once

#include <span>
#include <vector>

#include "audio/core/effect.h"

constexpr int kMostEqualizerPoints = 64, kMostEqualizerBands = 20;

struct LEqualizerPoint {
    float frequency, gain;  // in Hz and dB
};

struct LEqualizerBand {
    int frequency, gain;  // the centre in Hz, and the gain in dB
    float quality;        // a higher quality makes the band narrower
};

// Returns the centre frequencies of `count` bands, which together cover 20 Hz to 20,480 Hz.
std::vector<int> GetDefaultEqualizerBands(int count);

// Returns the gains, in percent, for frequencies from 0 to half the sample rate. Uses the bands if there are at least
// three, otherwise a line through the points, which must be sorted by frequency. Without either, the response is flat.
std::vector<double> BuildEqualizerResponse(std::span<const LEqualizerPoint> points,
                                           std::span<const LEqualizerBand> bands, int32_t sampleRate);

class LSoundEqualizerEffect : public LSoundEffect {
public:
    explicit LSoundEqualizerEffect(std::vector<double> response) : response_(std::move(response)) {}
    LSoundSource Apply(const LSoundSource& input) const override;

private:
    std::vector<double> response_;
};
