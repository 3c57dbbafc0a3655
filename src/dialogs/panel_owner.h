// Runs the system's panels over the window that asks for them, while the main menu sleeps.
#pragma once

#include "gui/input/menu_lock.h"
#include "gui/windows/window.h"

// Brings the window forward that holds `asking`. Without one it is that of the innermost modal run; null: none.
platform::Window* BringPanelOwnerForward(LWindow* asking);

template <class Panel>
auto RunPanel(LWindow* asking, Panel& panel) {
    platform::Window* const owner = BringPanelOwnerForward(asking);
    const LModalMenuLock lock;
    return panel.run(owner);
}
