/*
 * Alternates between testing the condition and running the event loop for at most the time left.
 * The test comes first, so a condition that already holds succeeds even with a time-out of 0.
 */
#include "gui/event_pump.h"

#include <chrono>

#include "platform/loop.h"

using Clock = std::chrono::steady_clock;

bool WaitWithEventPump(const std::function<bool()>& condition, int timeoutMs) {
    constexpr double kForever = 1e9;  // seconds
    const auto end = Clock::now() + std::chrono::milliseconds(timeoutMs);
    while (!condition()) {
        const double left = timeoutMs < 0 ? kForever : std::chrono::duration<double>(end - Clock::now()).count();
        if (left <= 0) return false;
        platform::runOnce(left);
    }
    return true;
}
