/*
 * Covers signals, task contexts and ParallelRows, the parts that let threads wait for each other.
 * Signals must stay set until drained, and a wait must end even with nothing to wait for. The
 * ParallelRows tests count visits per row under nesting and several callers, and force a caller to
 * wait so that its callback has to run.
 */
#include <atomic>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "corelib/threads/parallel.h"
#include "corelib/threads/signal.h"
#include "corelib/threads/task_context.h"

TEST(Signal, StaysSetUntilDrained) {
    LSignalObject signal;
    EXPECT_FALSE(signal.IsSet());
    signal.Set();
    signal.Set();
    EXPECT_TRUE(signal.IsSet());
    EXPECT_TRUE(signal.Wait(-1)) << "a wait takes nothing away";
    signal.Drain();
    EXPECT_FALSE(signal.Wait(1));
}

TEST(TaskContext, PlainWaits) {
    LPlainTaskContext task;
    LSignalObject signal;
    EXPECT_EQ(task.WaitSignal(signal, 5), LWait::TimedOut);
    EXPECT_EQ(task.WaitAny(LWaitSet(), -1), LWait::TimedOut) << "nothing to wait for must not hang";
    std::thread setter([&] { signal.Set(); });
    EXPECT_EQ(task.WaitSignal(signal), LWait::Ready);
    setter.join();
}

TEST(TaskContext, RangeFillsItsPart) {
    struct Recorder : LPlainTaskContext {
        void SetStatusLine(const std::string&, unsigned line) override { lastLine = line; }
        void SetProgress(double fraction) override { progress = fraction; }
        unsigned lastLine = 0;
        double progress = 0;
    } whole;
    LRangeTaskContext step(whole, 0.25, 0.5);
    step.SetProgress(0.5);
    step.SetStatusLine("x", 1);
    EXPECT_EQ(whole.progress, 0.5);
    EXPECT_EQ(whole.lastLine, 2u);
}

TEST(ParallelRows, EveryRowOnceAlsoNestedAndFromSeveralThreads) {
    const auto fill = [] {
        // Atomic, so that a row handed out twice is counted as 2 and not lost in a race.
        std::vector<std::atomic<int>> seen(1000);
        ParallelRows(
            1000,
            [&](int first, int last) {
                ParallelRows(
                    last - first,
                    [&](int a, int b) {
                        // The inner call counts from 0 again, so `first` leads back to the outer
                        // row.
                        for (int i = a; i < b; ++i) ++seen[static_cast<size_t>(first + i)];
                    },
                    1);
            },
            7);
        for (const auto& count : seen) ASSERT_EQ(count, 1);
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&] {
            for (int round = 0; round < 50; ++round) fill();
        });
    for (auto& thread : threads) thread.join();
}

TEST(ParallelRows, CallsBackWhileItWaits) {
    if (ParallelThreads() == 1) GTEST_SKIP() << "there is nobody to wait for";
    const auto caller = std::this_thread::get_id();
    // The caller's piece spins until another thread has taken one, and that thread's piece spins
    // until the callback has run. So the test ends only if the caller calls back while it waits
    // for the other piece. With a single thread it would spin for ever, hence the skip above.
    std::atomic<bool> isTaken = false, isCalled = false;
    ParallelRows(
        2,
        [&](int, int) {
            const bool isOther = std::this_thread::get_id() != caller;
            if (isOther) isTaken = true;
            while (!(isOther ? isCalled : isTaken)) std::this_thread::yield();
        },
        1, [&] { isCalled = true; });
    EXPECT_TRUE(isCalled);
}
