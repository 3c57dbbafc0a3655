// Orders numbers from files, which may be anything: what isn't a number comes last. A plain "<" would be no order at
// all then, and sorting by it undefined.
//
//   std::ranges::stable_sort(keys, LNumberLess(), &Key::time);
#pragma once

#include <cmath>

struct LNumberLess {
    bool operator()(double a, double b) const { return std::isnan(b) ? !std::isnan(a) : a < b; }
};
