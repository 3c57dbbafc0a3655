// The LZW packing of GIF images.
#pragma once

#include <string>
#include <string_view>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Packs palette indices below 2^indexBits (2 to 8, GIF's "minimum code size"). `packed` changes only when it is done.
LResult LzwCompress(LTaskContext& task, std::string_view indices, int indexBits, std::string& packed);
