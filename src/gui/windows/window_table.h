// Every window that exists now, by a number that no other one ever gets. Threads, timers and whoever lets the event
// loop turn keep the number instead of a pointer: the window may be gone when they come back.
#pragma once

#include <cstdint>

class LWindow;

using LWindowId = uint64_t;  // 0: none

LWindow* FindWindow(LWindowId id);  // null: gone. Main thread only

// From any thread: handled in a later pass of the event loop, in the order of posting, unless the window has gone.
void PostCommandToWindow(LWindowId id, int command, int notifyCode = 0);

// For LWindow, when its view comes and goes.
LWindowId AddWindowEntry(LWindow& window);
void UnregisterWindow(LWindowId id);
