/*
 * Checks fractions of two ints and the scaling of 64-bit values by them. A zero denominator is a
 * legal value here: 1/0 and -1/0 are the infinities and 0/0 is undefined, and reducing, converting
 * and comparing keep to that. Results that don't fit become infinite or the largest number instead
 * of wrapping around.
 */
#include "imaging/core/rational.h"

#include <cmath>
#include <limits>
#include <random>

#include <gtest/gtest.h>

namespace {

LRational Reduced(int numerator, int denominator) {
    LRational r = {numerator, denominator};
    r.Reduce();
    return r;
}

}  // namespace

TEST(Rational, Reduce) {
    EXPECT_EQ(Reduced(6, 4), (LRational{3, 2}));
    EXPECT_EQ(Reduced(0, 5), (LRational{0, 1}));
    EXPECT_EQ(Reduced(7, 0), (LRational{1, 0}));
    EXPECT_EQ(Reduced(0, 0), (LRational{0, 0}));

    bool exact = false;
    EXPECT_EQ(LRational::ReduceWithin(30000, 1001, 0, &exact), (LRational{30000, 1001}));
    EXPECT_TRUE(exact);
    // The continued fraction of 30000/1001 gives 29/1, 30/1, 989/33 and then 2008/67, which
    // exceeds 1000. A limit of 0 means that only the range of int counts.
    EXPECT_EQ(LRational::ReduceWithin(30000, 1001, 1000, &exact), (LRational{989, 33}));
    EXPECT_FALSE(exact);
    EXPECT_EQ(LRational::ReduceWithin(uint64_t{3} << 40, 1, 0), (LRational{1, 0})) << "never a negative part";
}

TEST(Rational, FromDouble) {
    const double infinity = std::numeric_limits<double>::infinity();
    const struct {
        double value;
        uint64_t limit;
        LRational result;
    } cases[] = {
        {29.97, 100000, {2997, 100}}, {0.5, 255, {1, 2}},    {0, 255, {0, 1}},        {1e18, 255, {1, 0}},
        {std::nan(""), 255, {0, 0}},  {infinity, 9, {1, 0}}, {-infinity, 9, {-1, 0}},
    };
    for (const auto& c : cases) EXPECT_EQ(LRational::FromDouble(c.value, c.limit), c.result) << c.value;
}

TEST(Rational, Compare) {
    EXPECT_TRUE(LRational::Compare({1, 3}, {1, 2}) < 0);
    EXPECT_TRUE(LRational::Compare({2, 4}, {1, 2}) == 0);
    // Multiplying crosswise gives 1 * 2 against 1 * -2, the wrong order unless the sign of the
    // denominator is considered.
    EXPECT_TRUE(LRational::Compare({1, -2}, {1, 2}) < 0);
    // Crosswise both products are 0, so infinities need a comparison by sign.
    EXPECT_TRUE(LRational::Compare({1, 0}, {-1, 0}) > 0);
    EXPECT_TRUE(LRational::Compare({1, 0}, {5, 1}) > 0);
    EXPECT_EQ(LRational::Compare({0, 0}, {1, 2}), std::partial_ordering::unordered);
}

TEST(Rational, RescaleRounds) {
    const struct {
        int64_t value;
        LRounding rounding;
        int64_t half;
    } cases[] = {
        {7, LRounding::Nearest, 4}, {7, LRounding::TowardZero, 3},   {7, LRounding::AwayFromZero, 4},
        {-7, LRounding::Down, -4},  {-7, LRounding::Up, -3},         {-7, LRounding::Nearest, -4},
        {7, LRounding::Down, 3},    {-7, LRounding::TowardZero, -3}, {-7, LRounding::AwayFromZero, -4},
    };
    // Half of 7 is 3.5. Nearest takes halves away from zero, to 4 and -4, while Down and Up follow
    // the number line whatever the sign.
    for (const auto& c : cases) EXPECT_EQ(RescaleRounded(c.value, 1, 2, c.rounding).quotient, c.half) << c.value;

    // The product is 2 to the power of 102, so it must be kept in more than 64 bits before the
    // division.
    EXPECT_EQ(RescaleRounded(int64_t{1} << 62, int64_t{1} << 40, int64_t{1} << 40, LRounding::TowardZero).quotient,
              int64_t{1} << 62);
    EXPECT_EQ(RescaleRounded(INT64_MAX, 3, 2, LRounding::Nearest).quotient, INT64_MAX) << "too large: the largest";
    EXPECT_EQ(RescaleRational(90000, {1, 90000}, {1, 1000}), 1000);
    // A time base of zero would divide by zero; the result is 0 instead.
    EXPECT_EQ(RescaleRational(90000, {1, 90000}, {0, 1}), 0) << "a damaged file's time base";
}
