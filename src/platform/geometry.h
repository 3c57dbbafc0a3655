// Geometry in points, as doubles; y grows downwards. On a screen, a point is `scale` pixels wide: at least 1, and
// not always a whole number.
#pragma once

namespace platform {

struct Point {
    double x = 0, y = 0;

    Point operator+(Point other) const { return {x + other.x, y + other.y}; }
    Point operator-(Point other) const { return {x - other.x, y - other.y}; }
    Point operator-() const { return {-x, -y}; }
    Point operator*(double factor) const { return {x * factor, y * factor}; }
    Point operator/(double divisor) const { return {x / divisor, y / divisor}; }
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

// For boxes that are found side by side: what a path covers, what an object shows.
struct Bounds {
    double left = 0, top = 0, right = 0, bottom = 0;

    double width() const { return right - left; }
    double height() const { return bottom - top; }
    bool empty() const { return !(width() > 0 && height() > 0); }
    Point middle() const { return {(left + right) / 2, (top + bottom) / 2}; }
    bool operator==(const Bounds&) const = default;
};

struct Insets {
    double l = 0, t = 0, r = 0, b = 0;
};

// Maps points: x' = a x + c y + tx,  y' = b x + d y + ty. A product maps from left to right: first * second.
struct Affine {
    double a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

    Point map(Point p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }
    Point mapOffset(Point p) const { return {a * p.x + c * p.y, b * p.x + d * p.y}; }  // without the translation
    Affine operator*(const Affine& next) const {
        const Point x = next.mapOffset({a, b}), y = next.mapOffset({c, d}), origin = next.map({tx, ty});
        return {x.x, x.y, y.x, y.y, origin.x, origin.y};
    }
    double determinant() const { return a * d - b * c; }  // 0 if the transform has no inverse
    Affine inverse() const {                              // the transform itself if it has none
        const double k = determinant();
        if (k == 0) return *this;
        const Affine turned = {d / k, -b / k, -c / k, a / k};
        const Point origin = turned.mapOffset({tx, ty});
        return {turned.a, turned.b, turned.c, turned.d, -origin.x, -origin.y};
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
