// Paints what the parser has read, without making objects.
#pragma once

#include <span>

#include "imaging/core/image_buffer.h"
#include "svg/document.h"

// The image is premultiplied. `place` leads from the document's coordinates to its pixels.
void PaintSvgShapes(std::span<const LSvgShape> shapes, const platform::Affine& place, LImageBuffer& image);

// The drawing is fitted into the size, on white.
LImageBuffer PaintSvgDrawing(const LSvgDocument& document, int width, int height);
