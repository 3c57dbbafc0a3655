// Reads the geometry of shape elements.
#pragma once

#include <optional>
#include <string_view>

#include "svg/document.h"
#include "svg/style.h"

bool IsSvgShape(std::string_view elementName);

// Returns nothing for an odd number of coordinates. The element's attributes have to be applied to the style before.
std::optional<LSvgGeometry> ReadSvgGeometry(const LXmlNode& element, const LSvgStyle& style);

// Reads the attribute "d" of a path, up to the first error. Arcs consist of several curves: `arcParts` receives the
// indices of those after which an arc goes on.
LPathBuilder ParsePathData(std::string_view data, std::vector<size_t>* arcParts = nullptr);
