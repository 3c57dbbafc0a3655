// Rotates images by any angle.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

// Clockwise; a turn of 0.25 is 90 degrees. The target becomes large enough for the whole image, and transparent around
// it. Types other than BGRA32 can only be rotated by multiples of 90 degrees.
bool RotateImage(const LImageBuffer& source, LImageBuffer& target, double turns);
LResult RotateImageWithTask(LTaskContext& task, const LImageBuffer& source, LImageBuffer& target, double turns);
