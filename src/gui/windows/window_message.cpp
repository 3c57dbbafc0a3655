/*
 * Offers a message to a window, then to its owners in turn, until one handles it.
 */
#include "gui/windows/window_message.h"

#include "gui/windows/window.h"

bool DeliverMessage(LWindowId first, const LWindowMessage& message) {
    // Each round looks the id up again, so an owner closed by the handler ends the loop.
    for (LWindowId id = first; LWindow* const window = FindWindow(id);) {
        const LWindow* const owner = window->GetOwnerWindow();
        id = owner ? owner->Id() : 0;  // read first, since the handler may close its window
        if (window->IsCreated() && window->OnMessage(message)) return true;
    }
    return false;
}

LWindowId WindowIdOfView(const platform::View& view) {
    const LWindow* const window = GetWindowOfView(&view);
    return window ? window->Id() : 0;
}
