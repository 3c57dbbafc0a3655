/*
 * Forks a child that makes an LUnfinishedFolder and ends through _exit, which runs no destructors,
 * so its folder stays behind. The next construction in the parent must remove that folder and
 * spare the one still in use.
 */
#include "corelib/files/unfinished_folder.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "tests/support/scratch.h"

TEST(UnfinishedFolder, WhatAKilledProgramLeftIsRemoved) {
    const std::string folder = ScratchFolder();
    const auto countFolders = [&] {
        int count = 0;
        for (LDirectoryIterator entry(folder); entry.Next();) ++count;
        return count;
    };
    const LUnfinishedFolder inUse(folder);
    const pid_t killed = fork();
    if (killed == 0) {
        const LUnfinishedFolder left(folder);
        _exit(left.GetPath().empty());
    }
    int status = -1;
    ASSERT_EQ(waitpid(killed, &status, 0), killed);
    // Status 0 also proves that the child got a path that isn't empty.
    EXPECT_EQ(status, 0);
    EXPECT_EQ(countFolders(), 2);
    { const LUnfinishedFolder next(folder); }
    EXPECT_EQ(countFolders(), 1);
    EXPECT_TRUE(IsFolder(inUse.GetPath()));
}
