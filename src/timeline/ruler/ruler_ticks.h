// The ticks of the time ruler, and their labels in hours, minutes, seconds or frames.
#pragma once

#include <string>
#include <vector>

#include "timeline/time_scale.h"

struct MVRulerTick {
    int64_t time = 0;   // in milliseconds, on a frame
    std::string label;  // "" for the small ticks in between
};

// Returns the visible ticks in order.
std::vector<MVRulerTick> ListRulerTicks(const MVTimeScale& scale, double frameRate);
