// Paints what the parser has read, without making objects.
#pragma once

#include <cmath>
#include <optional>
#include <span>

#include "imaging/core/image_buffer.h"
#include "svg/document.h"

// The image is premultiplied. `place` leads from the document's coordinates to its pixels.
void PaintSvgShapes(std::span<const LSvgShape> shapes, const platform::Affine& place, LImageBuffer& image);

// The drawing is fitted into the size, on white.
LImageBuffer PaintSvgDrawing(const LSvgDocument& document, int width, int height);

double GetSvgOpacity(const LSvgPaint& paint);  // that of its most visible part
void FadeSvgPaint(LSvgPaint& paint, double opacity);

platform::Bounds GetSvgBox(std::span<const LSvgShape> shapes);  // the area that they may cover, with their outlines

// An empty image for a part of a drawing.
struct LSvgCanvas {
    LImageBuffer image;      // premultiplied
    platform::Affine place;  // from the document's coordinates to its pixels
    platform::Rect frame;    // in the document's coordinates
};
// `view`: the visible part of the drawing; `sharpest`: the most pixels for a unit. Nothing if the area isn't visible.
std::optional<LSvgCanvas> MakeSvgCanvas(const platform::Bounds& area, const platform::Rect& view,
                                        double sharpest = HUGE_VAL);
LSvgShape MakeSvgImageShape(LImageBuffer image, const platform::Rect& frame);
