// The selection tool: selects, moves, rotates and scales objects.
#pragma once

#include <memory>

#include "canvas/canvas_view.h"
#include "editor/gesture.h"

std::unique_ptr<MVGesture> PressWithSelectTool(const MVCanvasView& view, const MVPointer& pointer);
platform::Cursor GetSelectToolCursor(const MVCanvasView& view, const MVPointer& pointer);
