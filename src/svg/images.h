// Reads the images of drawings, which stand in the file itself or beside it.
#pragma once

#include <optional>
#include <string>

#include "svg/document.h"
#include "svg/style.h"

// Nothing when there is no image that can be read. `folder`: of the drawing; names that lead out of it are refused.
std::optional<LSvgImage> ReadSvgImage(const LXmlNode& element, const LSvgStyle& style, const std::string& folder);
