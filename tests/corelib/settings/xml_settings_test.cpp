/*
 * Checks settings kept as XML, where a section is an element, a key is its child and the value is
 * that child's value attribute. The first test fixes the places and the exact text of the files.
 * The second shows that a write leaves foreign contents alone and still succeeds when the file
 * can't be read to its end.
 */
#include "corelib/settings/xml_settings.h"

#include <gtest/gtest.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "tests/support/scratch.h"

TEST(XmlSettings, WhereAndHow) {
    EXPECT_EQ(ReadSharedSetting("Distributor", "Name", "nobody"), "nobody");
    EXPECT_TRUE(WriteSharedSetting("Distributor", "Name", "\"Ж\" & Co"));
    EXPECT_TRUE(WriteSharedSetting("Distributor", "Id", "1"));
    EXPECT_EQ(ReadSharedSetting("Distributor", "Name"), "\"Ж\" & Co");
    EXPECT_EQ(ReadWholeFile(GetAppDataFolder() + "/Shared/SharedSettings.xml"),
              "<Distributor>\n\t<Name value=\"&quot;Ж&quot; &amp; Co\"/>\n\t<Id value=\"1\"/>\n</Distributor>\n");

    EXPECT_TRUE(WriteXmlSetting("SharedExport", "FilePath", "/a"));
    EXPECT_EQ(ReadXmlSetting("SharedExport", "FilePath"), "/a");
    EXPECT_TRUE(FileExists(GetUserFolder(LUserFolder::Home) + "/.tessalysoftware/morvane.xml"));
}

TEST(XmlSettings, OthersContentsSurvive) {
    const std::string path = ScratchFolder() + "/a.xml";
    ASSERT_TRUE(WriteWholeFile(path, "<?xml version=\"1.0\"?>\n<!--note-->\n<S><K value=\"1\" more=\"2\"/></S>"));
    EXPECT_TRUE(WriteXmlFileSetting(path, "S", "K", "3"));
    // The declaration, the comment and the foreign attribute are kept; only the layout changes,
    // and value now comes after more.
    EXPECT_EQ(ReadWholeFile(path), "<?xml version=\"1.0\"?>\n<!--note-->\n<S>\n\t<K more=\"2\" value=\"3\"/>\n</S>\n");

    // The text breaks off inside a tag. What came before the break, here K, goes into the new
    // file, and the old bytes are set aside whole.
    const std::string damaged = "<S><K value=\"1\"/><Cut val";
    ASSERT_TRUE(WriteWholeFile(path, damaged));
    EXPECT_TRUE(WriteXmlFileSetting(path, "S", "New", "2"));
    EXPECT_EQ(ReadWholeFile(path + ".damaged"), damaged);
    EXPECT_EQ(ReadXmlFileSetting(path, "S", "K"), "1");
    EXPECT_EQ(ReadXmlFileSetting(path, "S", "New"), "2");

    ASSERT_TRUE(WriteWholeFile(path, "<S '\"'='1'><K value='1'/></S>"));  // would hide the rest if it was written again
    EXPECT_TRUE(WriteXmlFileSetting(path, "S", "New", "3"));
    EXPECT_EQ(ReadXmlFileSetting(path, "S", "New"), "3");
    ASSERT_TRUE(WriteWholeFile(path, "<!DOCTYPE [ x><S/>"));
    EXPECT_TRUE(WriteXmlFileSetting(path, "S", "New", "5"));
    EXPECT_EQ(ReadXmlFileSetting(path, "S", "New"), "5");
    // Odd declarations that are complete count as contents to keep, and both are written back as
    // they were.
    ASSERT_TRUE(WriteWholeFile(path, "<!X><!Y z><S/>"));
    EXPECT_TRUE(WriteXmlFileSetting(path, "S", "New", "4"));
    EXPECT_EQ(ReadWholeFile(path), "<!X>\n<!Y z>\n<S>\n\t<New value=\"4\"/>\n</S>\n");
    // New folders can't be made in /proc, not even by root, so this write fails whoever runs the
    // test.
    EXPECT_FALSE(WriteXmlFileSetting("/proc/none/a.xml", "S", "K", "1"));
}
