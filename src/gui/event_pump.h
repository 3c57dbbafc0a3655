// Waits on the main thread for other threads or programs, while windows still react.
#pragma once

#include <functional>

// Runs the event loop until the condition is true. The condition is called after every event, so it must be fast.
// Returns false if the time is over; a time-out of -1 means no limit. If a modal window is open, only that one gets
// input.
bool WaitWithEventPump(const std::function<bool()>& condition, int timeoutMs = -1);
