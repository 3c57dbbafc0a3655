// The context menus of edited paths, of the keys of a motion path, and of empty areas of the canvas.
#pragma once

#include "canvas/marks.h"

class LPaintControl;

// `mark` is what was clicked at this point. False if there is no such menu for it.
bool ShowPathMenu(const MVCanvasView& view, LPaintControl& canvas, platform::Point at, const MVCanvasMark& mark);
void ShowCanvasMenu(const MVCanvasView& view, LPaintControl& canvas);
