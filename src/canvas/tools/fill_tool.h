// The fill tool: gives the clicked shape the fill from the tool's settings.
#pragma once

#include <memory>

#include "canvas/canvas_view.h"
#include "editor/gesture.h"

std::unique_ptr<MVGesture> PressWithFillTool(const MVCanvasView& view, const MVPointer& pointer);
