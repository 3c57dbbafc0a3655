// Reads the images of drawings, which are in the file itself or in its folder.
#pragma once

#include <optional>
#include <string>

#include "svg/document.h"
#include "svg/style.h"

// Returns nothing if the image can't be read. `folder` is that of the drawing; names that lead out of it are refused.
std::optional<LSvgImage> ReadSvgImage(const LXmlNode& element, const LSvgStyle& style, const std::string& folder);

std::string ReadSvgInside(const LXmlNode& image);  // the text of another drawing that the element contains, or ""
