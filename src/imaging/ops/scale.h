// Changes the size of images.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

enum class LScaleMode { Nearest = 0, Smooth = 1 };  // Nearest only works with packed RGB types

// Scales the whole source smoothly to the size of the target, which has the same type. A target without pixels gets
// them. False for types other than packed RGB and YUV with three planes, and without memory.
bool ScaleImage(LImageBuffer& target, const LImageBuffer& source);

// Creates a new target. With `keepAspect`, it gets the largest size within `size` that keeps the proportions; ScaleTo
// rounds that size to nearest, ScaleImageRect rounds it down. A side that would vanish gets 1 pixel, and the other one
// is then longer than in `size`: 1000 x 10 becomes 100 x 1 within 50 x 50. Resolution, pixel shape and alpha are those
// of the source. The target is empty after a failure, and if the task was cancelled.
bool ScaleTo(const LImageBuffer& source, LImageBuffer& target, LSize size, bool keepAspect,
             LScaleMode mode = LScaleMode::Smooth);
bool ScaleImageRect(const LImageBuffer& source, const LRectangle& area, LImageBuffer& target, LSize size,
                    bool keepAspect, LScaleMode mode = LScaleMode::Smooth);
LResult ScaleImageRectWithTask(LTaskContext& task, const LImageBuffer& source, const LRectangle& area,
                               LImageBuffer& target, LSize size, bool keepAspect, LScaleMode mode = LScaleMode::Smooth);
