// Reads drawings: XML, then the document's shapes.
//
// Elements are found by their id only after they were read: what a "use" names must stand before it. Gradients and
// patterns may stand anywhere.
#pragma once

#include <string>
#include <string_view>

#include "corelib/base/result.h"
#include "corelib/threads/task_context.h"
#include "svg/document.h"

// Failed: there is no such file, or it holds no drawing that can be read. The document is changed only when all is
// done.
LResult LoadShapeFile(LTaskContext& task, const std::string& path, LSvgDocument& document);
// Images that the drawing names are looked for in the folder, and nowhere else.
LResult ParseSvg(LTaskContext& task, std::string_view text, LSvgDocument& document, const std::string& folder = {});
