// LZW compression for GIF images.
#pragma once

#include <string>
#include <string_view>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Compresses palette indices below 2^indexBits. `indexBits` is from 2 to 8, the "minimum code size" of GIF. `packed`
// changes only on success.
LResult LzwCompress(LTaskContext& task, std::string_view indices, int indexBits, std::string& packed);
