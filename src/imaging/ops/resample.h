// Smooth scaling of one plane of bytes: bicubic, with wider weights if the image shrinks.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/plane.h"

// Pixels have 1, 3 or 4 channels, premultiplied or opaque. Returns Done, Cancelled or NoMemory. The task gets no
// progress.
LResult ResamplePlane(LTaskContext& task, const LPlane& to, const LPlane& from, int channels);
