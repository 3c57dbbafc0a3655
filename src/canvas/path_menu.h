// What a right click offers where objects aren't meant: at the outlines that are being edited, at the keys of a motion
// path, and beside all objects.
#pragma once

#include "canvas/canvas_view.h"

class LPaintControl;

bool ShowPathMenu(const MVCanvasView& view, LPaintControl& canvas,
                  platform::Point at);  // false: none of these is there
void ShowCanvasMenu(const MVCanvasView& view, LPaintControl& canvas);
