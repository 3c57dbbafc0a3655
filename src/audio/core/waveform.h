// Computes the data of a waveform picture: the peaks in a number of equal time spans.
#pragma once

#include <vector>

#include "audio/core/samples.h"
#include "audio/core/source.h"
#include "corelib/threads/task_context.h"

struct LWaveformPeak {
    uint8_t above = 0, below = 0;  // 255 is full scale, or louder

    bool operator==(const LWaveformPeak&) const = default;
};

LWaveformPeak ToWaveformPeak(const LSampleRange& range);

// Fills `peaks` with the frames from `start` to `end`, all channels together. False when the task was stopped: the rest
// is missing.
bool ComputeWaveformPeaks(LTaskContext& task, const LSoundSource& sound, int64_t start, int64_t end,
                          std::vector<LWaveformPeak>& peaks);
