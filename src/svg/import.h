// Makes objects of a drawing, so that it can be animated.
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "model/composition.h"

// The objects come to stand in front of all others, in the drawing's order. The first of them is the parent of the
// rest: it moves the drawing as a whole. What is thin, tiny or has no area to fill is left out, and so are pictures.
// The composition is changed only when all is done. Failed: the file can't be read, or no object came of it.
LResult ImportSvgDrawing(LTaskContext& task, const std::string& path, MVSourceComposition& composition);
