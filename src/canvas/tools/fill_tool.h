// Gives the shape under the pointer the fill that the tool is set to.
#pragma once

#include <memory>

#include "canvas/canvas_view.h"
#include "editor/gesture.h"

std::unique_ptr<MVGesture> PressWithFillTool(const MVCanvasView& view, const MVPointer& pointer);
