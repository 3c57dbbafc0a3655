// Maps points of the plane: composition units to pixels, an object's own coordinates to those of its parent.
#pragma once

#include "corelib/base/geometry.h"
#include "model/values/values.h"
#include "platform/geometry.h"

// A product a * b maps with a first, then with b. The default changes nothing.
struct MVMatrix {
    double m00 = 1, m01 = 0;  // x' = x * m00 + y * m10 + m30
    double m10 = 0, m11 = 1;  // y' = x * m01 + y * m11 + m31
    double m30 = 0, m31 = 0;

    MVPoint Map(MVPoint point) const {
        return {point.x * m00 + point.y * m10 + m30, point.x * m01 + point.y * m11 + m31};
    }
    MVPoint MapOffset(MVPoint offset) const {  // without the translation
        return {offset.x * m00 + offset.y * m10, offset.x * m01 + offset.y * m11};
    }
    MVQuad TransformQuad(const MVQuad& quad) const;
    MVRectangle TransformLine(const MVRectangle& line) const;  // maps left top and right bottom

    MVMatrix operator*(const MVMatrix& next) const;
    bool Invert();              // false, without any change, if the matrix isn't invertible
    MVMatrix Inverse() const {  // the matrix itself if it isn't invertible
        MVMatrix inverse = *this;
        inverse.Invert();
        return inverse;
    }
    bool operator==(const MVMatrix&) const = default;
    platform::Affine ToAffine() const { return {m00, m01, m10, m11, m30, m31}; }  // for painters

    // Maps composition units to the pixels of an area that shows the whole composition.
    void SetUnitsToPixels(LSize size, double aspect);
    // From the pixels of an image to composition units, its centre on the origin. 1280 x 720 pixels, or the image
    // fitted into them, fill a composition of their shape.
    void SetImageSourceMatrix(LSize size);
    // Both give the identity for invalid sizes.
};
