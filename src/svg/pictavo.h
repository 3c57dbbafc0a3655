// Reads what drawings of the program Pictavo contain beyond SVG: which groups are layers, and the strokes of pens.
#pragma once

#include <optional>

#include "svg/document.h"
#include "svg/style.h"

bool IsPictavoDrawing(const LXmlNode& document);

// Reads the stroke that a group or path stands for, and sets its colour and width in the style. For other groups and
// paths it returns nothing, and the style stays as it is.
std::optional<LSvgPencil> ReadPencilStroke(const LXmlNode& element, LSvgStyle& style);
