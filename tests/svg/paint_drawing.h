// Paints what the parser has read, without making objects.
#pragma once

#include "imaging/core/image_buffer.h"
#include "svg/document.h"

// The drawing is fitted into the size, on white.
LImageBuffer PaintDrawing(const LSvgDocument& document, int width, int height);
