// The filters that drawings use most: blurred shapes, and shadows behind shapes. What they show becomes an image, while
// the shapes stay. filters.h has the others.
#pragma once

#include <optional>
#include <span>

#include "corelib/threads/task_context.h"
#include "svg/definitions.h"
#include "svg/document.h"

struct LSvgBlur {
    double sigma = 0;  // lengths are in the units of the element that has the filter
    platform::Point offset;
    std::optional<LGuiColorAlpha> color;  // of a shadow; none: the colours of the shapes
    bool keepsShapes = false;             // they stay in front
};

std::optional<LSvgBlur> ReadSvgBlur(const LSvgDefinitions& definitions,
                                    const LXmlNode& filter);  // none: another filter

// `place` leads from the element's units to the document's, and `view` is the visible part of the drawing. Nothing if
// nothing is seen.
std::optional<LSvgShape> PaintSvgBlurred(LTaskContext& task, std::span<const LSvgShape> content, const LSvgBlur& blur,
                                         const platform::Affine& place, const platform::Rect& view);
