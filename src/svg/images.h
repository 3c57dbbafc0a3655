// Reads the images of drawings, which are in the file itself or in its folder.
#pragma once

#include <optional>
#include <string>

#include "svg/document.h"
#include "svg/style.h"

// Where an "image" is shown. Sides below 0 aren't given, and follow from the image's own size.
platform::Rect GetSvgImageArea(const LSvgStyle& style, platform::Size own);

// Returns nothing if the image can't be read. `folder` is that of the drawing; names that lead out of it are refused.
std::optional<LSvgImage> ReadSvgImage(const LXmlNode& element, const LSvgStyle& style, const std::string& folder);

// The text of another drawing that the element contains, or of a drawing file in the folder; "" if there is none.
std::string ReadSvgInside(const LXmlNode& image, const std::string& folder);
