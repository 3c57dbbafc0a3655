// The desktop's screens, and what they show. Places are points from the top left of the first one.
#pragma once

#include <vector>

#include "platform/geometry.h"

class LImageBuffer;

namespace platform {
class View;
struct Screen;
}  // namespace platform

// Screens count from 1; 0 means all that don't repeat another one. Empty: there is none.
int GetScreenCount();
platform::Rect GetScreenRect(int index);
platform::Rect GetScreenRect(const std::vector<platform::Screen>& screens, int index);
platform::Size GetScreenSize(int index);
platform::Rect GetViewWindowScreenRect(const platform::View* view);  // of the main one when it is on none

// The one that shows most of the area. Null: none shows any.
const platform::Screen* FindScreenOf(const std::vector<platform::Screen>& screens, platform::Rect area);

// What shows there on one screen, without the cursor. A buffer with pixels keeps its type and size. False: the desktop
// gives nothing away, or there is no memory.
bool CaptureScreenRect(LImageBuffer& image, platform::Rect area);
