// Volume and panning that change linearly between points in time.
//
//   source = MakeCounted<LSoundEnvelopeSource>(source, std::vector<LSoundEnvelopePoint>{{0, 0.0}, {1000, -1.0}});
//
// This example fades out within a second. Before the first and after the last point, the sound is unchanged.
#pragma once

#include <cstdint>
#include <vector>

#include "audio/core/process.h"
#include "audio/effects/gain_curve.h"

struct LSoundEnvelopePoint {
    int64_t time;  // in milliseconds of the source
    // From 0 to 1, the level rises linearly to 12 dB. From 0 to -1, it falls linearly to -48 dB; -1 itself is silence.
    double value;
};

constexpr double kEnvelopeSilence = -48, kEnvelopeLoudest = 12;  // the levels of the values -1 and 1, in dB
int32_t EnvelopeGain(double value);                              // in Q24

class LSoundEnvelopeSource : public LSoundProcessor {
public:
    LSoundEnvelopeSource(LSoundSource input, std::vector<LSoundEnvelopePoint> points);

private:
    void Process(int32_t* samples, int64_t frames) override;

    const LGainCurve curve_;
};

struct LSoundPanningPoint {
    int64_t time;  // in milliseconds of the source
    double pan;    // 1 plays only the left channel, -1 only the right one
};

// Converts a mono sound to stereo.
class LSoundPanSource : public LSoundProcessor {
public:
    LSoundPanSource(LSoundSource input, std::vector<LSoundPanningPoint> points);

private:
    void Process(int32_t* samples, int64_t frames) override;

    std::vector<LGainCurve> curves_;  // one for each channel
};
