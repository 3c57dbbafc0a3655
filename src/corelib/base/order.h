// Compares numbers from files, which may be NaN: NaN comes last. Sorting such numbers with "<" is undefined behaviour.
//
//   std::ranges::stable_sort(keys, LNumberLess(), &Key::time);
#pragma once

#include <cmath>

struct LNumberLess {
    bool operator()(double a, double b) const { return std::isnan(b) ? !std::isnan(a) : a < b; }
};
