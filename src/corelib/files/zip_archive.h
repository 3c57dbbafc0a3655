// Extracts ZIP archives.
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Replaces existing files. Refuses archives that contain links, or paths that lead out of the folder.
LResult ExtractZipArchive(LTaskContext& task, const std::string& archive, const std::string& folder);
