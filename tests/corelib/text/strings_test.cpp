/*
 * Checks the text helpers on short literals, many of them Cyrillic so that byte and character
 * counts differ. Comparison is tested by a table read in both directions and then by random names,
 * which must obey the laws that sorting relies on. The later tests cover cutting UTF-8 without
 * splitting a character, shortening with dots, and reading back CSV fields and command lines.
 */
#include "corelib/text/strings.h"

#include <random>

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(Strings, TrimAndSearch) {
    EXPECT_EQ(TrimWhitespace("\t\r\n ё x \n"), "ё x");
    EXPECT_EQ(TrimSpaces("  x  "), " x");
    // The result is a byte offset: five Cyrillic letters of two bytes each put ".mp4" at 10.
    EXPECT_EQ(FindNoCase("Фильм.MP4", ".mp4"), 10u);
    EXPECT_EQ(FindNoCase("abc", ""), std::string::npos);
    EXPECT_LT(CompareNoCase("ABC", "abd"), 0);
    EXPECT_GT(CompareNoCase("ё", "z"), 0) << "bytes are unsigned";
}

TEST(Strings, NaturalCompare) {
    // Numbers compare by value, so "a2" comes before "a10". The last row is 2^64 + 1, which would
    // wrap to 1 in 64 bits and wrongly sort before "2"; 3000000000 would turn negative in a signed
    // 32-bit int.
    const struct {
        const char *a, *b;
        int order;
    } cases[] = {
        {"", "", 0},
        {"", "a", -1},
        {"a2", "a10", -1},
        {"File9", "file9", 0},
        {"file_1", "fileA", 1},
        {"x1", "x01", -1},
        {"a1b", "a01b", 0},
        {"000", "0", 1},
        {"ё", "A", -1},
        {"а2.mp4", "а10.mp4", -1},
        {"1500000000", "3000000000", -1},
        {"18446744073709551617", "2", 1},
    };
    // Only the sign of a comparison counts, so 5 and 1 are treated alike.
    const auto sign = [](int n) { return n < 0 ? -1 : n > 0; };
    for (const auto& c : cases) {
        EXPECT_EQ(sign(NaturalCompare(c.a, c.b)), c.order) << c.a << " and " << c.b;
        EXPECT_EQ(sign(NaturalCompare(c.b, c.a)), -c.order) << c.b << " and " << c.a;
    }
}

// With an order that isn't strict and weak, std::sort may read outside the array.
TEST(Strings, NaturalOrderIsStrict) {
    // The fixed seed makes a failure repeatable.
    std::mt19937 random(7);
    std::vector<std::string> names;
    for (int i = 0; i < 60; ++i) {
        std::string name;
        // The index runs from 0 to 6, so the terminator is never picked. The doubled 0 makes
        // leading zeros frequent, and a length of 0 gives empty names.
        for (uint32_t length = random() % 6; length; --length) name += "0019aA_"[random() % 7];
        names.push_back(name + (i % 3 ? "" : "4000000000"));
    }
    for (const std::string& a : names) {
        for (const std::string& b : names) {
            const int order = NaturalCompare(a, b);
            EXPECT_EQ((order < 0), (NaturalCompare(b, a) > 0)) << a << " and " << b;
            for (const std::string& c : names) {
                if (order <= 0 && NaturalCompare(b, c) <= 0) {
                    // Transitivity: a <= b and b <= c require a <= c. ASSERT stops at the first
                    // breach among 216000 triples.
                    ASSERT_LE(NaturalCompare(a, c), 0) << a << ", " << b << ", " << c;
                }
            }
        }
    }
}

TEST(Strings, CharactersAreNeverCut) {
    EXPECT_EQ(UTF8CharacterCount("Жx😀"), 3u);
    EXPECT_EQ(UTF8CharacterCount("\xD0"), 1u) << "cut short by the end";
    EXPECT_EQ(Utf8CharsToBytes("Жx😀", 2), 3u);
    // Byte 3 lies inside the second letter, so the cut moves back to 2.
    EXPECT_EQ(CutText("Жж", 3), "Ж");
    EXPECT_FALSE(CutText(std::string(100, '\x80'), 50).empty()) << "who cuts a text into pieces would never end";

    // The filler would show up as "Ж?" if the terminator were not written. Both letters need four
    // bytes plus the terminator, so one of them is dropped whole.
    char record[4] = "???";
    CopyUtf8Truncated(record, "ЖЖ", sizeof record);
    EXPECT_STREQ(record, "Ж");
}

TEST(Strings, EllipsizeMiddle) {
    // The dots count towards the limit and the tail gets the odd character: a limit of 10 leaves
    // 7, split into 3 and 4.
    const struct {
        const char* text;
        size_t characters;
        const char* result;
    } cases[] = {
        {"short", 31, "short"},        {"0123456789", 10, "012...6789"}, {"0123456789", 9, "012...789"},
        {"абвгдежзик", 8, "аб...зик"}, {"0123456789", 4, "..."},         {"0123456789", 0, ""},
    };
    for (const auto& c : cases) EXPECT_EQ(EllipsizeMiddle(c.text, c.characters), c.result);
}

TEST(Strings, CsvFields) {
    const std::string quoted = "a \"b\"";
    std::string line;
    AppendCsvField(line, quoted);
    // Text between a closing quote and the comma is ignored, and spaces around an unquoted field
    // are trimmed.
    line += " junk, c  ,";
    LCsvReader reader(line);
    EXPECT_EQ(reader.Field(), quoted);
    reader.NextField();
    EXPECT_EQ(reader.Field(), "c");
    EXPECT_FALSE(reader.AtEnd());
    reader.NextField();
    EXPECT_TRUE(reader.AtEnd()) << "a trailing comma adds no field";
    EXPECT_EQ(reader.Field(), "");
}

TEST(Strings, SplitArguments) {
    // A backslash joins the space after it to the word, but stays as it is before "d".
    EXPECT_THAT(SplitArguments("run \"two words\" a\\ b c\\d"), ElementsAre("run", "two words", "a b", "c\\d"));
    EXPECT_THAT(SplitArguments("  \t"), ElementsAre());
    EXPECT_THAT(SplitArguments("\"open end"), ElementsAre("open end"));
}
