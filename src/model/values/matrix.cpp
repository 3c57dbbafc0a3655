/*
 * Builds the matrices between pixels and composition units, and maps shapes through a matrix
 * corner by corner.
 */
#include "model/values/matrix.h"

#include <algorithm>

#include "model/time_math.h"

MVQuad TransformQuad(const MVMatrix& matrix, const MVQuad& quad) {
    const auto& [a, b, c, d] = quad.corners;
    return {matrix.map(a), matrix.map(b), matrix.map(c), matrix.map(d)};
}

MVRectangle TransformLine(const MVMatrix& matrix, const MVRectangle& line) {
    const MVPoint start = matrix.map({line.left, line.top}), end = matrix.map({line.right, line.bottom});
    return {start.x, start.y, end.x, end.y};
}

MVMatrix GetUnitsToPixels(LSize size, double aspect) {
    if (IsNearZero(aspect) || size.width <= 0 || size.height <= 0) return {};
    // A composition is `aspect` units wide and one high, with its origin in the centre: for 1920 x
    // 1080 and 16:9 both scales are 1080, and (0, 0) maps to (960, 540).
    return {.a = size.width / aspect, .d = 1.0 * size.height, .tx = size.width / 2.0, .ty = size.height / 2.0};
}

MVMatrix GetImageSourceMatrix(LSize size) {
    if (size.width <= 0 || size.height <= 0) return {};
    constexpr LSize kFullSize = {1280, 720};
    const bool fits = size.width <= kFullSize.width && size.height <= kFullSize.height;
    const LSize shown = fits ? size : FitSizeKeepingAspect(size, kFullSize);
    // The side that comes nearer to the full size decides: 640 x 360 gives 0.5.
    const double unitsWide = std::max(1.0 * shown.width / kFullSize.width, 1.0 * shown.height / kFullSize.height);
    const double unit = unitsWide / size.width;
    return {.a = unit, .d = unit, .tx = size.width * unit / -2, .ty = size.height * unit / -2};
}
