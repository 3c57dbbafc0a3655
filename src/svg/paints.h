// Makes paints from the attributes "fill" and "stroke", with all references resolved.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <utility>

#include "svg/document.h"
#include "svg/style.h"

// Gradients that have been read, with the font size that their lengths may depend on. Many shapes can share a long one.
struct LSvgGradient;
using LSvgGradients = std::map<std::pair<const LXmlNode*, double>, std::shared_ptr<const LSvgGradient>>;

// `box`: the bounds of the shape, to which the coordinates of a gradient may be relative.
LSvgPaint MakeSvgPaint(const LSvgDefinitions& definitions, LSvgGradients& gradients, const LSvgStyle& style,
                       const LSvgStyle::Paint& paint, const platform::Bounds& box);

// Maps the end of a linear gradient. Lines of equal colour are at right angles to the gradient, but a transformation
// may change this angle, so the end is moved until it is right again.
platform::Point MapSvgGradientEnd(const platform::Affine& m, platform::Point from, platform::Point to);

// Where a pattern shows its content once.
struct LSvgTile {
    platform::Rect area;       // in the pattern's coordinates
    platform::Affine content;  // from the content to the pattern's coordinates
    platform::Affine place;    // from those to the shape that the pattern fills

    bool Contains(const platform::Bounds& seen) const;  // false if the pattern repeats there
};
// `box`: the bounds of the shape. Nothing if the tile has no size.
std::optional<LSvgTile> PlaceSvgTile(const LSvgDefinitions& definitions, const LXmlNode& pattern,
                                     const LSvgStyle& style, const platform::Bounds& box);
