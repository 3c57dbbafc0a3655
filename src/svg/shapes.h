// Reads the geometry of the elements that draw.
#pragma once

#include <optional>
#include <string_view>

#include "svg/document.h"
#include "svg/style.h"

bool IsSvgShape(std::string_view elementName);

// Nothing for points that don't pair up. The style already has the element's attributes.
std::optional<LSvgGeometry> ReadSvgGeometry(const LXmlNode& element, const LSvgStyle& style);

// The "d" of a path. What is broken ends it; what came before stays. Relative points begin at `start`.
LPathBuilder ParsePathData(std::string_view data, LPathPoint start = {});
