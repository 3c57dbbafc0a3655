// Disables the main menu while a modal window is open, since its commands would go to a disabled window.
#pragma once

#include "platform/menu.h"

void SetMainMenu(platform::Ref<platform::Menu> menu);

// They may be nested: the last one enables the menu again.
class LModalMenuLock {
public:
    LModalMenuLock();
    ~LModalMenuLock();
    LModalMenuLock(const LModalMenuLock&) = delete;
    LModalMenuLock& operator=(const LModalMenuLock&) = delete;
};
