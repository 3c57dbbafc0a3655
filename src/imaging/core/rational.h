// Exact fractions for pixel shapes, frame rates and time bases, and the conversion of time stamps between time bases.
#pragma once

#include <compare>
#include <cstdint>

struct LRational {
    int numerator = 0, denominator = 0;  // n/0 is infinite, 0/0 has no value

    void Reduce();  // to lowest terms

    // Returns the nearest fraction that continued fractions find with both parts up to `limit` (0: the largest int).
    // `exact` is set to true if the result equals numerator / denominator.
    static LRational ReduceWithin(uint64_t numerator, uint64_t denominator, uint64_t limit, bool* exact = nullptr);
    static LRational FromDouble(double value, uint64_t limit);  // value >= 0

    LRational Multiply(LRational other) const;
    LRational Divide(LRational other) const;
    double ToDouble() const { return denominator ? static_cast<double>(numerator) / denominator : 0; }

    // Compares values: 2/4 is equivalent to 1/2. Unordered if one of them is 0/0.
    static std::partial_ordering Compare(LRational a, LRational b);
    bool operator==(const LRational&) const = default;  // compares the parts: 2/4 differs from 1/2
};

// Nearest rounds halves away from zero.
enum class LRounding { TowardZero = 0, AwayFromZero = 1, Down = 2, Up = 3, Nearest = 5 };

struct LRescaled {
    int64_t quotient = 0, remainder = 0;
};
// Returns value * multiplier / divisor. The product can't overflow. 0 if the divisor isn't positive.
LRescaled RescaleRounded(int64_t value, int64_t multiplier, int64_t divisor, LRounding rounding);

// Converts a time stamp from units of `from` to units of `to`.
int64_t RescaleRational(int64_t value, LRational from, LRational to, LRounding rounding = LRounding::Nearest);
