// Turns a drawing into objects, so that it can be animated.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "model/composition.h"

// The objects are scaled to fit into the composition, and sorted from back to front. The largest shape is the parent of
// the others, so that it moves the whole drawing; in a drawing with layers each layer has its own parent. What can't be
// seen is left out, so there may be no objects. Images are saved in the program's data folder. Fails if the file can't
// be read, or an image can't be saved.
LResult ImportSvgDrawing(LTaskContext& task, const std::string& path, const MVSourceComposition& composition,
                         std::vector<std::unique_ptr<MVObject>>& objects);
