// Images in another size.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

enum class LScaleMode { Nearest = 0, Smooth = 1 };  // Nearest: packed RGB types alone

// The whole source into a target of the same type, smoothly. A target without pixels is given them. Packed RGB types
// and YUV with three planes; false for others and without memory.
bool ScaleImage(LImageBuffer& target, const LImageBuffer& source);

// Makes a new target of the size, or of the largest one in it that keeps the shape: ScaleTo rounds it, ScaleImageRect
// cuts it off. Resolution, pixel shape and alpha are the source's. Where there is nothing to scale the target becomes
// empty.
bool ScaleTo(const LImageBuffer& source, LImageBuffer& target, LSize size, bool keepAspect,
             LScaleMode mode = LScaleMode::Smooth);
bool ScaleImageRect(const LImageBuffer& source, const LRectangle& area, LImageBuffer& target, LSize size,
                    bool keepAspect, LScaleMode mode = LScaleMode::Smooth);
LResult ScaleImageRectWithTask(LTaskContext& task, const LImageBuffer& source, const LRectangle& area,
                               LImageBuffer& target, LSize size, bool keepAspect,
                               LScaleMode mode = LScaleMode::Smooth);  // empty, too, when it was cancelled
