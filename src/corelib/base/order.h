// Orders numbers from files, of which some may be NaN: those come last. Sorting them with a plain "<" is undefined
// behaviour.
//
//   std::ranges::stable_sort(keys, LNumberLess(), &Key::time);
#pragma once

#include <cmath>

struct LNumberLess {
    bool operator()(double a, double b) const { return std::isnan(b) ? !std::isnan(a) : a < b; }
};
