/*
 * Maps ids to open windows, and posts commands by id, so that a command for a window closed in the
 * meantime is dropped.
 */
#include "gui/windows/window_table.h"

#include <unordered_map>

#include "gui/windows/window.h"

namespace {

std::unordered_map<LWindowId, LWindow*> windows;
LWindowId lastId = 0;

}  // namespace

LWindow* FindWindow(LWindowId id) {
    const auto found = windows.find(id);
    return found == windows.end() ? nullptr : found->second;
}

void PostCommandToWindow(LWindowId id, int command, int notifyCode) {
    if (id == 0 || command < 0) return;
    PostToMainThread([=] {
        if (LWindow* window = FindWindow(id)) window->SendCommand(command, notifyCode);
    });
}

LWindowId AddWindowEntry(LWindow& window) {
    // Incremented first: the first window gets 1, and 0 stays free for "no window".
    windows.emplace(++lastId, &window);
    return lastId;
}

void UnregisterWindow(LWindowId id) { windows.erase(id); }
