// Photos of phones and cameras, and screenshots of good screens, contain stronger colours than usual screens show.
#pragma once

#include <string_view>

#include "platform/image.h"

namespace platform {

// Without this, such colours would look pale. `profile` is the ICC profile of the file; pixels with other profiles
// don't change. `pixels` must be Bgra. decodeImage does this itself.
void convertStrongColours(const PixelView& pixels, std::string_view profile);

}  // namespace platform
