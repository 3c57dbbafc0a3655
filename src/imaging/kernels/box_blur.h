// Approximates a Gaussian blur by three box blurs. Its time doesn't depend on the radius.
#pragma once

#include <array>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

std::array<int, 3> BoxSizesForGauss(double sigma);  // odd widths in pixels, from small to large

// Blurs an image of BGRA32, BGR24 or a single channel (PixelIndex8) in place; fails for other types. Colours are
// weighted by their alpha, in both forms.
LResult BoxBlur(LTaskContext& task, LImageBuffer& image, double sigma);
