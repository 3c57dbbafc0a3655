// Exact fractions for pixel shapes, frame rates and time bases, and time stamps carried from one base to another.
#pragma once

#include <compare>
#include <cstdint>

struct LRational {
    int numerator = 0, denominator = 0;  // n/0: infinite; 0/0: no value

    void Reduce();  // to lowest terms

    // The closest fraction that continued fractions reach with both parts up to `limit` (0: as large as they can be).
    // `exact` tells whether it is numerator / denominator itself.
    static LRational ReduceWithin(uint64_t numerator, uint64_t denominator, uint64_t limit, bool* exact = nullptr);
    static LRational FromDouble(double value, uint64_t limit);  // value >= 0

    LRational Multiply(LRational other) const;
    LRational Divide(LRational other) const;
    double ToDouble() const { return denominator ? static_cast<double>(numerator) / denominator : 0; }

    // By value: 2/4 is equivalent to 1/2. Unordered when one is 0/0.
    static std::partial_ordering Compare(LRational a, LRational b);
    bool operator==(const LRational&) const = default;  // by parts
};

enum class LRounding { TowardZero = 0, AwayFromZero = 1, Down = 2, Up = 3, Nearest = 5 };  // halves away from zero

struct LRescaled {
    int64_t quotient = 0, remainder = 0;
};
// value * multiplier / divisor, exact however large the product is. 0 for a divisor that isn't positive.
LRescaled RescaleRounded(int64_t value, int64_t multiplier, int64_t divisor, LRounding rounding);

// A time stamp counted in units of `from`, counted in units of `to`.
int64_t RescaleRational(int64_t value, LRational from, LRational to, LRounding rounding = LRounding::Nearest);
