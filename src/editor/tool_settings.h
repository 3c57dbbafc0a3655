// The settings of the drawing tools. Users change them in the panels beside the canvas.
#pragma once

#include "corelib/settings/variants.h"
#include "model/shape_object.h"

struct MVToolSettings {
    // Sizes are in thousandths of the composition's height.
    int brushSize = 10;  // for pencil and line; the eraser is twice as wide
    int smoothing = 20;  // of pencil strokes, in percent
    MVColor strokeColor = IsVariantOn("Objectfillcol") ? MVColor() : MVColor{0, 1, 0};  // for pencil and line

    MVObjectShape::Fill fillKind = MVObjectShape::Solid;
    MVColor fillColor = {0, 0.5, 0};
    MVGradient fillGradient;
    double fillOpacity = 1;
};
