// Finds what lies nearest to the pointer among the things within its reach.
#pragma once

#include <cmath>

#include "platform/geometry.h"

template <class T>
struct MVNearest {
    double reach;  // later the distance of what was found
    T found = {};

    void Offer(double distance, const T& thing) {
        if (!(distance < reach)) return;
        found = thing;
        reach = distance;
    }
};

inline double Distance(platform::Point a, platform::Point b) { return std::hypot(a.x - b.x, a.y - b.y); }
