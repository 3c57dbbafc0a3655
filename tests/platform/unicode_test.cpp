#include <gtest/gtest.h>

#include "platform/text.h"

using namespace platform;

TEST(Unicode, SortsAsPeopleDo) {
    EXPECT_LT(collate("ёж", "жук", false, true), 0);
    EXPECT_LT(collate("Clip 9", "clip 10", true, true), 0);
    EXPECT_EQ(collate("ПРИВЕТ", "привет", false, true), 0);
    EXPECT_NE(collate("ПРИВЕТ", "привет", false, false), 0);
    EXPECT_EQ(composed("и\xCC\x86"), "й");
    EXPECT_EQ(upper("straße ё"), "STRASSE Ё");
    EXPECT_EQ(lower("ЁЖ"), "ёж");
}
