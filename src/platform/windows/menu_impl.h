// For controls that open a menu and show themselves what was chosen.
#pragma once

#include "platform/menu.h"

namespace platform {

// What was chosen, once the menu is gone; its action hasn't run. null: nothing.
Ref<MenuItem> chooseAt(Menu& menu, Point topLeftOnScreen, View& forView);

// The same below a part of the view, or above it where there is no room, and at least as wide. The keys start at the
// first item that is on.
Ref<MenuItem> chooseBeside(Menu& menu, Rect part, View& view);

void callAction(const Ref<MenuItem>& item);

}  // namespace platform
