/*
 * Checks the conversion of text for the name fields of ISO 9660 and UDF.
 */
#include "disc/image/disc_text.h"

#include <gtest/gtest.h>

TEST(DiscText, KeepsWhatOldFileSystemsAllow) {
    EXPECT_EQ(ToDCharacters("my disc-1", 32, false), "MYDISC1");
    EXPECT_EQ(ToDCharacters("my disc-1", 32, true), "MY DISC1");
    EXPECT_EQ(ToDCharacters("my disc-1", 4, true), "MY D");
    EXPECT_EQ(ToDCharacters("Диск", 32, true), "");
}

TEST(DiscText, FillsUdfFields) {
    EXPECT_EQ(MakeDString("", 32), std::string(32, '\0'));

    const std::string latin = MakeDString("DISC", 32, true);
    // The literal is split because "\x08D" would be read as one character.
    EXPECT_EQ(latin.substr(0, 6), std::string("\x08"
                                              "DISC\0",
                                              6));
    EXPECT_EQ(latin.back(), 5);

    const std::string wide = MakeDString("Двадцать букв и цифр", 32);
    EXPECT_EQ(wide.size(), 32U);
    EXPECT_EQ(wide.substr(0, 3), "\x10\x04\x14");
    // 32 bytes less the first and the last leave room for 15 letters of two bytes; the last byte
    // counts the first one too.
    EXPECT_EQ(wide.back(), 2 * 15 + 1);
}
