#include "gui/system_services.h"

#include <cstdlib>

#include <gtest/gtest.h>

#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "platform/desktop.h"
#include "tests/support/scratch.h"

namespace {

// Programs of ours come first while it lives.
class ToolsFolder {
public:
    explicit ToolsFolder(std::string path) : path(std::move(path)) {
        setenv("PATH", (this->path + ":" + before).c_str(), 1);
    }
    ~ToolsFolder() { setenv("PATH", before.c_str(), 1); }
    void Add(const char* name, const std::string& script) const {
        EXPECT_TRUE(WriteWholeFile(JoinPath(path, name), "#!/bin/sh\n" + script, 0755));
    }
    const std::string path, before = getenv("PATH");
};

}  // namespace

TEST(SystemServicesTest, ToolsAreFoundByName) {
    const ToolsFolder tools(ScratchFolder());
    tools.Add("my tool", "");
    EXPECT_TRUE(WriteWholeFile(JoinPath(tools.path, "notes"), "", 0644));
    EXPECT_EQ(ResolveToolPath("my tool"), JoinPath(tools.path, "my tool"));
    EXPECT_EQ(ResolveToolPath("/any/path"), "/any/path");
    for (const char* none : {"notes", "", "no-such-tool", "my tool; ls"}) EXPECT_EQ(ResolveToolPath(none), "") << none;
}

// What the user enters their password for is the tool's full path, and no argument can become a command.
TEST(SystemServicesTest, RunsAsAdministrator) {
    const ToolsFolder tools(ScratchFolder());
    tools.Add("tool", "");
    tools.Add("pkexec", "[ \"$2\" = no ] && exit 126; printf '%s|' \"$@\"; exit 3");
    LPlainTaskContext task;
    const LRunResult run = RunWithPrivileges(task, {"tool", "$(id) `id`", "; ls"});
    EXPECT_EQ(run.result, LResult::Done);
    EXPECT_EQ(run.exitCode, 3);
    EXPECT_EQ(run.output, JoinPath(tools.path, "tool") + "|$(id) `id`|; ls|");
    EXPECT_EQ(RunWithPrivileges(task, {"tool", "no"}).result, LResult::Cancelled);
    EXPECT_EQ(RunWithPrivileges(task, {"no-such-tool"}).result, LResult::Failed);
    EXPECT_EQ(RunWithPrivileges(task, {}).result, LResult::Failed);
}

TEST(SystemServicesTest, FindsRunningPrograms) {
    const ToolsFolder tools(ScratchFolder());
    EXPECT_FALSE(IsProcessRunning("a-long-name-of-a-program"));
    ASSERT_TRUE(WriteWholeFile(JoinPath(tools.path, "a-long-name-of-a-program"),
                               ReadWholeFile(ResolveToolPath("sleep")).value_or(""), 0755));
    LProcess process;
    ASSERT_TRUE(process.Start({"a-long-name-of-a-program", "60"}));
    EXPECT_TRUE(IsProcessRunning("a-long-name-of-a-program"));
    EXPECT_FALSE(IsProcessRunning("a-long"));
    EXPECT_FALSE(IsProcessRunning(""));
}
