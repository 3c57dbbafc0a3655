#pragma once

#include <chrono>
#include <cstdint>

// A time in milliseconds for measuring durations. It counts from an unknown moment, and doesn't change when the system
// clock is set.
inline int64_t GetSteadyMilliseconds() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}
