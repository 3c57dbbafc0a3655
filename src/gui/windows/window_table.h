// Finds open windows by their ids, which are never used again. Threads and timers keep the id instead of a pointer, and
// so does code that runs the event loop: the window may have been closed in the meantime.
#pragma once

#include <cstdint>

class LWindow;

using LWindowId = uint64_t;  // 0 means no window

LWindow* FindWindow(LWindowId id);  // null if the window is closed. Main thread only

// Callable from any thread. The window gets posted commands in order, in later passes of the event loop.
void PostCommandToWindow(LWindowId id, int command, int notifyCode = 0);

// For LWindow, when it opens and closes.
LWindowId AddWindowEntry(LWindow& window);
void UnregisterWindow(LWindowId id);
