// Texts of web pages inside of a drawing ("foreignObject"), with which many diagrams label their shapes. Everything
// else of those pages is left out.
#pragma once

#include <functional>

#include "svg/document.h"
#include "svg/style.h"

bool HasSvgWebText(const LXmlNode& element);

// `style` already includes the attributes of the element. The areas behind the texts are rectangles.
using AddSvgShape = std::function<void(const LXmlNode& element, LSvgGeometry geometry, const LSvgStyle& style)>;
void ReadSvgWebText(const LSvgDefinitions& definitions, const LXmlNode& element, const LSvgStyle& style,
                    const AddSvgShape& add);
