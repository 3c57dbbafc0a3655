// Reads drawings: first their XML, then the shapes in it.
#pragma once

#include <string>
#include <string_view>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "svg/document.h"

// Fails if the file doesn't exist or contains no readable drawing. The document changes only if the result is Done.
LResult LoadShapeFile(LTaskContext& task, const std::string& path, LSvgDocument& document);
// `folder`: the only place where images are looked for that the drawing refers to.
LResult ParseSvg(LTaskContext& task, std::string_view text, LSvgDocument& document, const std::string& folder = {});
