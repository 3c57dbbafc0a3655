// A Bezier curve that will be replaced by lines.
#pragma once

#include <algorithm>
#include <cmath>

#include "platform/geometry.h"

namespace platform {

inline Point wayTo(Point from, Point to) { return {to.x - from.x, to.y - from.y}; }
inline double largestPart(Point p) { return std::max(std::abs(p.x), std::abs(p.y)); }

class Curve {
public:
    Curve(Point a, Point b, Point c, Point d)
        : start_(a), way_(times(3, wayTo(a, b))), square_(times(3, wayTo(wayTo(a, b), wayTo(b, c)))) {
        const Point last = times(3, wayTo(wayTo(b, c), wayTo(c, d)));
        cube_ = times(1.0 / 3, wayTo(square_, last));
        bent_ = std::max(largestPart(square_), largestPart(last));
    }

    Curve(Point from, Point to) : start_(from), way_(wayTo(from, to)) {}  // a straight line

    [[gnu::always_inline]] inline Point at(double t) const {  // t goes from 0 to 1
        return {((cube_.x * t + square_.x) * t + way_.x) * t + start_.x,
                ((cube_.y * t + square_.y) * t + way_.y) * t + start_.y};
    }

    // Returns how many lines are needed to stay within a hundredth of a unit of the curve. They connect points at even
    // steps of t.
    int lines() const { return static_cast<int>(std::min(kMostLines, 1 + std::sqrt(bent_ / (4 * kFlatness)))); }

private:
    static constexpr double kFlatness = 0.01, kMostLines = 4000;

    static Point times(double by, Point p) { return {by * p.x, by * p.y}; }

    // The point at t is start + (way + (square + cube t) t) t.
    Point start_, way_, square_, cube_;
    double bent_ = 0;
};

}  // namespace platform
