// Files that another program has promised in a drag: after the drop it writes them into a folder that we gave it.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

struct LPromisedFiles {
    std::string folder;  // where they arrive; it is deleted at the end
    size_t count = 0;
    std::string destination = {};  // empty: they stay where they are
};

// Waits until all are there and none grows any more, then moves them. Returns where each is now. One that can't be
// moved stays, and the user is told. Cancelled: what had arrived is deleted.
LResult MovePromisedFiles(LTaskContext& task, const LPromisedFiles& promised, std::vector<std::string>& paths);
