/*
 * Exercises the lookup, privileged start, launch and watching of programs with small scripts and a
 * copied program. The tests write them into a scratch folder that ToolsFolder puts first in PATH,
 * so a lookup by name meets them before the system's own tools. The scripts answer through exit
 * codes, printed arguments or a named pipe, and the destructor puts the old PATH back for the next
 * test.
 */
#include "gui/system_services.h"

#include <cstdlib>
#include <fstream>

#include <gtest/gtest.h>
#include <sys/stat.h>

#include "corelib/files/file.h"
#include "corelib/files/folder_tree.h"
#include "corelib/files/path.h"
#include "corelib/os/desktop_entry.h"
#include "corelib/os/folders.h"
#include "platform/desktop.h"
#include "tests/support/scratch.h"

namespace {

// While it lives, our stand-ins are found before the system's programs.
class ToolsFolder {
public:
    explicit ToolsFolder(std::string path) : path(std::move(path)) {
        setenv("PATH", (this->path + ":" + before).c_str(), 1);
    }
    ~ToolsFolder() { setenv("PATH", before.c_str(), 1); }
    void Add(const char* name, const std::string& script) const {
        EXPECT_TRUE(WriteWholeFile(JoinPath(path, name), "#!/bin/sh\n" + script, 0755));
    }
    // Members are initialised before the constructor's body runs, so before copies the old PATH
    // ahead of setenv.
    const std::string path, before = getenv("PATH");
};

}  // namespace

TEST(SystemServicesTest, ToolsAreFoundByName) {
    const ToolsFolder tools(ScratchFolder());
    tools.Add("my tool", "");
    EXPECT_TRUE(WriteWholeFile(JoinPath(tools.path, "notes"), "", 0644));
    EXPECT_EQ(ResolveToolPath("my tool"), JoinPath(tools.path, "my tool"));
    EXPECT_EQ(ResolveToolPath("/any/path"), "/any/path");
    // A file without the execute bit isn't a tool, and a name is looked up whole, so "my tool; ls"
    // doesn't find "my tool".
    for (const char* none : {"notes", "", "no-such-tool", "my tool; ls"}) EXPECT_EQ(ResolveToolPath(none), "") << none;
}

// The password dialog names the tool's full path, and arguments can't become commands.
TEST(SystemServicesTest, RunsAsAdministrator) {
    const ToolsFolder tools(ScratchFolder());
    tools.Add("tool", "");
    // Here $1 is the tool's path and $2 its first argument. The codes 126 and 127 are the ones
    // pkexec itself returns for a dismissed dialog and for a refused authorization; other calls
    // print each argument with a bar after it and exit with 3.
    tools.Add("pkexec", "[ \"$2\" = no ] && exit 126; [ \"$2\" = wrong ] && exit 127; printf '%s|' \"$@\"; exit 3");
    LPlainTaskContext task;
    const LRunResult run = RunWithPrivileges(task, {"tool", "$(id) `id`", "; ls"});
    EXPECT_EQ(run.result, LResult::Done);
    EXPECT_EQ(run.exitCode, 3);
    EXPECT_EQ(run.output, JoinPath(tools.path, "tool") + "|$(id) `id`|; ls|");
    EXPECT_EQ(RunWithPrivileges(task, {"tool", "no"}).result, LResult::Cancelled);
    EXPECT_EQ(RunWithPrivileges(task, {"tool", "wrong"}).result, LResult::Failed);
    EXPECT_EQ(RunWithPrivileges(task, {"no-such-tool"}).result, LResult::Failed);
    EXPECT_EQ(RunWithPrivileges(task, {}).result, LResult::Failed);
}

// Applications are started as their desktop entries say. Paths with any characters arrive unchanged.
TEST(SystemServicesTest, FindsApplications) {
    const ToolsFolder tools(ScratchFolder());
    const std::string entry = JoinPath(GetParentFolder(GetAppDataFolder()), "applications/org.example.Sonvelt.desktop");
    CreateFolderTree(GetParentFolder(entry));
    const std::string program = "a \"b\" $(c) `d` 100% \\";
    tools.Add(program.c_str(), "");
    const std::string path = JoinPath(tools.path, program);
    EXPECT_TRUE(WriteWholeFile(entry, "[Desktop Entry]\nName=S\n" + FormatStartCommand(path, " --new %F %i") +
                                          "[Desktop Action x]\nExec=other\n"));
    // %F becomes one argument for each file and %i disappears, as the entry has no icon, while a
    // file named %f isn't expanded again.
    EXPECT_EQ(FindApplication("Sonvelt", {"a b", "%f"}), (LCommand{path, "--new", "a b", "%f"}));
    EXPECT_TRUE(WriteWholeFile(entry, "[Desktop Entry]\nExec=/no/such/program\n"));
    EXPECT_EQ(FindApplication("Sonvelt"), LCommand());

    // The entry still names a missing program, so the lookup falls back to a tool with the name in
    // lower case.
    tools.Add("sonvelt", "");
    EXPECT_EQ(FindApplication("Sonvelt", {"x"}), (LCommand{JoinPath(tools.path, "sonvelt"), "x"}));
    EXPECT_EQ(FindApplication("Son"), LCommand());
    EXPECT_EQ(FindApplication(""), LCommand());
}

TEST(SystemServicesTest, WaitsForApplications) {
    const ToolsFolder tools(ScratchFolder());
    tools.Add("fails", "exit 1");
    tools.Add("hands over", "exit 0");
    // Opening the pipe for reading blocks until a writer opens it, so the script runs until the
    // test writes to it.
    tools.Add("runs", "read line < " + JoinPath(tools.path, "end"));
    ASSERT_EQ(mkfifo(JoinPath(tools.path, "end").c_str(), 0600), 0);
    LPlainTaskContext task;
    EXPECT_EQ(WaitApplicationToLaunch(task, LaunchProgram({"fails"})), LResult::Failed);
    EXPECT_EQ(WaitApplicationToLaunch(task, LaunchProgram({"hands over"})), LResult::Done);
    const int running = LaunchProgram({JoinPath(tools.path, "runs")});
    EXPECT_EQ(WaitApplicationToLaunch(task, running), LResult::Done);
    EXPECT_EQ(FindRunningProcess(JoinPath(tools.path, "runs")), running);
    EXPECT_EQ(FindRunningProcess(JoinPath(tools.path, "run")), 0);

    LWaitSet ended;
    const LDescriptor end = WatchApplicationQuit(running);
    ended.Add(end.Get());
    EXPECT_FALSE(ended.Poll(0));
    std::ofstream(JoinPath(tools.path, "end")) << '\n';
    EXPECT_TRUE(ended.Poll(30'000));
    EXPECT_FALSE(WatchApplicationQuit(0));
}

TEST(SystemServicesTest, FindsRunningPrograms) {
    const ToolsFolder tools(ScratchFolder());
    EXPECT_FALSE(IsProcessRunning("a-long-name-of-a-program"));
    // Linux keeps only 15 characters of a process's short name, so this name of 24 can't be
    // matched by that alone.
    ASSERT_TRUE(WriteWholeFile(JoinPath(tools.path, "a-long-name-of-a-program"),
                               ReadWholeFile(ResolveToolPath("sleep")).value_or(""), 0755));
    LProcess process;
    ASSERT_TRUE(process.Start({"a-long-name-of-a-program", "60"}));
    EXPECT_TRUE(IsProcessRunning("a-long-name-of-a-program"));
    EXPECT_FALSE(IsProcessRunning("a-long"));
    EXPECT_FALSE(IsProcessRunning(""));
}
