// Shows what was read from a drawing, without making objects of it.
#pragma once

#include "imaging/core/image_buffer.h"
#include "svg/document.h"

// On white; the drawing fills the size, in its own proportions.
LImageBuffer PaintDrawing(const LSvgDocument& document, int width, int height);
