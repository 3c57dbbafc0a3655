// The selection tool: selects, moves, rotates and scales objects.
#pragma once

#include <memory>

#include "canvas/canvas_view.h"
#include "editor/gesture.h"

std::unique_ptr<MVGesture> PressWithSelectTool(const MVCanvasView& view, const MVPointer& pointer);
// With the space bar held, drags move the view.
std::unique_ptr<MVGesture> PressWithSpaceBar(const MVCanvasView& view, const MVPointer& pointer);
platform::Cursor GetSelectToolCursor(const MVCanvasView& view, const MVPointer& pointer);
