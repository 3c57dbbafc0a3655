// Images turned over. Packed RGB types, and YUV with three planes.
#pragma once

#include "corelib/base/result.h"
#include "imaging/core/image_buffer.h"

enum class LMirror { None, Horizontal, Vertical, Both };  // both: a half turn

LResult MirrorInPlaceByMode(LMirror mode, LImageBuffer& image);

// Into an image of the same type and size. YUV ones only turn upside down: asked for more, it fails.
LResult ConvertImagePixels(LMirror mode, LImageBuffer& to, const LImageBuffer& from);
