/*
 * Tests the small text formats: named records, INI files and lines of text. A record is opened or
 * created, changed through its setters and stored by Close, whose result tells whether that
 * worked; the same object can then open another record. Several tests compare the exact bytes on
 * disk, so a change to escaping or to the order of values shows up here.
 */
#include <filesystem>

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/files/ini_file.h"
#include "corelib/files/named_record.h"
#include "corelib/files/path.h"
#include "corelib/files/text_line_reader.h"
#include "tests/support/scratch.h"

using namespace std::string_literals;

TEST(NamedRecord, FileNamesAndContents) {
    const std::string folder = ScratchFolder();
    LNamedRecord record;
    EXPECT_FALSE(record.Open(folder, "HD 1440p (2K)"));
    record.OpenOrCreate(folder, "HD 1440p (2K)");
    record.SetText("Имя", "a=b & c");
    record.SetInt("Size", -5);
    EXPECT_TRUE(record.Close());
    // Equals signs and ampersands inside a value have to be escaped, or they would be read as the
    // end of a key or pair. The file name is escaped in the same way.
    EXPECT_EQ(ReadWholeFile(folder + "/HD%201440p%20%282K%29.dat"), "%D0%98%D0%BC%D1%8F=a%3Db%20%26%20c&Size=-5");

    ASSERT_TRUE(WriteWholeFile(folder + "/old.dat", "a=1&b=x+y%21&=z&c"));
    ASSERT_TRUE(record.Open(folder, "old"));
    EXPECT_EQ(record.GetInt("a"), 1);
    EXPECT_EQ(record.GetText("b"), "x y!");
    // A key without an equals sign exists with an empty text, so GetText ignores the default;
    // GetInt finds no number in it and uses its own.
    EXPECT_EQ(record.GetText("c", "default"), "");
    EXPECT_EQ(record.GetInt("c", 7), 7);
    EXPECT_TRUE(record.GetBool("none", true));

    // The file is removed behind the back of the open record. Setting the value it already has is
    // no change, so Close must not bring the file back.
    std::filesystem::remove(folder + "/old.dat");
    record.SetText("a", "1");
    EXPECT_TRUE(record.Close());
    EXPECT_FALSE(FileExists(folder + "/old.dat")) << "nothing changed, nothing written";
}

TEST(NamedRecord, LongNamesKeepApart) {
    const std::string folder = ScratchFolder();
    std::string name;
    // The 60 letters take 120 bytes, or 360 characters once escaped, too long for a file name.
    // Shortening must still tell the two endings apart.
    for (int i = 0; i < 60; ++i) name += "Ж";
    LNamedRecord record;
    for (const char* ending : {"1080p", "720p"}) {
        record.OpenOrCreate(folder, name + ending);
        record.SetText("is", ending);
        EXPECT_TRUE(record.Close());
    }
    ASSERT_TRUE(record.Open(folder, name + "1080p"));
    EXPECT_EQ(record.GetText("is"), "1080p");
}

TEST(NamedRecord, OthersValuesSurvive) {
    const std::string folder = ScratchFolder();
    LNamedRecord first, second;
    first.OpenOrCreate(folder, "a");
    first.SetText("same", "0");
    ASSERT_TRUE(first.Close());

    ASSERT_TRUE(first.Open(folder, "a"));
    ASSERT_TRUE(second.Open(folder, "a"));
    first.SetText("A", "1");
    first.SetText("same", "1");
    ASSERT_TRUE(first.Close());
    // The second record still holds same=0 from before the first one closed. Since it didn't set
    // that value itself, Close has to keep the newer one from the file.
    second.SetText("B", "2");
    ASSERT_TRUE(second.Close());
    EXPECT_EQ(ReadWholeFile(folder + "/a.dat"), "same=1&B=2&A=1");
}

TEST(NamedRecord, RenamedAndNumbered) {
    const std::string folder = ScratchFolder();
    LNamedRecord record;
    // Records created without a name are numbered, here 1 and 2.
    for (const char* name : {"", "", "taken"}) {
        record.OpenOrCreate(folder, name);
        record.SetText("is", name);
        ASSERT_TRUE(record.Close());
    }
    EXPECT_TRUE(FileExists(folder + "/2.dat"));

    ASSERT_TRUE(record.Open(folder, "1"));
    record.Rename("new");
    ASSERT_TRUE(record.Close());
    EXPECT_FALSE(FileExists(folder + "/1.dat"));
    EXPECT_EQ(ReadWholeFile(folder + "/new.dat"), "is=");

    ASSERT_TRUE(record.Open(folder, "new"));
    record.SetText("more", "1");
    // A taken name is not replaced: its record keeps its own "is" and receives only the value set
    // here, and the file under the old name stays.
    record.Rename("taken");
    ASSERT_TRUE(record.Close());
    EXPECT_EQ(ReadWholeFile(folder + "/taken.dat"), "is=taken&more=1");
    EXPECT_TRUE(FileExists(folder + "/new.dat"));
}

TEST(NamedRecord, SaysWhenNothingWasStored) {
    LNamedRecord record;
    record.OpenOrCreate("/none", "a");
    record.SetText("a", "1");
    EXPECT_FALSE(record.Close());
}

TEST(IniFile, Write) {
    const std::string path = ScratchFolder() + "/a.ini";
    EXPECT_TRUE((LIniFile{{{"One", {{"key", "a\nb"}, {"x", ""}}}, {"Two", {}}}}.Write(path)));
    // A line break inside a value becomes a space, because it would otherwise start a new line in
    // the file.
    EXPECT_EQ(ReadWholeFile(path), "[One]\r\nkey=a b\r\nx=\r\n\r\n[Two]\r\n\r\n");
    EXPECT_FALSE(LIniFile().Write("/none/a.ini"));
}

TEST(TextLineReader, LinesThatArentEmpty) {
    const std::string path = ScratchFolder() + "/a.txt";
    // The s suffix keeps the zero bytes of the UTF-16 text. The last line has no line break and
    // must still be delivered.
    ASSERT_TRUE(WriteWholeFile(path, "\xFF\xFE\n\0\r\0\n\0\x16\x04\r\0\n\0\n\0b\0"s));
    std::vector<std::string> lines;
    for (LTextLineReader reader(path); reader.NextLine();) lines.emplace_back(reader.Line());
    EXPECT_THAT(lines, testing::ElementsAre("Ж", "b"));
    EXPECT_FALSE(LTextLineReader("/none").NextLine());
}
