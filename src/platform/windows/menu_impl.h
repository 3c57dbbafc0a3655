// For controls that open a menu, and show the chosen item themselves.
#pragma once

#include <QRect>
#include <QSize>

#include "platform/menu.h"

namespace platform {

// Shows the menu until it is closed. Returns the chosen item, or null. The caller has to run the item's action.
Ref<MenuItem> chooseAt(Menu& menu, Point topLeftOnScreen, View& forView);

// Does the same with the menu below `part` of the view, or above it if there is no room. The menu is at least as wide
// as `part`. The first item that is on is highlighted at the start.
Ref<MenuItem> chooseBeside(Menu& menu, Rect part, View& view);

// Returns a place for a pop-up: below `part`, or above it if there is no room. In Qt's screen coordinates.
QRect placeForPopUp(const View& view, QRect part, QSize popUp);

void callAction(const Ref<MenuItem>& item);

}  // namespace platform
