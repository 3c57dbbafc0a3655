// Unpacking archives.
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Over what the folder holds already. An archive that would write elsewhere, or that has links in it, is refused whole.
LResult ExtractZipArchive(LTaskContext& task, const std::string& archive, const std::string& folder);
