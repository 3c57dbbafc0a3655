// Points, sizes and rectangles in whole pixels, and simple calculations with them.
#pragma once

#include <algorithm>
#include <cstdint>

template <class T>
struct LPointTemplate {
    T x = 0, y = 0;
    bool operator==(const LPointTemplate&) const = default;
};
using LPoint = LPointTemplate<int>;

struct LSize {
    int width = 0, height = 0;
    bool operator==(const LSize&) const = default;
};

// `right` and `bottom` are just outside the rectangle.
struct LRectangle {
    int left = 0, top = 0, right = 0, bottom = 0;

    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
    bool IsEmpty() const { return right <= left || bottom <= top; }
    bool Contains(LPoint p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }

    void Normalize() {  // swaps sides that are in the wrong order
        if (right < left) std::swap(left, right);
        if (bottom < top) std::swap(top, bottom);
    }
    LRectangle Intersected(const LRectangle& other) const {
        return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
                std::min(bottom, other.bottom)};
    }
    LRectangle Moved(int dx, int dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }

    bool operator==(const LRectangle&) const = default;
};

int WrapAngle360(int degrees);  // returns an angle from 0 to 359

// Returns the largest size with the same proportions that fits into the box, at least 1 x 1. 0 x 0 if any side is 0.
LSize FitSizeKeepingAspect(LSize size, LSize box);
void FitSizeKeepingAspectF(double width, double height, double boxWidth, double boxHeight, double& outWidth,
                           double& outHeight);

// These don't overflow, and round down only once. They return 0 if the rate isn't positive.
int64_t UnitsToMilliseconds(int64_t count, int64_t rate);
int64_t MillisecondsToSamples(int64_t milliseconds, int64_t rate);
