// Picks a colour from anywhere on the main screen. A screenshot covers everything until the user clicks.
#pragma once

#include <optional>

#include "corelib/base/color.h"
#include "platform/image.h"

namespace platform {
class Window;
}

std::optional<LGuiColor> PickScreenColor(
    platform::Window* owner);  // nothing if the user presses Escape, or switches to another window

// The same, but with a given image for that place of the screen.
std::optional<LGuiColor> PickColorFromPicture(platform::Window* owner, const platform::Image& picture,
                                              platform::Rect onScreen);
