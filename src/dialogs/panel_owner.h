// Opens the system's panels above a window, and disables the main menu meanwhile.
#pragma once

#include "gui/input/menu_lock.h"
#include "gui/windows/window.h"

// Brings the window that contains `asking` to the front. If `asking` is null, uses the current modal window, if there
// is one.
platform::Window* BringPanelOwnerForward(LWindow* asking);

template <class Panel>
auto RunPanel(LWindow* asking, Panel& panel) {
    platform::Window* const owner = BringPanelOwnerForward(asking);
    const LModalMenuLock lock;
    return panel.run(owner);
}
