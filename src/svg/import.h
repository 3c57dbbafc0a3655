// Makes objects of a drawing, so that it can be animated.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "model/composition.h"

// The objects as they fit into this composition, the hindmost first. It is the parent of the rest: it moves the drawing
// as a whole. In a drawing with layers each has a parent of its own. What is thin, tiny or has no area to fill is left
// out. Images become files in the program's data folder. Failed: the file can't be read, an image can't be written,
// or no object came of it.
LResult ImportSvgDrawing(LTaskContext& task, const std::string& path, const MVSourceComposition& composition,
                         std::vector<std::unique_ptr<MVObject>>& objects);
