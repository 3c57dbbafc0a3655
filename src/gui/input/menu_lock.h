// While a modal window runs, the main menu is grey: what it would do belongs to a window that takes no input.
#pragma once

#include "platform/menu.h"

void SetMainMenu(platform::Ref<platform::Menu> menu);

// Nested ones count; the last to go wakes the menu.
class LModalMenuLock {
public:
    LModalMenuLock();
    ~LModalMenuLock();
    LModalMenuLock(const LModalMenuLock&) = delete;
    LModalMenuLock& operator=(const LModalMenuLock&) = delete;
};
