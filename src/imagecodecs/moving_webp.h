// Animated WebP images, such as stickers. FFmpeg can't decode them, but it reads animated PNG files.
//
//   if (IsMovingWebp(path)) result = ConvertMovingWebp(task, path, folder + "/sticker.apng");
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

bool IsMovingWebp(const std::string& path);  // checks the contents; the name doesn't matter

// Keeps transparency and the time of each frame.
LResult ConvertMovingWebp(LTaskContext& task, const std::string& path, const std::string& apng);
