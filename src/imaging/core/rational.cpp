/*
 * Calculates with fractions whose parts are ints: products are formed in 64 or 128 bits, and only
 * the finished result is narrowed. Multiply, Divide and FromDouble build a large fraction and
 * leave it to ReduceWithin to cancel it and, if it is still too long, to approximate it. Time
 * stamps take a separate path through RescaleRounded, which works on whole numbers and an explicit
 * rounding mode.
 */
#include "imaging/core/rational.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>

namespace {

constexpr uint64_t kLargestPart = std::numeric_limits<int>::max();

uint64_t Product(int a, int b) { return static_cast<uint64_t>(int64_t{a} * b); }

}  // namespace

void LRational::Reduce() {
    // In 64 bits the magnitude of the smallest int fits too. The divisor is 0 only for 0/0. Signs
    // stay where they are: 2/-4 becomes 1/-2.
    const int64_t divisor = std::gcd(int64_t{numerator}, int64_t{denominator});
    if (divisor == 0) return;
    numerator = static_cast<int>(numerator / divisor);
    denominator = static_cast<int>(denominator / divisor);
}

LRational LRational::ReduceWithin(uint64_t numerator, uint64_t denominator, uint64_t limit, bool* exact) {
    limit = limit == 0 ? kLargestPart : std::min(limit, kLargestPart);
    if (exact) *exact = true;
    // Divide gets here if the other fraction is 0, so its result is then 0/1 and not infinite.
    if (denominator == 0) return {0, 1};
    const uint64_t divisor = std::gcd(numerator, denominator);
    numerator /= divisor;
    denominator /= divisor;
    if (numerator <= limit && denominator <= limit) return {static_cast<int>(numerator), static_cast<int>(denominator)};

    if (exact) *exact = false;
    uint64_t p0 = 0, q0 = 1, p1 = 1, q1 = 0;  // the last two convergents
    // Each round adds one term of the continued fraction. 30000/1001 with limit 100 has the terms
    // 29, 1, 32: the convergents are 29/1, 30/1 and 989/33, and as the last one is too long, the
    // result is 30/1.
    while (denominator != 0) {
        const uint64_t whole = numerator / denominator;
        // Tested before multiplying, so that the products below can't overflow. If the very first
        // term is too large, the result is 1/0.
        if (whole > limit) break;
        const uint64_t p2 = whole * p1 + p0, q2 = whole * q1 + q0;
        if (p2 > limit || q2 > limit) break;
        p0 = p1, q0 = q1, p1 = p2, q1 = q2;
        numerator = std::exchange(denominator, numerator % denominator);
    }
    return {static_cast<int>(p1), static_cast<int>(q1)};
}

LRational LRational::FromDouble(double value, uint64_t limit) {
    if (std::isnan(value)) return {0, 0};
    if (std::isinf(value) || value >= 0x1p62) return {value < 0 ? -1 : 1, 0};
    if (value <= 0) return {0, 1};
    // Uses as many fraction bits as fit, if the result has 62 bits.
    const uint64_t denominator = uint64_t{1} << (61 - std::max(0, std::ilogb(value)));
    // For 29.97 the denominator is 2^57 and the numerator just below 2^62. With limit 10000,
    // ReduceWithin turns this into 2997/100.
    return ReduceWithin(static_cast<uint64_t>(value * static_cast<double>(denominator) + 0.5), denominator, limit);
}

LRational LRational::Multiply(LRational other) const {
    return ReduceWithin(Product(numerator, other.numerator), Product(denominator, other.denominator), kLargestPart);
}

LRational LRational::Divide(LRational other) const {
    return ReduceWithin(Product(numerator, other.denominator), Product(denominator, other.numerator), kLargestPart);
}

std::partial_ordering LRational::Compare(LRational a, LRational b) {
    const auto isNothing = [](LRational r) { return r.numerator == 0 && r.denominator == 0; };
    if (isNothing(a) || isNothing(b)) return std::partial_ordering::unordered;
    if (a.denominator == 0 && b.denominator == 0) return (a.numerator > 0) <=> (b.numerator > 0);
    const int64_t difference = int64_t{a.numerator} * b.denominator - int64_t{b.numerator} * a.denominator;
    // Multiplying by denominators of different signs reverses the order, so the comparison is
    // reversed as well.
    return (a.denominator < 0) == (b.denominator < 0) ? difference <=> 0 : 0 <=> difference;
}

LRescaled RescaleRounded(int64_t value, int64_t multiplier, int64_t divisor, LRounding rounding) {
    if (divisor <= 0) return {};
    const bool negative = value < 0;
    // The calculation below uses the magnitude of the value, for which down and up change places:
    // -7/2 rounded down becomes 7/2 rounded up, which is 4, and then -4.
    if (negative && rounding == LRounding::Down)
        rounding = LRounding::Up;
    else if (negative && rounding == LRounding::Up)
        rounding = LRounding::Down;

    __extension__ using Wide = __int128;
    // 128 bits hold the product of any two 64-bit factors, with room for the rounding amount.
    Wide product = static_cast<Wide>(value) * multiplier;
    if (negative) product = -product;
    if (rounding == LRounding::Nearest) product += divisor / 2;
    if (rounding == LRounding::AwayFromZero || rounding == LRounding::Up) product += divisor - 1;

    const Wide quotient = negative ? -(product / divisor) : product / divisor;
    constexpr Wide least = std::numeric_limits<int64_t>::min(), most = std::numeric_limits<int64_t>::max();
    // Quotients beyond 64 bits are clamped. The remainder is that of the magnitude after the
    // rounding amount was added, so it is the plain remainder only for rounding towards zero.
    return {static_cast<int64_t>(std::clamp(quotient, least, most)), static_cast<int64_t>(product % divisor)};
}

// One unit of 1/1000 in units of 1/90000 is 1 * (1 * 90000) / (1 * 1000) = 90.
int64_t RescaleRational(int64_t value, LRational from, LRational to, LRounding rounding) {
    return RescaleRounded(value, int64_t{from.numerator} * to.denominator, int64_t{to.numerator} * from.denominator,
                          rounding)
        .quotient;
}
