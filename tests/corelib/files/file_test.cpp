/*
 * Tests reading, writing and locking through LFile and replacing files through LSaveFile, against
 * real files in scratch folders. The program brings its own linkat, which refusesNames turns from
 * a plain system call into a failure, so a test can act out a disk that gives unnamed files no
 * name. That flag is global, so a test that sets it has to clear it again. Entries and Permissions
 * ask the system directly, not the code under test.
 */
#include "corelib/files/file.h"

#include <cerrno>
#include <chrono>
#include <filesystem>
#include <thread>

#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include "corelib/files/path.h"
#include "tests/support/scratch.h"

using namespace std::string_view_literals;

// Network disks may refuse to give names to files that were made without one.
static bool refusesNames = false;
// Goes straight to the system call, because calling linkat here would only call this function
// again.
extern "C" int linkat(int from, const char* file, int to, const char* name, int flags) noexcept {
    if (!refusesNames) return static_cast<int>(syscall(SYS_linkat, from, file, to, name, flags));
    errno = EPERM;
    return -1;
}

namespace {

std::vector<std::string> Entries(const std::string& folder) {
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) names.push_back(entry.path().filename());
    return names;
}

// A failed stat gives -1, which equals no permission bits, so a missing file fails the comparison.
int Permissions(const std::string& path) {
    struct stat info;
    return stat(path.c_str(), &info) == 0 ? info.st_mode & 0777 : -1;
}

}  // namespace

TEST(File, NothingWithoutAnEndIsReadWhole) {
    // A pipe without a writer blocks a plain open for reading, and /dev/zero never reports an end,
    // so a careless reader would hang here instead of failing.
    const std::string pipe = ScratchFolder() + "/picture.png";
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    for (const std::string& path : {pipe, std::string("/dev/zero")}) EXPECT_FALSE(ReadWholeFile(path)) << path;
    EXPECT_TRUE(ReadWholeFile("/proc/self/status")) << "claims to have no size";
}

TEST(File, BufferedReadsKnowTheirPlace) {
    const std::string path = ScratchFolder() + "/a";
    std::string data(100000, 0);
    // The term i * 7 repeats every 256 bytes; i / 256 shifts each block by one, so byte 0 is 0 but
    // byte 256 is 1. A read that is off by a whole block therefore shows.
    for (size_t i = 0; i < data.size(); ++i) data[i] = static_cast<char>(i * 7 + i / 256);
    ASSERT_TRUE(WriteWholeFile(path, data));

    LFile file;
    ASSERT_TRUE(file.Open(path, LFile::Update));
    std::string got;
    const auto read = [&](size_t count) {
        got.assign(count, 0);
        // Cutting the string to the count returned lets a short read compare as a short string: at
        // 99999, asking for 5 gives one byte.
        got.resize(file.ReadBytes(got.data(), count));
        return got;
    };
    EXPECT_EQ(read(3), data.substr(0, 3));
    EXPECT_EQ(file.Tell(), 3u);
    EXPECT_EQ(read(50000), data.substr(3, 50000));
    // The place is 50003 after both reads, so ten back is 49993. The read that follows returns it
    // to 50003, and 60000 back from there would lie before the start.
    EXPECT_TRUE(file.Skip(-10));
    EXPECT_EQ(read(10), data.substr(49993, 10));
    EXPECT_FALSE(file.Skip(-60000));
    EXPECT_TRUE(file.Seek(99999));
    EXPECT_EQ(read(5), data.substr(99999));

    ASSERT_TRUE(file.Seek(10));
    read(1);
    EXPECT_TRUE(file.WriteText("new")) << "lands behind the byte read, not behind the buffer";
    data.replace(11, 3, "new");
    file.Close();
    EXPECT_EQ(ReadWholeFile(path), data);
    EXPECT_FALSE(file.WriteText("x")) << "closed";
}

TEST(File, LinesOfEverySystem) {
    const std::string path = ScratchFolder() + "/a";
    const std::string longLine(20000, 'x');
    // The long line puts a CR at the end of one buffer and its LF into the next.
    const std::string first(8191, 'y');
    // CR LF and LF CR each count as one end of line, while the same character twice counts as two,
    // which gives the empty lines. What exceeds the limit of 10000 is dropped and doesn't come
    // back as a line of its own.
    ASSERT_TRUE(WriteWholeFile(path, first + "\r\na\r\rb\n\r" + longLine + "\n\nend"));
    LFile file;
    ASSERT_TRUE(file.Open(path, LFile::Read));
    std::vector<std::string> lines;
    for (std::string line; file.ReadLine(line, 10000);) lines.push_back(line);
    EXPECT_THAT(lines, testing::ElementsAre(first, "a", "", "b", longLine.substr(0, 10000), "", "end"));
}

TEST(File, WriterKeepsOthersOut) {
    const std::string path = ScratchFolder() + "/a";
    LFile writer, other;
    ASSERT_TRUE(writer.Open(path, LFile::Write));
    ASSERT_TRUE(writer.WriteText("first"));
    // Opening for writing normally empties a file, so the lock has to be won before anything is
    // cut off.
    EXPECT_FALSE(other.Open(path, LFile::Write));
    EXPECT_EQ(std::filesystem::file_size(path), 5u) << "not emptied by the one who came too late";

    ASSERT_TRUE(other.Open(path, LFile::Read));
    // Opening to read is allowed beside a writer, but the lock is not. A wait of 20 ends in vain;
    // the later one of 10000 outlasts the thread, which closes the writer after 50 ms.
    EXPECT_FALSE(other.Lock(false, 20));
    std::thread closer([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        writer.Close();
    });
    // Has to be EXPECT: an ASSERT would return before the join, and destroying a thread that can
    // still be joined ends the process.
    EXPECT_TRUE(other.Lock(false, 10000));
    closer.join();
    EXPECT_FALSE(other.Open(ScratchFolder(), LFile::Read)) << "a folder is no file to read";
}

