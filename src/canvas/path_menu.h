// The context menus of edited paths, of the keys of a motion path, and of empty areas of the canvas.
#pragma once

#include "canvas/canvas_view.h"

class LPaintControl;

bool ShowPathMenu(const MVCanvasView& view, LPaintControl& canvas,
                  platform::Point at);  // false if there is no such thing at this point
void ShowCanvasMenu(const MVCanvasView& view, LPaintControl& canvas);
