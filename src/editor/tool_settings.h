// The settings of the drawing tools. Users change them in the panels beside the canvas.
#pragma once

#include "corelib/settings/variants.h"
#include "model/shape_object.h"

struct MVToolSettings {
    // Of the current tool. The session remembers it for each tool.
    struct Brush {
        int size = 10;  // in thousandths of the composition's height; the eraser is twice as wide
        MVColor color = IsVariantOn("Objectfillcol") ? MVColor() : MVColor{0, 1, 0};  // of pencil and line
    } brush;
    int smoothing = 20;  // of pencil strokes, in percent

    MVObjectShape::Fill fillKind = MVObjectShape::Solid;
    MVColor fillColor = {0, 0.5, 0};
    MVGradient fillGradient;
};
