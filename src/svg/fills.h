// Fills that the scene doesn't know, as pictures: gradients whose focus isn't in their centre, long rows of repeated
// gradients, and patterns of more than plain shapes.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "svg/document.h"
#include "svg/paints.h"

struct LSvgGradientField {
    enum Spread { Pad, Reflect, Repeat };

    platform::Affine place;  // from these coordinates to the shape's
    bool radial = false;
    platform::Point from, to;             // of radial ones: the centres of two circles, with the
    double fromRadius = 0, toRadius = 0;  // radii
    Spread spread = Pad;
    std::vector<LGradientStop> stops;
};

// Both cover the area, which is in the document's coordinates, as `toDocument` says. `view`: the visible part of the
// drawing. Nothing if the area isn't visible.
std::optional<LSvgShape> PaintSvgGradient(const LSvgGradientField& gradient, const platform::Affine& toDocument,
                                          const platform::Bounds& area, const platform::Rect& view);
std::optional<LSvgShape> PaintSvgTiles(std::span<const LSvgShape> content, const LSvgTile& tile,
                                       const platform::Affine& toDocument, const platform::Bounds& area,
                                       const platform::Rect& view);
