// The transforms of the model: composition units to pixels, an object's own coordinates to those of its parent.
#pragma once

#include "corelib/base/geometry.h"
#include "model/values/values.h"

using MVMatrix = platform::Affine;

MVQuad TransformQuad(const MVMatrix& matrix, const MVQuad& quad);
MVRectangle TransformLine(const MVMatrix& matrix, const MVRectangle& line);  // maps left top and right bottom

// Maps composition units to the pixels of an area that shows the whole composition.
MVMatrix GetUnitsToPixels(LSize size, double aspect);
// From the pixels of an image to composition units, its centre on the origin. 1280 x 720 pixels, or the image fitted
// into them, fill a composition of their shape.
MVMatrix GetImageSourceMatrix(LSize size);
// Both return the identity for invalid sizes.
