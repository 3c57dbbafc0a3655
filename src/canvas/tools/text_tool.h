// Begins a text where the user has clicked.
#pragma once

#include <memory>

#include "canvas/canvas_view.h"
#include "editor/gesture.h"

std::unique_ptr<MVGesture> PressWithTextTool(const MVCanvasView& view, const MVPointer& pointer);
