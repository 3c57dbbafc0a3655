// Geometry in points, as doubles; y grows downwards. On a screen, a point is `scale` pixels wide: a whole number, at
// least 1.
#pragma once

namespace platform {

struct Point {
    double x = 0, y = 0;
    bool operator==(const Point&) const = default;
};

struct Size {
    double w = 0, h = 0;
    bool operator==(const Size&) const = default;
};

struct Rect {
    double x = 0, y = 0, w = 0, h = 0;

    double right() const { return x + w; }
    double bottom() const { return y + h; }
    bool empty() const { return w <= 0 || h <= 0; }
    bool contains(Point p) const { return p.x >= x && p.y >= y && p.x < right() && p.y < bottom(); }
    bool operator==(const Rect&) const = default;
};

struct Insets {
    double l = 0, t = 0, r = 0, b = 0;
};

// x' = a x + c y + tx,  y' = b x + d y + ty
struct Affine {
    double a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

    Point operator*(Point p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }
    Affine operator*(const Affine& m) const {  // applies `m` first, then this transform
        return {a * m.a + c * m.b, b * m.a + d * m.b,        a * m.c + c * m.d,
                b * m.c + d * m.d, a * m.tx + c * m.ty + tx, b * m.tx + d * m.ty + ty};
    }
    double determinant() const { return a * d - b * c; }  // 0 if the transform has no inverse
    Affine inverted() const {
        const double k = 1 / determinant();
        return {d * k, -b * k, -c * k, a * k, (c * ty - d * tx) * k, (b * tx - a * ty) * k};
    }
    bool operator==(const Affine&) const = default;
};

struct Colour {  // from 0 to 1; not premultiplied
    float r = 0, g = 0, b = 0, a = 1;
    bool operator==(const Colour&) const = default;
};

struct Range {
    int start = 0, length = 0;
    int end() const { return start + length; }
    bool operator==(const Range&) const = default;
};

}  // namespace platform
