// Turns what "fill" and "stroke" say into a paint that needs no more references.
#pragma once

#include "svg/document.h"
#include "svg/style.h"

// `box`: of the shape, which gradients may be measured by.
LSvgPaint MakeSvgPaint(const LSvgDefinitions& definitions, const LSvgStyle& style, const LSvgStyle::Paint& paint,
                       const LPathBounds& box);

// A pattern is an image, or else shapes, all painted in this colour. Without an area there is no tile.
LSvgPaint MakeSvgPattern(std::shared_ptr<const LImageBuffer> image);
LSvgPaint MakeSvgPattern(const LPathBuilder& shapes, LGuiColorAlpha color);
