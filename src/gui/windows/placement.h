// Calculates where windows open on the screen.
#pragma once

#include "platform/geometry.h"

namespace platform {
class Window;
}

platform::Rect GetScreenWorkArea(const platform::Window* window);  // null for the main screen

// Centres the window on another rectangle. If it is too large for `area`, at least its upper left corner is inside.
platform::Rect CenteredOver(platform::Rect other, platform::Rect window, platform::Rect area);

platform::Rect KeptInside(platform::Rect area, platform::Rect window);  // makes the window smaller if it doesn't fit

// The edge or corner by which the user resizes a window.
enum class LWindowEdge { None, Left, Right, Top, TopLeft, TopRight, Bottom, BottomLeft, BottomRight };
LWindowEdge FindDraggedEdge(platform::Rect before, platform::Rect now);
