// The glow effect: the brightest parts of an image shed light on their surroundings.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

// `amount`: 0 to 1. The image is BGRA32 and premultiplied, so that the light also falls beside its opaque parts. An
// image that is equally bright everywhere doesn't change.
LResult GlowImage(LTaskContext& task, LImageBuffer& image, double amount);
