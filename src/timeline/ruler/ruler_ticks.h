// The marks of the time ruler and what stands at them, in timecode units: hours, minutes, seconds or frames.
#pragma once

#include <string>
#include <vector>

#include "timeline/time_scale.h"

struct MVRulerTick {
    int64_t time = 0;   // milliseconds, on a frame
    std::string label;  // "": a small tick between two of these
};

// Those that show, in order.
std::vector<MVRulerTick> ListRulerTicks(const MVTimeScale& scale, double frameRate);
