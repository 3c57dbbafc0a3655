/*
 * Checks LParamMap, which holds the keys and values of a text such as a=1&b=2 and writes them back
 * sorted by key. Equal keys may stand side by side, and lookups convert the stored text to the
 * type asked for or fall back to a default.
 */
#include "corelib/text/param_map.h"

#include <gmock/gmock.h>

#include "corelib/text/format.h"
#include "tests/support/scratch.h"

TEST(ParamMap, ReadsAndWritesItsText) {
    // Pieces without a key are dropped, and only the first equals sign divides. Keys are sorted by
    // their bytes, which puts B before a, while equal keys keep their order. A plus is read as a
    // blank but written as %20. Escapes that are cut short or malformed vanish, as does a zero
    // byte.
    const struct {
        const char* text;
        const char* written;
    } cases[] = {
        {"a=1&b=&c", "a=1&b=&c="},
        {"=x&y=2&&z=a=b", "y=2&z=a%3Db"},
        {"k=%41%42+C", "k=AB%20C"},
        {"k=ab%4", "k=ab"},
        {"k=x%4&l=%00y%zG", "k=x&l=y"},
        {"x+y=a%26b", "x%20y=a%26b"},
        {"a=1&B=2&%D0%96=3", "B=2&a=1&%D0%96=3"},
        {"a=1&a=2", "a=1&a=2"},
        {"", ""},
    };
    for (const auto& c : cases) EXPECT_EQ(LParamMap(c.text).ToText(), c.written) << c.text;
}

TEST(ParamMap, EscapesAsPythonDoes) {
    std::string bytes, back;
    for (int byte = 1; byte < 256; ++byte) bytes += static_cast<char>(byte);
    const std::string escaped = FormatString("%U", bytes);
    // The script stands in single quotes for the shell, so it may contain only double ones.
    const std::string script =
        "from urllib.parse import quote; print(quote(bytes(range(1, 256)), safe=\"!\"), end=\"\")";
    EXPECT_EQ(escaped, RunTool("python3 -c '" + script + "'"));
    UrlDecodeAppend(back, escaped);
    EXPECT_EQ(back, bytes);
}

TEST(ParamMap, LookupsTakeDefaults) {
    const RussianLocale comma;
    // An empty value counts as absent for numbers and truth values, but GetString returns it as it
    // is. Truth is read as a number, so "10" is true and "yes" is 0 and therefore false.
    const LParamMap map("n=-12x&d=2.5&empty=&yes=10&no=yes&big=4294967295");
    EXPECT_EQ(map.GetInt("n", 7), -12);
    EXPECT_EQ(map.GetInt("empty", 7), 7);
    EXPECT_EQ(map.GetInt("no", 7), 0);
    EXPECT_EQ(map.GetInt("big"), -1) << "a colour written without its sign";
    EXPECT_EQ(map.GetNumber("d"), 2.5);
    EXPECT_EQ(map.GetNumber("absent", 1.5), 1.5);
    EXPECT_TRUE(map.GetBool("yes"));
    EXPECT_FALSE(map.GetBool("no", true));
    EXPECT_TRUE(map.GetBool("empty", true));
    EXPECT_EQ(map.GetString("empty", "x"), "");
    EXPECT_EQ(map.GetString("absent", "x"), "x");
}

TEST(ParamMap, TheLastOfEqualKeysCounts) {
    LParamMap map("a=1&b=5&a=2");
    EXPECT_EQ(map.GetString("a"), "2");
    // A copy takes along only the values that count, while the original still holds both entries
    // for a. Set then changes the last of them.
    EXPECT_EQ(LParamMap(map).ToText(), "a=2&b=5");
    map.Set("a", "3");
    EXPECT_EQ(map.ToText(), "a=1&a=3&b=5");
}
