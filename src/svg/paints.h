// Makes paints from the attributes "fill" and "stroke", with all references resolved.
#pragma once

#include <optional>

#include "svg/document.h"
#include "svg/style.h"

// `box`: the bounds of the shape, to which the coordinates of a gradient may be relative.
LSvgPaint MakeSvgPaint(const LSvgDefinitions& definitions, const LSvgStyle& style, const LSvgStyle::Paint& paint,
                       const platform::Bounds& box);

// Maps the end of a linear gradient. Lines of equal colour are at right angles to the gradient, but a transformation
// may change this angle, so the end is moved until it is right again.
platform::Point MapSvgGradientEnd(const platform::Affine& m, platform::Point from, platform::Point to);

// A pattern consists of an image, or of shapes, which are all painted in one colour. Tiny shapes give no tile.
LSvgPaint MakeSvgPattern(std::shared_ptr<const LImageBuffer> image);
LSvgPaint MakeSvgPattern(const LPathBuilder& shapes, LGuiColorAlpha color);

// Returns the transformation from the content of a pattern to a shape that shows it once, or nothing if the pattern
// repeats there. `box`: the bounds of the shape; `seen`: those of its visible part.
std::optional<platform::Affine> PlaceSvgTile(const LSvgDefinitions& definitions, const LXmlNode& pattern,
                                             const LSvgStyle& style, const platform::Bounds& box,
                                             const platform::Bounds& seen);
