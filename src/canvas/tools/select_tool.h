// Selects what lies under the pointer, and makes ready to drag it.
#pragma once

#include <memory>

#include "canvas/canvas_view.h"
#include "editor/gesture.h"

std::unique_ptr<MVGesture> PressWithSelectTool(const MVCanvasView& view, const MVPointer& pointer);
