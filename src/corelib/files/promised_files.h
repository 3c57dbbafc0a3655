// Files that another program promises during a drag. After the drop it writes them into a folder that we have given it.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

struct LPromisedFiles {
    std::string folder;  // where the files arrive; deleted at the end
    size_t count = 0;
    std::string destination = {};  // "" leaves the files in `folder`
};

// Waits until all files have arrived and stopped growing, then moves them. Returns their new paths. The user is told
// about files that can't be moved; they stay in `folder`. If cancelled, all files are deleted.
LResult MovePromisedFiles(LTaskContext& task, const LPromisedFiles& promised, std::vector<std::string>& paths);
