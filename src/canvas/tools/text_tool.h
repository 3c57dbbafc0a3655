// The text tools: add a text at the clicked point.
#pragma once

#include <memory>

#include "canvas/canvas_view.h"
#include "editor/gesture.h"
#include "editor_dialogs/text_animation.h"

std::unique_ptr<MVGesture> PressWithTextTool(const MVCanvasView& view, const MVPointer& pointer);
std::unique_ptr<MVGesture> PressWithAnimatedTextTool(const MVCanvasView& view, const MVPointer& pointer);

void AddAnimatedText(MVEditorSession& session, MVPoint place, const MVTextAnimationChoice& animation);
