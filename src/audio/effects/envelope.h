// Volume and panning that change along a line through points in time.
//
//   source = MakeCounted<LSoundEnvelopeSource>(source, std::vector<LSoundEnvelopePoint>{{0, 0.0}, {1000, -1.0}});
//
// fades out within a second. Before the first and after the last point the volume stays as it is.
#pragma once

#include <cstdint>
#include <vector>

#include "audio/core/process.h"
#include "audio/effects/gain_curve.h"

struct LSoundEnvelopePoint {
    int64_t time;  // milliseconds of the source
    double value;  // -1: silence, 0: unchanged, 1: 12 dB louder; straight in dB on both sides of 0, 48 dB below it
};

constexpr double kEnvelopeSilence = -48, kEnvelopeLoudest = 12;  // dB, of the values -1 and 1
int32_t EnvelopeGain(double value);                              // Q24

class LSoundEnvelopeSource : public LSoundProcessor {
public:
    LSoundEnvelopeSource(LSoundSource input, std::vector<LSoundEnvelopePoint> points);

private:
    void Process(int32_t* samples, int64_t frames) override;

    const LGainCurve curve_;
};

struct LSoundPanningPoint {
    int64_t time;  // milliseconds of the source
    double pan;    // 1: only the left channel is heard, -1: only the right one
};

// A sound of one channel becomes one of two.
class LSoundPanSource : public LSoundProcessor {
public:
    LSoundPanSource(LSoundSource input, std::vector<LSoundPanningPoint> points);

private:
    void Process(int32_t* samples, int64_t frames) override;

    std::vector<LGainCurve> curves_;  // of each channel
};
