// Decodes image files for showing them small. JPEG files then take a fifth of the time.
#pragma once

#include "corelib/base/geometry.h"
#include "platform/image.h"

namespace platform {

// Like decodeImage, but the decoded image may be smaller than that of the file. It is at least as large as `shown`, if
// the file's is. `whole` gets the size of the image in the file.
LResult decodeSmallerImage(std::string_view file, DecodeTarget& target, LSize shown, LSize& whole);

}  // namespace platform
