/*
 * Writes a small property list to a scratch file, loads it and asks for its keys by name. Keys of
 * a nested dictionary stay out of reach, and a load that fails leaves the values of the earlier
 * load in place.
 */
#include "corelib/parsers/property_list.h"

#include <gtest/gtest.h>

#include "corelib/files/file.h"
#include "tests/support/scratch.h"

TEST(PropertyList, Texts) {
    const std::string path = ScratchFolder() + "/Info.plist";
    EXPECT_TRUE(WriteWholeFile(path, R"(<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0"><dict>
    <key>Version</key> <!-- of the system --> <string>13.0 &amp; later</string>
    <key>Build</key> <integer>7</integer>
    <key>Note</key> <string></string>
    <key>Nested</key> <dict><key>Inner</key><string>x</string></dict>
</dict></plist>)"));
    LPropertyList list;
    ASSERT_TRUE(list.Load(path));
    EXPECT_EQ(list.GetText("Version"), "13.0 & later");
    EXPECT_EQ(list.GetText("Note"), "");
    EXPECT_TRUE(list.Has("Build"));
    // Has tells a key that holds something other than a string from one that is absent: Build is
    // there, but has no text to give.
    EXPECT_EQ(list.GetText("Build"), std::nullopt) << "a number";
    EXPECT_FALSE(list.Has("Inner"));

    EXPECT_TRUE(WriteWholeFile(path, "<plist><array/></plist>"));
    EXPECT_FALSE(list.Load(path));
    EXPECT_TRUE(list.Has("Version"));
}
