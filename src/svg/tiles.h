// Repeats the shapes of a pattern over an area.
#pragma once

#include "svg/document.h"
#include "svg/paints.h"

// Each shape of the content becomes a single one of the same colour, in the coordinates of the shape that the pattern
// fills. `seen`: the bounds of its visible part. `elementsLeft`: how many elements the paths may have together; if
// there are too few, nothing is returned.
std::vector<LSvgShape> RepeatSvgTile(const std::vector<LSvgShape>& content, const LSvgTile& tile,
                                     const platform::Bounds& seen, size_t& elementsLeft);
