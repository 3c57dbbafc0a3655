// Filters that run along the rows and then the columns of an image. Many lines are filtered side by side, so that the
// processor's vectors are full in both directions.
#pragma once

#include <functional>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

constexpr int kLineBytes = 32;  // side by side

// Changes `length` steps of kLineBytes bytes, each of which belongs to a line of its own. A filter may keep memory for
// its next call: it is copied for each thread.
using LLineFilter = std::function<void(uint8_t* lines, int length)>;

// Both images have the same size and type, of 1, 3 or 4 bytes a pixel, and may be the same one. Colours are filtered
// multiplied by their alpha, whatever form they have.
LResult FilterLines(LTaskContext& task, LImageBuffer& target, const LImageBuffer& source, const LLineFilter& filter);

// The rows alone, in place. The channels are independent, whatever they mean.
LResult FilterRows(LTaskContext& task, LImageBuffer& image, const LLineFilter& filter);

// Only the alpha of BGRA32 pixels.
LResult FilterAlphaLines(LTaskContext& task, LImageBuffer& image, const LLineFilter& filter);
