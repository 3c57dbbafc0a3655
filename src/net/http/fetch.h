// Downloads short texts, such as version files.
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// What is longer than `maxBytes` is cut. Unless the result is Done, the text is "".
LResult FetchUrlText(LTaskContext& task, const std::string& url, std::string& text, size_t maxBytes, int timeoutMs);
