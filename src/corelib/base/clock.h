#pragma once

#include <chrono>
#include <cstdint>

// Milliseconds since some moment in the past, for measuring how long things take: setting the clock doesn't change
// them.
inline int64_t GetSteadyMilliseconds() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}
