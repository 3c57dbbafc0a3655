// Waits on the main thread for other threads or programs, while windows still react.
#pragma once

#include <functional>

// Runs the event loop until the condition is true. It is called after every event, so it must be fast. False: the time
// is over. A time-out of -1 means none. If a modal window is open, only that one gets input.
bool WaitWithEventPump(const std::function<bool()>& condition, int timeoutMs = -1);
