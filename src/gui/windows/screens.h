// The desktop's screens and their contents. Positions are in points from the top left of the first screen.
#pragma once

#include <vector>

#include "platform/geometry.h"

class LImageBuffer;

namespace platform {
class View;
struct Screen;
}  // namespace platform

// The first screen is 1. 0 stands for all of them, except mirrored ones. Returns an empty rectangle if there is no such
// screen.
int GetScreenCount();
platform::Rect GetScreenRect(int index);
platform::Rect GetScreenRect(const std::vector<platform::Screen>& screens, int index);
platform::Size GetScreenSize(int index);
platform::Rect GetViewWindowScreenRect(const platform::View* view);  // the main screen if the view isn't on any

// The screen that shows most of the area. Null if the area isn't on any screen.
const platform::Screen* FindScreenOf(const std::vector<platform::Screen>& screens, platform::Rect area);

// Takes a screenshot of an area, without the cursor. If the image already has pixels, it keeps its type and size.
// Returns false if the desktop doesn't allow it, or if there is no memory.
bool CaptureScreenRect(LImageBuffer& image, platform::Rect area);
