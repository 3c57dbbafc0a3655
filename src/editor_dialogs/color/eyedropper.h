// Takes a colour from anywhere on the main screen: shows an image of it over everything else, until the user clicks.
#pragma once

#include <optional>

#include "corelib/base/color.h"
#include "platform/image.h"

namespace platform {
class Window;
}

std::optional<LGuiColor> PickScreenColor(
    platform::Window* owner);  // nothing: the user pressed Escape or went elsewhere

// The same with an image of that place.
std::optional<LGuiColor> PickColorFromPicture(platform::Window* owner, const platform::Image& picture,
                                              platform::Rect onScreen);
