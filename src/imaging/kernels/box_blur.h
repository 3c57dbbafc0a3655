// A blur by three boxes, one after the other, which come near Gauss's curve. Its time doesn't depend on their size.
#pragma once

#include <array>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "imaging/core/image_buffer.h"

std::array<int, 3> BoxSizesForGauss(double sigma);  // odd widths in pixels

// Blurs the image in place; colours are mixed by their alpha, whatever form they have. Where the image is smaller
// than half a box it fades away. BGRA32, BGR24 and single channels (PixelIndex8), else Failed.
LResult BoxBlur(LTaskContext& task, LImageBuffer& image, double sigma);
