/*
 * Runs small system tools through RunProgram, LProcess and LaunchProgram and checks results,
 * output, time limits and what is left behind. RunProgram collects the output and returns when the
 * program has ended, its time is up or the task is stopped. LProcess leaves the waiting to its
 * caller, who watches its descriptors in an LWaitSet.
 */
#include "corelib/os/process.h"

#include <atomic>
#include <chrono>
#include <fstream>
#include <thread>

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include "corelib/text/format.h"
#include "corelib/threads/thread.h"

namespace {

using std::chrono::seconds;
using std::chrono::steady_clock;

LRunResult Execute(const LCommand& command, int timeoutMs = -1) {
    LPlainTaskContext task;
    return RunProgram(task, command, timeoutMs);
}

}  // namespace

TEST(RunProgram, TellsHowItEnded) {
    // A program killed by a signal did run, so its result is Done, but it has no exit code and
    // gives -1. Failed means here that nothing could be started.
    const struct {
        LCommand command;
        LResult result;
        int exitCode;
    } cases[] = {
        {{"true"}, LResult::Done, 0},
        {{"/bin/sh", "-c", "exit 3"}, LResult::Done, 3},
        {{"/bin/sh", "-c", "kill -9 $$"}, LResult::Done, -1},
        {{"/no/such/program"}, LResult::Failed, -1},
        {{}, LResult::Failed, -1},
    };
    for (const auto& c : cases) {
        const LRunResult result = Execute(c.command);
        EXPECT_EQ(result.result, c.result) << testing::PrintToString(c.command);
        EXPECT_EQ(result.exitCode, c.exitCode) << testing::PrintToString(c.command);
    }
}

TEST(RunProgram, ArgumentsArriveAsTheyAre) {
    // No shell may touch the arguments. printf repeats its format for each of the five, so the
    // empty last one still adds a "|".
    EXPECT_EQ(Execute({"printf", "%s|", "a b", "$(id) `id` $HOME", "\"'\\", "*", ""}).output,
              "a b|$(id) `id` $HOME|\"'\\|*||");
}

TEST(RunProgram, ReadsLongOutputToItsEnd) {
    // This is far more than a pipe holds, so the output has to be read while the program runs.
    EXPECT_EQ(Execute({"head", "-c", "5000000", "/dev/zero"}).output.size(), 5000000u);
}

TEST(RunProgram, EndsInTime) {
    const auto begin = steady_clock::now();
    EXPECT_EQ(Execute({"sleep", "60"}, 100).result, LResult::Failed);
    // Output that never pauses must not put off the deadline.
    EXPECT_EQ(Execute({"yes"}, 100).result, LResult::Failed);
    // The background sleep inherits the output pipe, so waiting for the end of the output would
    // take a minute.
    EXPECT_EQ(Execute({"/bin/sh", "-c", "echo x; sleep 60 2>/dev/null & exit 0"}).output, "x\n")
        << "what it leaves behind isn't waited for";

    LThread thread;
    LSignalObject running;
    LResult result = LResult::Done;
    thread.StartThread([&](LTaskContext& task) {
        running.Set();
        result = RunProgram(task, {"sleep", "60"}).result;
    });
    running.Wait();
    thread.StopAndWait();
    EXPECT_EQ(result, LResult::Cancelled);
    // Less than a single 60 second sleep, so none of them can have been waited for.
    EXPECT_LT(steady_clock::now() - begin, seconds(20));
}

TEST(RunProgram, ManyAtOnceShareNoDescriptors) {
    // Any child that inherited this descriptor would list one number more.
    const int ours = open("/dev/null", O_RDONLY);  // without the flag that closes it in children
    std::atomic<int> right = 0;
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 50; ++i) {
            threads.emplace_back([&] {
                // "ls" itself opens the folder as 3.
                right += Execute({"ls", "/proc/self/fd"}, 30000).output == "0\n1\n2\n3\n";
            });
        }
    }
    EXPECT_EQ(right, 50);
    close(ours);
}

TEST(Process, Talks) {
    LProcess process;
    ASSERT_TRUE(process.Start({"sed", "-u", "s/a/b/"}));
    EXPECT_EQ(process.ExitCode(), std::nullopt);
    ASSERT_TRUE(process.WriteInput("a1\n"));
    LPlainTaskContext task;
    std::string output;
    LWaitSet printed;
    printed.Add(process.OutputDescriptor());
    // With -u sed passes each line on at once, so the answer comes while its input is still open.
    EXPECT_EQ(task.WaitAny(printed, 30000), LWait::Ready);
    EXPECT_TRUE(process.ReadOutput(output));
    EXPECT_EQ(output, "b1\n");
    // sed takes the end of its input as the signal to exit.
    process.CloseInput();
    LWaitSet ended;
    ended.Add(process.ExitDescriptor());
    EXPECT_EQ(task.WaitAny(ended, 30000), LWait::Ready);
    EXPECT_EQ(process.ExitCode(), 0);
    EXPECT_FALSE(process.ReadOutput(output));

    ASSERT_TRUE(process.Start({"true"})) << "the same object again";
    LWaitSet again;
    // Once the program has ended, its input has no reader. Such a write raises SIGPIPE, which by
    // default would kill the tests.
    again.Add(process.ExitDescriptor());
    again.Poll(30000);
    EXPECT_FALSE(process.WriteInput("x")) << "nobody reads, and we live on";
}

TEST(LaunchProgram, LeavesNoZombies) {
    for (int i = 0; i < 5; ++i) EXPECT_TRUE(LaunchProgram({"true"}));
    std::string children;
    for (int tries = 0; tries < 200; ++tries) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        EXPECT_FALSE(LaunchProgram({"/no/such/program"}));  // also collects programs that have ended
        // Lists the children of the main thread. When nothing can be read from it, all have been
        // collected; the loop allows about two seconds for that.
        std::ifstream list(FormatString("/proc/%d/task/%d/children", getpid(), getpid()));
        if (!std::getline(list, children)) return;
    }
    ADD_FAILURE() << "still there: " << children;
}
