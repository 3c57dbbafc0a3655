/*
 * Starts this test program again as a worker and checks what RunWorkerProcess passes between the
 * two. In the worker, RunAsWorker registers the subprograms, runs the one asked for and exits
 * before any test can start. Status, progress and the final block travel back to the task of the
 * calling test. Stopping is tried on a worker that obeys and on one that doesn't.
 */
#include "corelib/os/worker.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include <gmock/gmock.h>
#include <unistd.h>

#include "corelib/files/path.h"
#include "corelib/threads/thread.h"
#include "tests/support/scratch.h"

namespace {

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::Lt;
using testing::SizeIs;

struct Recorder : LPlainTaskContext {
    void SetStatus(const std::string& text) override { texts.push_back(text); }
    void SetStatusLine(const std::string& text, unsigned line) override {
        texts.push_back(std::to_string(line) + text);
    }
    void SetProgress(double fraction) override { progress.push_back(fraction); }
    std::vector<std::string> texts;
    std::vector<double> progress;
};

LResult Reverse(LConsoleTaskContext& task) {
    std::string block = task.ReadInput(4);
    // Ordinary output of a worker must not get mixed up with its reports.
    puts("noise");
    fflush(stdout);
    for (int i = 0; i < 1000; ++i) task.SetProgress(0.5);  // too many to send
    task.SetProgress(1);
    task.SetStatusLine("line", 2);
    task.SetStatusLine("there is none", 3);
    task.SetStatus(std::string(70000, 'x'));
    std::reverse(block.begin(), block.end());
    task.Finish(LResult::Done, block);
    return LResult::Done;
}

// Leaves a file when it is told to stop.
LResult Obey(LConsoleTaskContext& task) {
    // The block is the path filled up with zeros to 1000 bytes; c_str() cuts it at the first zero.
    const std::string path = task.ReadInput(1000).c_str();
    task.SetStatus("ready");
    while (!task.Sleep(UINT32_MAX)) {
    }
    fclose(fopen(path.c_str(), "w"));
    return LResult::Cancelled;
}

LResult Ignore(LConsoleTaskContext& task) {
    // This context isn't connected to the caller, so its Sleep never learns of the stop and the
    // worker has to be killed.
    LPlainTaskContext deaf;
    task.SetStatus("ready");
    while (true) {
        task.BeginIndeterminateProgress();
        deaf.Sleep(10);
    }
}

// This very program is started as the worker.
__attribute__((constructor)) void RunAsWorker(int argumentCount, char** arguments) {
    // The constructor attribute makes this run before main. With other arguments it returns, and
    // the tests run as usual.
    if (argumentCount != 3 || std::string_view(arguments[1]) != "-exe") return;
    AddExeSubprogram("Reverse", Reverse);
    AddExeSubprogram("Obey", Obey);
    AddExeSubprogram("Ignore", Ignore);
    AddExeSubprogram("Crash", [](LConsoleTaskContext&) -> LResult { abort(); });
    _exit(RunExeSubprogram(arguments[2]) == LResult::Done ? 0 : 1);
}

}  // namespace

TEST(Worker, ReportsAndGivesItsBlockBack) {
    Recorder task;
    std::string block = "abcd";
    EXPECT_EQ(RunWorkerProcess(task, "Reverse", block), LResult::Done);
    EXPECT_EQ(block, "dcba");
    // Of 1001 reports fewer than 50 may arrive, but the last one, 1, must be among them.
    EXPECT_THAT(task.progress, AllOf(SizeIs(Lt(50)), Contains(0.5)));
    EXPECT_EQ(task.progress.back(), 1);
    EXPECT_THAT(task.texts, ElementsAre("2line", std::string(65535, 'x')));
}

TEST(Worker, FailsWithoutAResult) {
    LPlainTaskContext task;
    std::string block = "abcd";
    EXPECT_EQ(RunWorkerProcess(task, "Crash", block), LResult::Failed);
    EXPECT_EQ(RunWorkerProcess(task, "Unknown", block), LResult::Failed);
    EXPECT_EQ(RunWorkerProcess(task, "Reverse", block, false, "/no/such/program"), LResult::Failed);
    // A worker that fails leaves the caller's block as it was.
    EXPECT_EQ(block, "abcd");
}

TEST(Worker, StopsOrIsKilled) {
    struct Listener : LQuietTaskContext {
        using LQuietTaskContext::LQuietTaskContext;
        void SetStatus(const std::string&) override { ready.Set(); }
        LSignalObject ready;
    };
    const std::string path = ScratchFolder() + "/stopped";
    std::string block = path;
    block.resize(1000);
    const auto stop = [&](const char* name, bool quick) {
        LResult result = LResult::Done;
        LThread editor;
        Listener task(editor);
        editor.StartThread([&](LTaskContext&) { result = RunWorkerProcess(task, name, block, quick); });
        // Stopping before the worker reports "ready" would not test how a running one reacts.
        EXPECT_TRUE(task.ready.Wait(30000));
        editor.StopAndWait();
        EXPECT_EQ(result, LResult::Cancelled) << name;
    };
    stop("Obey", false);
    stop("Ignore", false);
    EXPECT_TRUE(FileExists(path));

    // The first run left this file, so it must go before it can prove anything about the quick
    // one.
    std::filesystem::remove(path);
    stop("Obey", true);
    // Waits up to 3000 * 10 ms = 30 seconds, since the quick stop returns before the worker has
    // finished.
    for (int i = 0; i < 3000 && !FileExists(path); ++i) usleep(10'000);
    EXPECT_TRUE(FileExists(path)) << "nobody waits for a quick one, but it may tidy up";
}
