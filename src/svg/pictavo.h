// What drawings of the program Pictavo tell beyond SVG: which groups are layers, and how the pen went.
#pragma once

#include <optional>

#include "svg/document.h"
#include "svg/style.h"

bool IsPictavoDrawing(const LXmlNode& document);

// The stroke that a group or path shows. The style gets its colour and width. Nothing, and the style as it was: the
// element is a group or path like any other.
std::optional<LSvgPencil> ReadPencilStroke(const LXmlNode& element, LSvgStyle& style);
