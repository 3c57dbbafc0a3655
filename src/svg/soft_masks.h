// Masks with half-tones, such as fading pictures. Paths can't have any, so what lies under such a mask becomes an
// image.
#pragma once

#include <optional>
#include <span>

#include "svg/document.h"

struct LSvgSoftMask {
    std::vector<LSvgShape> shapes;
    bool byOpacity = false;  // light and dark colours show the same
    bool isLinear = false;   // half of the light is a lighter grey than on screens
    bool isInBox = false;    // the shapes' coordinates are still fractions of the box around what they mask
};

// Paints what the mask shows of the content. Nothing if that is empty. `view`: the visible part of the drawing.
std::optional<LSvgShape> PaintSvgMasked(std::span<const LSvgShape> content, const LSvgSoftMask& mask,
                                        const platform::Rect& view);
