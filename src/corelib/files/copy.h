// Copies files. The destination is replaced only when the copy is complete; after a failure it is unchanged.
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Also copies dates, permissions and attributes.
bool ReplaceFileSafely(const std::string& source, const std::string& destination);

// For large files, with a progress dialog. Keeps the date.
LResult CopyFileWithProgress(LTaskContext& task, const std::string& source, const std::string& destination);
