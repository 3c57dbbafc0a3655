// Moves a position by an offset that changes over time, like that of a point on a turning object.
#pragma once

#include <functional>
#include <vector>

#include "model/values/parameter.h"

struct MVMovingOffset {
    std::function<MVPoint(double time)> at;
    std::vector<double> corners;  // the times at which it may begin, end or turn sharply
};

// The position's keys follow the curve within a fraction of a pixel. Keys are added only where it takes them, on frames
// of the composition; `origin` is that of the object.
void AddMovingOffset(MVPointParameter& position, MVMovingOffset offset, int64_t origin, double frameRate);
