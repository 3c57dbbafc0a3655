// Computes the data for drawing a waveform: the peaks in a number of equal time spans.
#pragma once

#include <vector>

#include "audio/core/samples.h"
#include "audio/core/source.h"
#include "corelib/threads/task_context.h"

struct LWaveformPeak {
    uint8_t above = 0, below = 0;  // 255 stands for full scale and louder

    bool operator==(const LWaveformPeak&) const = default;
};

LWaveformPeak ToWaveformPeak(const LSampleRange& range);

// Divides the frames from `start` to `end` into as many equal spans as `peaks` has elements, and stores the peak of all
// channels for each. Returns false if the task was stopped; the remaining peaks are then missing.
bool ComputeWaveformPeaks(LTaskContext& task, const LSoundSource& sound, int64_t start, int64_t end,
                          std::vector<LWaveformPeak>& peaks);
