// Copies of files. The destination is replaced as a whole at the end; when anything fails it stays as it was.
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Also copies dates, permissions and attributes.
bool ReplaceFileSafely(const std::string& source, const std::string& destination);

// For large files, while the user waits. Keeps the date.
LResult CopyFileWithProgress(LTaskContext& task, const std::string& source, const std::string& destination);
