/*
 * Checks settings at three levels: typed values and sections through free functions, enciphered
 * secrets, and LSettingsFile, which keeps key=value lines in a file. The file tests let several
 * processes and threads write to one scratch file, then change, damage or block that file from
 * outside. Many of them open a second LSettingsFile on the same path, since only a new object
 * shows what really reached the disk.
 */
#include "corelib/settings/settings.h"

#include <chrono>
#include <filesystem>
#include <functional>
#include <thread>

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include "corelib/files/file.h"
#include "corelib/settings/settings_file.h"
#include "corelib/text/format.h"
#include "tests/support/scratch.h"

using namespace std::string_literals;
using testing::ElementsAre;

namespace {

// Runs `work` in a process of its own. EndsWell waits for its end.
pid_t StartProcess(const std::function<void()>& work) {
    const pid_t child = fork();
    if (child == 0) {
        work();
        // _exit runs no exit handlers and flushes no stdio buffers. The child has copies of both
        // from the test program, and a normal exit would print buffered output a second time.
        _exit(0);
    }
    return child;
}

bool EndsWell(pid_t child) {
    int status = -1;
    // A status of 0 means an exit with code 0; another code or a signal gives something else. If
    // fork failed, child is -1 and waitpid may return -1 as well, and then the starting value of
    // status keeps the answer false.
    return waitpid(child, &status, 0) == child && status == 0;
}

// A write from outside is expected to be seen after this pause, not at once.
void WaitForOthersWrites() { std::this_thread::sleep_for(std::chrono::milliseconds(20)); }

}  // namespace

TEST(Settings, TypedValuesAndDefaults) {
    EXPECT_EQ(ReadSetting("Types", "None", "default"), "default");
    WriteSetting("Types/", "Text", "Ж = 1\r\n\\n%41"s + '\0');
    EXPECT_EQ(ReadSetting("Types", "Text"), "Ж = 1\r\n\\n%41"s + '\0') << "a slash at the section's end adds nothing";
    EXPECT_TRUE(SettingExists("Types", "Text"));
    // Single values are looked up by exact case, unlike the listing and deleting of sections,
    // where "tree" and "TREE" reach "Tree".
    EXPECT_FALSE(SettingExists("types", "Text"));

    // Whole numbers take the leading digits, and text without any gives 0, while an empty value
    // gives the default 5. 4294967295 is 2^32 - 1, whose low 32 bits read as an int are -1. The
    // double reader accepts a decimal comma but wants the whole text to be a number, so "12abc" is
    // 0 there.
    const struct {
        const char* stored;
        int64_t number;
        int integer;
        double real;
    } cases[] = {{"12abc", 12, 12, 0},
                 {"abc", 0, 0, 0},
                 {"", 5, 5, 5},
                 {" -3", -3, -3, -3},
                 {"4294967295", 4294967295, -1, 4294967295},
                 {"12,5000000000000000", 12, 12, 12.5}};
    for (const auto& c : cases) {
        WriteSetting("Types", "Number", c.stored);
        EXPECT_EQ(ReadSettingNumber("Types", "Number", 5), c.number) << c.stored;
        EXPECT_EQ(ReadSettingInt("Types", "Number", 5), c.integer) << c.stored;
        EXPECT_EQ(ReadSettingDouble("Types", "Number", 5), c.real) << c.stored;
    }
    EXPECT_TRUE(ReadSettingBool("Types", "None", true));

    DeleteSetting("Types", "Text");
    EXPECT_FALSE(SettingExists("Types", "Text"));
}

TEST(Settings, Sections) {
    for (const char* key : {"b/x", "A/y", "a/z", "value", "b"}) WriteSetting("Tree", key, "1");
    WriteSetting("Treetop", "c", "1");
    // "A/y" and "a/z" fall into one section, which may be listed in either spelling. The value "b"
    // and the section "b" also share one entry.
    EXPECT_THAT(SettingChildren("tree"), ElementsAre(testing::AnyOf("a", "A"), "b", "value"));
    EXPECT_THAT(SettingChildren("Tree/b"), ElementsAre("x"));
    EXPECT_THAT(SettingChildren(""), testing::IsSupersetOf({"Tree", "Treetop"}));

    // An empty name must not mean the root of everything, and "TREE" must not take along a section
    // that merely begins with the same letters: Treetop outlives both calls.
    DeleteSettingSection("");
    DeleteSettingSection("TREE");
    EXPECT_FALSE(SettingSectionExists("Tree"));
    EXPECT_TRUE(SettingSectionExists("Treetop"));
}

