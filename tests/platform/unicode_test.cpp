/*
 * Checks the text functions for sorting, composing, changing case and coping with damaged text.
 */
#include <gtest/gtest.h>

#include "platform/text.h"

using namespace platform;

TEST(Unicode, SortsAsPeopleDo) {
    // By code point ё comes after ж, so comparing bytes would fail here.
    EXPECT_LT(collate("ёж", "жук", false, true), 0);
    EXPECT_LT(collate("Clip 9", "clip 10", true, true), 0);
    EXPECT_EQ(collate("ПРИВЕТ", "привет", false, true), 0);
    EXPECT_NE(collate("ПРИВЕТ", "привет", false, false), 0);
    EXPECT_EQ(composed("и\xCC\x86"), "й");
    EXPECT_EQ(upper("straße ё"), "STRASSE Ё");
    EXPECT_EQ(lower("ЁЖ"), "ёж");
}

TEST(Unicode, OldTextsStayReadable) {
    EXPECT_EQ(platform::upper("caf\x8E"), "CAFÉ") << "as Mac programs wrote it";
    // The three letters take six bytes; five leave half a letter, which is dropped.
    EXPECT_EQ(platform::upper(std::string_view("при").substr(0, 5)), "ПР") << "cut within its last character";
    EXPECT_EQ(platform::upper("a\uFFFD"), "A\uFFFD");
}
