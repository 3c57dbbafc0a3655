// Images turned by any angle.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

// Clockwise, in whole turns: 0.25 is a quarter. The target becomes large enough for all of the image; what that
// leaves uncovered is transparent. Only BGRA32 can be turned by other angles than quarters.
bool RotateImage(const LImageBuffer& source, LImageBuffer& target, double turns);
LResult RotateImageWithTask(LTaskContext& task, const LImageBuffer& source, LImageBuffer& target, double turns);
