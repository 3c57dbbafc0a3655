// Downloads short texts, such as version files.
#pragma once

#include <string>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"

// Receives no more than the first `maxBytes` of a text. If the result isn't Done, `text` is empty.
LResult FetchUrlText(LTaskContext& task, const std::string& url, std::string& text, size_t maxBytes, int timeoutMs);
