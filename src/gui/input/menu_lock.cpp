/*
 * Counts the living locks: the first disables the main menu's items and the last enables them.
 */
#include "gui/input/menu_lock.h"

#include <utility>

namespace {

platform::Ref<platform::Menu> mainMenu;
int locks = 0;

void EnableMainMenu(bool enabled) {
    if (!mainMenu) return;
    for (const auto& item : mainMenu->items) item->enabled = enabled;
    mainMenu->changed();
}

}  // namespace

void SetMainMenu(platform::Ref<platform::Menu> menu) {
    mainMenu = std::move(menu);
    // Locks act only when the count leaves or reaches 0, so a menu set in between must be disabled
    // here.
    if (locks > 0) EnableMainMenu(false);
}

LModalMenuLock::LModalMenuLock() {
    if (locks++ == 0) EnableMainMenu(false);
}

LModalMenuLock::~LModalMenuLock() {
    if (--locks == 0) EnableMainMenu(true);
}
