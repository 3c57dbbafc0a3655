// Unpacking archives.
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Replaces files that the folder already has. Refuses archives that have links in them or would write elsewhere.
LResult ExtractZipArchive(LTaskContext& task, const std::string& archive, const std::string& folder);