TEST(SaveFile, OldFileStaysUntilTheNewOneIsWhole) {
    const std::string folder = ScratchFolder(), path = folder + "/a";
    ASSERT_TRUE(WriteWholeFile(path, "old", 0640));
    {
        // The block ends without any further call on save, so the half-written text must vanish
        // with the object.
        LSaveFile save;
        ASSERT_TRUE(save.Open(path));
        EXPECT_TRUE(save.Write("half"));
        EXPECT_EQ(ReadWholeFile(path), "old");
        // The folder can look untouched during a save only where the disk supports files without a
        // name; elsewhere this check is skipped.
        if (LFile().OpenUnnamed(folder, 0600)) {
            EXPECT_THAT(Entries(folder), testing::ElementsAre("a")) << "nothing would outlast this process";
        }
    }
    {
        const FullDisk full(1000);
        EXPECT_FALSE(WriteWholeFile(path, std::string(5000, 'x')));
    }
    EXPECT_EQ(ReadWholeFile(path), "old");
    EXPECT_THAT(Entries(folder), testing::ElementsAre("a")) << "nothing is left behind";

    EXPECT_TRUE(WriteWholeFile(path, "new"));
    EXPECT_EQ(ReadWholeFile(path), "new");
    // The last write gave no permissions, so 0640 must have been taken over from the file it
    // replaced.
    EXPECT_EQ(Permissions(path), 0640);
}

TEST(SaveFile, WorksOnDisksThatGiveUnnamedFilesNoName) {
    const std::string path = ScratchFolder() + "/a", text(600'000, 'x');
    // With EXPECT the flag is cleared even if the write fails; an ASSERT would leave linkat broken
    // for the tests that follow.
    refusesNames = true;
    EXPECT_TRUE(WriteWholeFile(path, text, 0640));
    refusesNames = false;
    EXPECT_EQ(ReadWholeFile(path), text);
    EXPECT_EQ(Permissions(path), 0640);
}

TEST(SaveFile, WhatKilledSavesHaveLeftGoesAway) {
    // Each file differs in one point: the first is old and unlocked, the second old but locked,
    // the third unlocked but new. Only the first may go, and an ordinary save into the folder has
    // to remove it.
    const std::string folder = ScratchFolder(), left = folder + "/.save-00000001", locked = folder + "/.save-00000002",
                      recent = folder + "/.save-00000003";
    for (const std::string& path : {left, locked, recent}) {
        ASSERT_TRUE(LFile().Open(path, LFile::New));
        if (path == recent) continue;
        last_write_time(std::filesystem::path(path),
                        std::filesystem::file_time_type::clock::now() - std::chrono::hours(2));
    }
    LFile running;
    ASSERT_TRUE(running.Open(locked, LFile::Read) && running.Lock(true, 0));
    EXPECT_TRUE(WriteWholeFile(folder + "/a", "whole"));
    EXPECT_THAT(Entries(folder), testing::UnorderedElementsAre("a", ".save-00000002", ".save-00000003"));
}

TEST(SaveFile, LinksAndDevices) {
    // Linux file systems commonly allow 255 bytes in a name, so a temporary name made by adding to
    // this one would be too long.
    const std::string folder = ScratchFolder(), name = folder + "/" + std::string(255, 'n');
    ASSERT_TRUE(WriteWholeFile(name, "old")) << "the longest name there is";
    std::filesystem::create_symlink(name, folder + "/link");
    // Has to write through the link: renaming a new file over it would turn the link into a plain
    // file and leave "old" in its target.
    EXPECT_TRUE(WriteWholeFile(folder + "/link", "new"));
    EXPECT_EQ(ReadWholeFile(name), "new");
    EXPECT_TRUE(std::filesystem::is_symlink(folder + "/link"));
    EXPECT_FALSE(WriteWholeFile("/dev/null", "x")) << "must not replace the device";
    EXPECT_FALSE(WriteWholeFile(folder, "x"));
    EXPECT_FALSE(WriteWholeFile(folder + "/none/x", "x"));
}

TEST(WholeFile, TextsWithAndWithoutMark) {
    const std::string path = ScratchFolder() + "/a";
    // The leading mark picks the byte order, so 16 04 after FF FE and 04 16 after FE FF give the
    // same letter. The sv suffix keeps the zero bytes, at which a plain literal would be cut off.
    const struct {
        std::string_view bytes, text;
    } cases[] = {
        {"\xFF\xFE\x16\x04\x3D\xD8\x00\xDE\n\0"sv, "Ж😀\n"},
        {"\xFE\xFF\x04\x16\xD8\x3D\xDE\x00"sv, "Ж😀"},
        {"\xFF\xFE\x3D\xD8x"sv, "\uFFFD"},  // half a pair, half a unit
        {"\xEF\xBB\xBFЖ"sv, "Ж"},
        {"Ж", "Ж"},
        {"", ""},
    };
    for (const auto& c : cases) {
        ASSERT_TRUE(WriteWholeFile(path, c.bytes));
        EXPECT_EQ(ReadTextFile(path), c.text);
    }
    EXPECT_EQ(ReadTextFile(path + "none"), std::nullopt);
    EXPECT_THAT(ReadWholeFile("/proc/self/status"), testing::Optional(testing::HasSubstr("VmSize"))) << "has no size";
}
