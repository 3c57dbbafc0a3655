// Applies filters to the rows and then to the columns of an image. Many lines are filtered side by side, to fill the
// processor's vectors in both directions.
#pragma once

#include <functional>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

constexpr int kLineBytes = 32;  // the number of lines that are filtered together; each holds one channel

// Changes kLineBytes lines of `length` bytes. The first bytes of all lines come first, then their second bytes, and so
// on. A filter may keep memory for its next call, since each thread gets a copy.
using LLineFilter = std::function<void(uint8_t* lines, int length)>;

// Both images have the same size and type, of 1, 3 or 4 bytes in a pixel, and may be the same one. Colours are
// premultiplied for the filter.
LResult FilterLines(LTaskContext& task, LImageBuffer& target, const LImageBuffer& source, const LLineFilter& filter);

// Filters only the rows, in place. Colours aren't premultiplied.
LResult FilterRows(LTaskContext& task, LImageBuffer& image, const LLineFilter& filter);

// Filters only the alpha of BGRA32 pixels.
LResult FilterAlphaLines(LTaskContext& task, LImageBuffer& image, const LLineFilter& filter);
