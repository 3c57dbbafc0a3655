/*
 * Holds FormatString and the number functions against the C library's snprintf where both should
 * agree, and against fixed texts where they go their own way: escapes, calls that don't fit their
 * format, and a decimal point in every locale. The parsers come in two kinds. ParseDecimal and
 * ParseInt64 take what they can from a text, while ParseNumber wants all of it to be a number.
 */
#include "corelib/text/format.h"

#include <cfloat>
#include <cmath>
#include <cstdio>
#include <limits>
#include <random>

#include <gtest/gtest.h>

#include "corelib/text/numbers.h"
#include "tests/support/scratch.h"

TEST(Format, NumbersAsPrintfWritesThem) {
    const auto check = [](const char* format, auto value) {
        char expected[6000];
        snprintf(expected, sizeof expected, format, value);
        EXPECT_EQ(FormatString(format, value), expected) << format;
    };
    for (const char* format : {"%d", "%u", "%x", "%X", "%o", "%.2d", "%5d", "%05d", "%8.3d"}) {
        for (const int value : {0, 7, -42, INT_MIN, INT_MAX}) check(format, value);
    }
    // Small integers are promoted to int by their own type before they are formatted: 200 must not
    // turn into -56, and the int8_t of -1 below must give 4294967295 under %u.
    check("%d", uint8_t{200});
    for (const char* format : {"%lld", "%llx", "%.20llu"}) check(format, std::numeric_limits<long long>::min());
    for (const char* format : {"%f", "%.0f", "%.3f", "%9.2f", "%08.2f", "%e", "%g", "%.10g"}) {
        for (const double value : {0.0, -0.0, 0.5, 2.5, -1234.5678, 1e300, 1e-300, DBL_MAX}) check(format, value);
    }
    check("%.2Lf", 0.125L);
    check("%d", uint8_t{255});
    check("%u", int8_t{-1});
}

TEST(Format, Escapes) {
    EXPECT_EQ(FormatString("%U", "a b/é&=~"), "a%20b%2F%C3%A9%26%3D~");
    EXPECT_EQ(FormatString("%J", "\t\"\x01/ё"), "\\t\\\"\\u0001/ё");
    EXPECT_EQ(FormatString("%H", "<a>\r\n'b'"), "&lt;a&gt;<br>&#39;b&#39;");
    // One line end gives a br tag and two give a p tag, with \r\n counted as one. Three in a row
    // therefore come out as br and then p.
    EXPECT_EQ(FormatString("%H", "a\r\n\r\nb\n\n\nc\n"), "a<p>b<br><p>c<br>");
}

TEST(Format, ForgivesDamagedCalls) {
    const char* nothing = nullptr;
    EXPECT_EQ(FormatString("100%% %5s|%s|", "x", nothing), "100% x||") << "a width doesn't fill a text";
    EXPECT_EQ(FormatString("%d %d", 1), "1 ") << "too few arguments";
    // A directive that breaks off before its letter writes nothing, even with an argument waiting,
    // and the text before it stays.
    EXPECT_EQ(FormatString("a%", 1), "a");
    EXPECT_EQ(FormatString("a%5.3l", 1), "a");
    EXPECT_EQ(FormatString("%s", 12), "12");
}

TEST(Numbers, KeepTheirPointInEveryLocale) {
    const RussianLocale comma;
    EXPECT_EQ(FormatDecimal6(0.5), "0.500000");
    std::string list = "a";
    AppendDecimals6(list, {0.5, -2, 3});
    EXPECT_EQ(list, "a0.500000, -2.000000, 3.000000");
    EXPECT_EQ(FormatString("%.1f", 2.5), "2.5");
    EXPECT_EQ(ParseDecimal("2.5"), 2.5);
}

TEST(Numbers, SixDecimalsAreRoundedExactly) {
    std::mt19937_64 random(3);
    for (int i = 0; i < 100'000; ++i) {
        // Halfway cases among them: a whole number over a power of two.
        const double value = std::ldexp(static_cast<double>(static_cast<int64_t>(random()) >> 20), -(i % 90));
        char expected[64];
        snprintf(expected, sizeof expected, "%f", value);
        ASSERT_EQ(FormatDecimal6(value), expected);
    }
    for (const double value : {0.0, -0.0, -1e-9, 5e-324, 999'999'999'999.9999999, 1e300, double{INFINITY}}) {
        // FormatString's own %f is held against snprintf in the first test, which makes it a fair
        // measure here.
        EXPECT_EQ(FormatDecimal6(value), FormatString("%f", value));
    }
}

TEST(Numbers, Parse) {
    // Digits after the sixth decimal are cut off, not rounded. In the next line the comma is
    // skipped rather than taken as a decimal point, which makes 15.
    EXPECT_DOUBLE_EQ(ParseDecimal(" -12.3456789"), -12.345678);
    EXPECT_EQ(ParseDecimal("1,5"), 15);
    EXPECT_EQ(ParseInt64(std::string(30, '9')), INT64_MAX);
    // Too many digits stop at the limit of the type, on the negative side one short of INT64_MIN.
    EXPECT_EQ(ParseInt64("-" + std::string(30, '9')), -INT64_MAX);
    EXPECT_EQ(ParseInt64(" +12x"), 12);
    EXPECT_EQ(ParseInt64(""), 0);
    EXPECT_EQ(ParseInt("-3000000000"), INT_MIN);

    EXPECT_EQ(ParseNumber(" 12,5 "), 12.5);
    EXPECT_EQ(ParseNumber("-1e3"), -1000);
    // Rest after the number, words for infinity and values too large for a double all give
    // nullopt. Blanks around the number and a decimal comma are accepted above.
    for (const char* bad : {"", "x", "1x", "1 2", "nan", "inf", "1e999", "+-1"})
        EXPECT_EQ(ParseNumber(bad), std::nullopt) << bad;
    EXPECT_EQ(ParseNumber(FormatShortest(0.1)), 0.1);
}
