#include "model/values/matrix.h"

#include <algorithm>

#include "model/time_math.h"

MVQuad MVMatrix::TransformQuad(const MVQuad& quad) const {
    const auto& [a, b, c, d] = quad.corners;
    return {Map(a), Map(b), Map(c), Map(d)};
}

MVRectangle MVMatrix::TransformLine(const MVRectangle& line) const {
    const MVPoint start = Map({line.left, line.top}), end = Map({line.right, line.bottom});
    return {start.x, start.y, end.x, end.y};
}

MVMatrix MVMatrix::operator*(const MVMatrix& next) const {
    const MVPoint x = next.MapOffset({m00, m01}), y = next.MapOffset({m10, m11}), origin = next.Map({m30, m31});
    return {x.x, x.y, y.x, y.y, origin.x, origin.y};
}

bool MVMatrix::Invert() {
    const double determinant = m00 * m11 - m01 * m10;
    if (determinant == 0) return false;
    MVMatrix inverse{m11 / determinant, -m01 / determinant, -m10 / determinant, m00 / determinant};
    const MVPoint origin = inverse.MapOffset({m30, m31});
    inverse.m30 = -origin.x;
    inverse.m31 = -origin.y;
    *this = inverse;
    return true;
}

void MVMatrix::SetUnitsToPixels(LSize size, double aspect) {
    *this = {};
    if (IsNearZero(aspect) || size.width <= 0 || size.height <= 0) return;
    m00 = size.width / aspect;
    m11 = size.height;
    m30 = size.width / 2.0;
    m31 = size.height / 2.0;
}

void MVMatrix::SetImageSourceMatrix(LSize size) {
    *this = {};
    if (size.width <= 0 || size.height <= 0) return;
    constexpr LSize kFullSize = {1280, 720};
    const bool fits = size.width <= kFullSize.width && size.height <= kFullSize.height;
    const LSize shown = fits ? size : FitSizeKeepingAspect(size, kFullSize);
    const double unitsWide = std::max(1.0 * shown.width / kFullSize.width, 1.0 * shown.height / kFullSize.height);
    m00 = m11 = unitsWide / size.width;
    m30 = size.width * m00 / -2;
    m31 = size.height * m11 / -2;
}
