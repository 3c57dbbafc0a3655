#include "corelib/text/strings.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(Strings, TrimAndSearch) {
    EXPECT_EQ(TrimWhitespace("\t\r\n ё x \n"), "ё x");
    EXPECT_EQ(TrimSpaces("  x  "), " x");
    EXPECT_EQ(FindNoCase("Фильм.MP4", ".mp4"), 10u);
    EXPECT_EQ(FindNoCase("abc", ""), std::string::npos);
    EXPECT_LT(CompareNoCase("ABC", "abd"), 0);
    EXPECT_GT(CompareNoCase("ё", "z"), 0) << "bytes are unsigned";
}

TEST(Strings, CharactersAreNeverCut) {
    EXPECT_EQ(UTF8CharacterCount("Жx😀"), 3u);
    EXPECT_EQ(UTF8CharacterCount("\xD0"), 1u) << "cut short by the end";
    EXPECT_EQ(Utf8CharsToBytes("Жx😀", 2), 3u);
    EXPECT_EQ(CutText("Жж", 3), "Ж");

    char record[4] = "???";
    CopyUtf8Truncated(record, "ЖЖ", sizeof record);
    EXPECT_STREQ(record, "Ж");
}

TEST(Strings, EllipsizeMiddle) {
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
    EXPECT_THAT(SplitArguments("run \"two words\" a\\ b c\\d"), ElementsAre("run", "two words", "a b", "c\\d"));
    EXPECT_THAT(SplitArguments("  \t"), ElementsAre());
    EXPECT_THAT(SplitArguments("\"open end"), ElementsAre("open end"));
}
