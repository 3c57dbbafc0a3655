/*
 * Tests MovePromisedFiles, which waits for files from another program, without that program and
 * without real waiting. Each time the job sleeps, Rounds calls the test's round function, which
 * writes, locks or releases files as the other side would. The count passed to it makes the course
 * exact, so tests can check in which round the job ends. The fixture supplies the folders, the
 * resulting paths and the task that collects status messages.
 */
#include "corelib/files/promised_files.h"

#include <functional>

#include <gmock/gmock.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "tests/support/scratch.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Calls `round` whenever the job sleeps: it does what the other program would do meanwhile.
struct Rounds : LPlainTaskContext {
    bool ShouldStop() override { return false; }
    // The answer is turned round: when round returns false, Sleep returns true and the job ends as
    // cancelled. The first call gets count 1.
    bool Sleep(uint32_t) override { return !round(++count); }
    void SetStatus(const std::string& text) override { said.push_back(text); }

    std::function<bool(int count)> round;  // false: the user cancels
    int count = 0;
    std::vector<std::string> said;
};

class PromisedFilesTest : public testing::Test {
protected:
    PromisedFilesTest() {
        CreateFolderTree(from);
        CreateFolderTree(to);
    }
    void Write(const std::string& name, size_t bytes) {
        EXPECT_TRUE(WriteWholeFile(JoinPath(from, name), std::string(bytes, 'x')));
    }

    // The order matters: members are initialised as declared, and from and to are built out of
    // folder.
    const std::string folder = ScratchFolder(), from = folder + "/from", to = folder + "/to";
    std::vector<std::string> paths;
    Rounds task;
};

}  // namespace

TEST_F(PromisedFilesTest, MovedOnceNoneGrows) {
    EXPECT_TRUE(WriteWholeFile(JoinPath(to, "a.png"), "old"));
    EXPECT_TRUE(WriteWholeFile(JoinPath(to, "a_0.png"), "old"));
    LFile writer;
    task.round = [&](int count) {
        if (count == 1) Write("a.png", 10);
        // Locked, so the file doesn't count as arrived.
        if (count == 2) writer.Open(JoinPath(from, "b.png"), LFile::Write);
        if (count == 3) EXPECT_TRUE(writer.WriteText("whole"));
        if (count == 4) writer.Close();
        if (count == 5) Write("a.png", 20);
        // Ends a job that would otherwise wait forever, so a mistake gives a wrong result instead
        // of a hang.
        return count < 20;
    };
    EXPECT_EQ(MovePromisedFiles(task, {from, 2, to}, paths), LResult::Done);
    // The last change comes in round 5, when a.png grows to 20 bytes, so round 6 is the first
    // quiet one.
    EXPECT_EQ(task.count, 6) << "one round without any change";
    EXPECT_THAT(paths, ElementsAre(JoinPath(to, "a_1.png"), JoinPath(to, "b.png")));
    EXPECT_EQ(ReadWholeFile(paths[0]), std::string(20, 'x'));
    EXPECT_EQ(ReadWholeFile(JoinPath(to, "a.png")), "old");
    EXPECT_THAT(task.said, ElementsAre(HasSubstr("\"a.png\" уже существует")));
    EXPECT_FALSE(FileExists(from));
}

TEST_F(PromisedFilesTest, LeftInPlaceOrDeleted) {
    Write("a.png", 0);  // browsers do this before the download begins
    task.round = [&](int count) {
        // An empty file doesn't count as arrived. It gets its first byte in round 3, and round 4
        // sees no change.
        if (count == 3) Write("a.png", 1);
        return count < 6;
    };
    // Without a target folder the files stay where they arrived and the paths point there.
    EXPECT_EQ(MovePromisedFiles(task, {from, 1}, paths), LResult::Done);
    EXPECT_EQ(task.count, 4);
    EXPECT_THAT(paths, ElementsAre(JoinPath(from, "a.png")));

    // The count runs on from 4, so round 6 cancels while the second file is still awaited.
    // Cancelling deletes the folder with the file already in it.
    EXPECT_EQ(MovePromisedFiles(task, {from, 2, to}, paths), LResult::Cancelled);
    EXPECT_FALSE(FileExists(from));
}

TEST_F(PromisedFilesTest, WhatCannotBeMovedStays) {
    Write("a.png", 1);
    task.round = [](int) { return true; };
    // A failed move still ends as Done, so callers have to take the location from paths rather
    // than assume the target.
    EXPECT_EQ(MovePromisedFiles(task, {from, 1, folder + "/none"}, paths), LResult::Done);
    EXPECT_THAT(task.said, ElementsAre(HasSubstr("Не удалось перенести")));
    EXPECT_THAT(paths, ElementsAre(JoinPath(from, "a.png")));
    EXPECT_TRUE(FileExists(paths[0]));
}
