// Where windows open: sums with rectangles on the screen.
#pragma once

#include "platform/geometry.h"

namespace platform {
class Window;
}

platform::Rect GetScreenWorkArea(const platform::Window* window);  // null: of the main screen

// The window's rectangle centred on another one; its upper left corner stays in `area`, the others as far as they can.
platform::Rect CenteredOver(platform::Rect other, platform::Rect window, platform::Rect area);

platform::Rect KeptInside(platform::Rect area, platform::Rect window);  // smaller when it doesn't fit

// What the user drags while a window changes its size.
enum class LWindowEdge { None, Left, Right, Top, TopLeft, TopRight, Bottom, BottomLeft, BottomRight };
LWindowEdge FindDraggedEdge(platform::Rect before, platform::Rect now);
