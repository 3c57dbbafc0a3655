// Mirrors images of packed RGB types, and of YUV with three planes.
#pragma once

#include "corelib/base/result.h"
#include "imaging/core/image_buffer.h"

enum class LMirror { None, Horizontal, Vertical, Both };  // Both: a rotation by 180 degrees

LResult MirrorInPlaceByMode(LMirror mode, LImageBuffer& image);

// Copies to an image of the same type and size. YUV images can only be mirrored vertically; other modes fail.
LResult ConvertImagePixels(LMirror mode, LImageBuffer& to, const LImageBuffer& from);
