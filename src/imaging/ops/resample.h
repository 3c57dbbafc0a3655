// Smooth scaling of one plane of bytes, bicubic in both directions; each output pixel covers what it shrinks.
#pragma once

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/plane.h"

// Pixels have 1, 3 or 4 channels, which are independent: alpha has to be opaque or premultiplied. Done, Cancelled or
// NoMemory; the task hears of no progress.
LResult ResamplePlane(LTaskContext& task, const LPlane& to, const LPlane& from, int channels);
