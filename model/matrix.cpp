/*
 * Maps rectangles and combines, inverts and builds affine matrices. Points are rows multiplied
 * from the left, so `a * b` applies `a` first and then `b`, and m30 and m31 hold the shift.
 */
#include "model/matrix.h"

#include <algorithm>

#include "model/time_math.h"

MVQuad MVMatrix::MapCorners(const MVRectangle& r) const {
    return {Map({r.left, r.top}), Map({r.left, r.bottom}), Map({r.right, r.bottom}), Map({r.right, r.top})};
}

// Maps just two corners, so after a turn or a mirroring the left may be larger than the right.
MVRectangle MVMatrix::MapDiagonal(const MVRectangle& r) const {
    const MVPoint start = Map({r.left, r.top}), end = Map({r.right, r.bottom});
    return {start.x, start.y, end.x, end.y};
}

MVMatrix MVMatrix::operator*(const MVMatrix& next) const {
    const MVPoint x = next.MapOffset({m00, m01}), y = next.MapOffset({m10, m11}), origin = next.Map({m30, m31});
    return {x.x, x.y, y.x, y.y, origin.x, origin.y};
}

bool MVMatrix::Invert() {
    const double determinant = m00 * m11 - m01 * m10;
    // The matrix stays unchanged when it can't be inverted.
    if (determinant == 0) return false;
    MVMatrix inverse{m11 / determinant, -m01 / determinant, -m10 / determinant, m00 / determinant};
    // Going back means taking the shift away first, so the inverse's own shift is the old one
    // mapped and negated.
    const MVPoint origin = inverse.MapOffset({m30, m31});
    inverse.m30 = -origin.x;
    inverse.m31 = -origin.y;
    *this = inverse;
    return true;
}

// The units have their origin in the centre; the picture is 1 unit high and `aspect` wide, so x =
// aspect / 2 lands on the right edge.
MVMatrix MVMatrix::UnitsToPixels(LSize size, double aspect) {
    if (IsNearZero(aspect) || size.width <= 0 || size.height <= 0) return {};
    return {size.width / aspect, 0, 0, static_cast<double>(size.height), size.width / 2.0, size.height / 2.0};
}

MVMatrix MVMatrix::ImageSource(LSize size) {
    constexpr LSize kFullSize = {1280, 720};
    if (size.width <= 0 || size.height <= 0) return {};
    const bool fits = size.width <= kFullSize.width && size.height <= kFullSize.height;
    const LSize shown = fits ? size : FitSizeKeepingAspect(size, kFullSize);
    const double unitsWide = std::max(shown.width / static_cast<double>(kFullSize.width),
                                      shown.height / static_cast<double>(kFullSize.height));
    // Units for each pixel, the same both ways. A picture of 640 x 360 becomes 0.5 wide and
    // reaches from -0.25 to 0.25.
    const double k = unitsWide / size.width;
    return {k, 0, 0, k, size.width * k / -2, size.height * k / -2};
}