TEST(Settings, Secrets) {
    for (const std::string& secret : {"1234567"s, "12345678"s, "Пароль"s, std::string(500, 'x')}) {
        WriteEncipheredSetting("Mail", "Password", secret);
        EXPECT_EQ(ReadEncipheredSetting("Mail", "Password"), secret);
    }
    WriteEncipheredSetting("Mail", "Password", "12345678");
    const std::string stored = ReadSetting("Mail", "__Password");
    // In Base64, 24 characters that end in == stand for 16 bytes: five groups of three bytes and
    // one byte more. The enciphered value lies under the name with two underscores in front.
    EXPECT_EQ(stored.size(), 24u);
    EXPECT_TRUE(stored.ends_with("==")) << stored;
    EXPECT_EQ(ReadEncipheredSetting("Mail", "None"), "");

    WriteSetting("Mail", "Password", "left over in plain");
    // Both the enciphered value and the plain one of the same name have to go, or the section
    // would still exist.
    DeleteSecureSetting("Mail", "Password");
    EXPECT_FALSE(SettingSectionExists("Mail"));
}

TEST(SettingsFile, ProcessesAndThreadsLoseNothing) {
    const std::string path = ScratchFolder() + "/a.settings";
    // Each writer has keys of its own, such as "4/17", so six writers with 50 keys make 300 and a
    // single lost write shows in the count.
    const auto writeSome = [&path](int writer) {
        LSettingsFile file(path);
        for (int i = 0; i < 50; ++i) file.Write(FormatString("%d/%d", writer, i), std::to_string(i));
    };
    std::vector<pid_t> children;
    // The processes are forked before any thread starts: a child gets only the forking thread, and
    // a lock held by another one would stay locked in it for good.
    for (int i = 0; i < 3; ++i) children.push_back(StartProcess([&] { writeSome(i); }));

    LSettingsFile shared(path);
    std::vector<std::thread> threads;
    for (int i = 3; i < 6; ++i) {
        // i is captured by value because the thread runs on after the loop has changed it.
        threads.emplace_back([&, i] {
            for (int n = 0; n < 50; ++n) shared.Write(FormatString("%d/%d", i, n), std::to_string(n));
        });
    }
    for (auto& thread : threads) thread.join();
    for (const pid_t child : children) EXPECT_TRUE(EndsWell(child));

    EXPECT_EQ(shared.All().size(), 300u);
    EXPECT_EQ(LSettingsFile(path).All(), shared.All());
}

TEST(SettingsFile, SeesWhatOthersWrote) {
    const std::string path = ScratchFolder() + "/a.settings";
    LSettingsFile file(path);
    file.Write("key", "1");
    EXPECT_EQ(file.Read("key"), "1");
    EXPECT_TRUE(EndsWell(StartProcess([&] { LSettingsFile(path).Write("key", "2"); })));
    WaitForOthersWrites();
    EXPECT_EQ(file.Read("key"), "2");

    // Written as an editor might leave it: \r\n as line ends, an empty line and no line end at the
    // close. A line is split at its first equals sign, so the value of other is "a=b".
    ASSERT_TRUE(WriteWholeFile(path, "key=by hand\r\n\r\nother=a=b"));
    WaitForOthersWrites();
    EXPECT_EQ(file.Read("key"), "by hand");
    EXPECT_EQ(file.Read("other"), "a=b");
}

TEST(SettingsFile, AnyTextIsThereAtTheNextStart) {
    const std::string path = ScratchFolder() + "/a.settings";
    std::string all;
    // Zero, line ends and the equals sign are among these 256 bytes, and they serve as key and
    // value alike.
    for (int c = 0; c < 256; ++c) all += static_cast<char>(c);
    LSettingsFile(path).Write(all, all);
    EXPECT_EQ(LSettingsFile(path).Read(all), all);
}

TEST(SettingsFile, DamagedFileIsSetAside) {
    const std::string path = ScratchFolder() + "/a.settings";
    const std::string damaged = "good=1\n\0\0\0\nno equals sign\n"s;
    ASSERT_TRUE(WriteWholeFile(path, damaged));
    LSettingsFile file(path);
    EXPECT_EQ(file.Read("good"), "1");
    EXPECT_EQ(ReadWholeFile(path), damaged) << "reading changes nothing";

    file.Write("new", "2");
    // The first write puts the readable entries into a new file and keeps the old bytes beside it,
    // so the lines that couldn't be read aren't lost.
    EXPECT_EQ(ReadWholeFile(path), "good=1\nnew=2\n");
    EXPECT_EQ(ReadWholeFile(path + ".damaged"), damaged);
}

TEST(SettingsFile, HoldsForThisRunWhenTheDiskIsFull) {
    const std::string path = ScratchFolder() + "/a.settings";
    LSettingsFile file(path);
    file.Write("old", "1");
    {
        // While this object lives, writing to the disk fails. The file keeps its old contents, the
        // new value is held in memory, and the next write that succeeds brings both values to the
        // disk.
        const FullDisk full(3);
        file.Write("new", "2");
    }
    EXPECT_EQ(file.Read("new"), "2");
    EXPECT_EQ(ReadWholeFile(path), "old=1\n");
    file.Write("newer", "3");
    EXPECT_EQ(ReadWholeFile(path), "new=2\nnewer=3\nold=1\n");
    EXPECT_EQ(std::filesystem::status(path).permissions(),
              std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
}
