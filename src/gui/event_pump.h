// Waiting on the main thread for something that others do, while the program stays alive.
#pragma once

#include <functional>

// Turns the event loop until the condition holds; it is asked again after every event, so it must be quick. False: the
// time was over first. While a modal window runs, the others take no input. -1 waits for ever.
bool WaitWithEventPump(const std::function<bool()>& condition, int timeoutMs = -1);
