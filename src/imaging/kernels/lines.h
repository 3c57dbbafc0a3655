// Applies filters to the rows and then to the columns of an image. Many lines are filtered side by side, to fill the
// processor's vectors in both directions.
#pragma once

#include <functional>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

constexpr int kLineBytes = 64;  // the number of lines that are filtered together; each holds one channel

// Changes kLineBytes lines of `length` bytes. The first bytes of all lines lie side by side, their second bytes follow
// `step` bytes later, and so on. A filter may keep memory for its next call, since each thread gets a copy.
using LLineFilter = std::function<void(uint8_t* lines, ptrdiff_t step, int length)>;

// Both images have the same size and type, of 1, 3 or 4 bytes in a pixel, and may be the same one. Colours are
// premultiplied for the filter, and stay so in the target: call AdoptAlpha or AdoptOvershotAlpha afterwards.
// `evenLinesStay`: the filter doesn't change lines of a single colour, so it needn't be called for them.
LResult FilterLines(LTaskContext& task, LImageBuffer& target, const LImageBuffer& source, const LLineFilter& filter,
                    bool evenLinesStay = false);

// Filters only the alpha of BGRA32 pixels.
LResult FilterAlphaLines(LTaskContext& task, LImageBuffer& image, const LLineFilter& filter);
