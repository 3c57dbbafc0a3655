/*
 * Converts text between UTF-8, UTF-16, UTF-32 and code pages. Round trips prove that valid text is
 * kept; damaged UTF-8 ends the decoding, while bad units on the way to UTF-8 become U+FFFD.
 */
#include "corelib/text/unicode.h"

#include <gtest/gtest.h>

#include "corelib/text/format.h"

TEST(Unicode, EveryCharacterSurvives) {
    std::u32string all;
    for (char32_t c = 1; c <= 0x10FFFF; ++c) {
        // Surrogates are no characters of their own and have no valid UTF-8 form.
        if (c < 0xD800 || c > 0xDFFF) all += c;
    }
    const std::string text = Utf32ToUtf8(all);
    EXPECT_TRUE(Utf8ToUtf32(text) == all);
    EXPECT_TRUE(Utf16ToUtf8(Utf8ToUtf16(text)) == text);
    EXPECT_EQ(Utf8ToUtf16("Ж😀"), u"Ж😀");
}

TEST(Unicode, DamagedText) {
    for (const char* bad : {"\xC0\x80", "\xED\xA0\x80", "\xE0\x9F\xBF", "\xF0\x8F\xBF\xBF", "\xF4\x90\x80\x80", "\x80",
                            "\xD0", "\xD0x", "\xF8\x88\x80\x80\x80"}) {
        // What stood before the damage is kept, and the "c" after it is dropped.
        EXPECT_EQ(Utf8ToUtf32(std::string("ab") + bad + "c"), U"ab") << FormatString("%U", bad);
    }
    EXPECT_EQ(Utf32ToUtf8(std::u32string{0x110000, 0xD83D, U'x'}), "\uFFFD\uFFFDx");
    // A pair in the wrong order counts as two errors.
    EXPECT_EQ(Utf16ToUtf8(std::u16string{0xDE00, 0xD83D, u'x', 0xD83D}), "\uFFFD\uFFFDx\uFFFD");
}

TEST(Unicode, CodePages) {
    EXPECT_EQ(CodePageTextToUtf8(1251, "\xCF\xF0\xE8"), "При");
    EXPECT_EQ(CodePageTextToUtf8(10007, "\x8F"), "П");
    EXPECT_EQ(CodePageTextToUtf8(932, "\x93\xFA"), "日");
    // The literal is split because "\x81b" would be read as one hex number.
    EXPECT_EQ(CodePageTextToUtf8(1252,
                                 "a\x81"
                                 "b"),
              "a\uFFFDb");
    EXPECT_EQ(CodePageTextToUtf8(932, "a\x93"), "a\uFFFD") << "cut inside a character";
    EXPECT_EQ(CodePageTextToUtf8(1251, std::string(5000, '\xCF'))->size(), 10000u);
    EXPECT_EQ(CodePageTextToUtf8(99999, "a"), std::nullopt);
}
