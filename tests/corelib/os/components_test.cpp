/*
 * Makes small fake tools in scratch folders and checks which of them FindComponent accepts, from
 * PATH or after InstallBundledComponents has put them into the components folder. The last test
 * joins registered notices into two texts.
 */
#include "corelib/os/components.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "tests/support/scratch.h"

namespace {

void MakeTool(const std::string& path, int permissions = 0755) {
    ASSERT_TRUE(WriteWholeFile(path, "#!/bin/sh\n", permissions)) << path;
}

}  // namespace

TEST(Components, ToolsAreFoundWithTheirCompanions) {
    // The environment belongs to the whole process, so PATH is put back at the end; the next test
    // needs it to find python3.
    const std::string before = getenv("PATH");
    const std::string folder = ScratchFolder();
    CreateFolderTree(folder + "/a");
    CreateFolderTree(folder + "/b");
    // The empty entry between the two colons must not keep the search from reaching the second
    // folder.
    setenv("PATH", (folder + "/a::" + folder + "/b").c_str(), 1);
    MakeTool(folder + "/a/dwebp");
    MakeTool(folder + "/b/cwebp");
    EXPECT_EQ(FindComponent("webp"), "") << "they must lie side by side";
    MakeTool(folder + "/b/dwebp", 0644);
    EXPECT_EQ(FindComponent("webp"), "") << "can't be run";
    MakeTool(folder + "/b/dwebp", 0755);
    EXPECT_EQ(FindComponent("webp"), folder + "/b/dwebp");

    MakeTool(folder + "/a/faad");
    chmod((folder + "/a/faad").c_str(), 0777);
    EXPECT_EQ(FindComponent("faad"), "") << "anybody could have changed it";
    setenv("PATH", before.c_str(), 1);
}

TEST(Components, BundledOnesAreInstalledOnce) {
    const std::string bundled = ScratchFolder();
    MakeTool(bundled + "/testtool");
    CreateFolderTree(bundled + "/testfolder");
    MakeTool(bundled + "/testfolder/testfolder");
    CreateFolderTree(bundled + "/testempty");
    MakeTool(bundled + "/testzip");
    RunTool("cd " + bundled + " && python3 -m zipfile -c testzip.zip testzip && rm testzip");
    CreateFolderTree(GetComponentsFolder() + "/testtool");
    // A folder that has the right name but lacks the tool must not pass for an installed
    // component.
    MakeTool(GetComponentsFolder() + "/testtool/left-over");
    LPlainTaskContext task;
    // The second round meets what the first one installed and must give the same answers.
    for (int start = 0; start < 2; ++start) {
        InstallBundledComponents(task, bundled);
        const std::string folder = GetComponentsFolder();
        for (const std::string id : {"testtool", "testfolder", "testzip"}) {
            EXPECT_EQ(FindComponent(id), folder + "/" + id + "/" + id);
        }
        EXPECT_EQ(FindComponent("testempty"), "");
    }
}

TEST(Notices, NewestFirst) {
    RegisterNotice("A", "a");
    RegisterNotice("B");
    std::string licences = "ours", credits;
    JoinNotices(licences, credits);
    const std::string line = "\r\n\r\n===================\r\n\r\n";
    EXPECT_EQ(licences, "ours" + line + "B" + line + "A");
    // "B" came without a credit and adds nothing here, not even a separator.
    EXPECT_EQ(credits, "a");
}
