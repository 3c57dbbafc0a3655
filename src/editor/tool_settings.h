// What the drawing tools draw with. Their panels beside the canvas change it.
#pragma once

#include "model/shape_object.h"

struct MVToolSettings {
    // Sizes are thousandths of the composition's height.
    int brushSize = 10;   // of pencil and line; the eraser wipes twice as wide
    int smoothing = 20;   // of pencil strokes, per cent
    MVColor strokeColor;  // of both

    MVObjectShape::Fill fillKind = MVObjectShape::Solid;
    MVColor fillColor = {0, 0.5, 0};
    MVGradient fillGradient;
    double fillOpacity = 1;
};
