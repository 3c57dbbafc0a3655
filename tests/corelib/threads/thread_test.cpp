/*
 * Checks that threads can be stopped, restarted and given priorities, and that an owner of
 * detached threads leaves none behind. Most work here sleeps or waits on a signal that never
 * comes, so a missed stop shows as a timeout or a hang. Results are read after the thread has
 * finished or after StopAll, which is why some of them are plain variables.
 */
#include "corelib/threads/thread.h"

#include <memory>

#include <gtest/gtest.h>

TEST(Thread, StopWakesEveryWait) {
    const LSignalObject never;
    LWaitSet several;
    // The same unset signal 300 times makes a large set that only a stop can end.
    for (int i = 0; i < 300; ++i) several.Add(never);
    // Each entry returns true if the stop, and not a signal or a timeout, ended its wait. The last
    // one waits through a wrapping context, which must pass the stop on.
    const std::function<bool(LTaskContext&)> waits[] = {
        [](LTaskContext& task) { return task.Sleep(UINT32_MAX); },
        [&](LTaskContext& task) { return task.WaitSignal(never) == LWait::Stopped; },
        [&](LTaskContext& task) { return task.WaitAny(several) == LWait::Stopped; },
        [&](LTaskContext& task) {
            LQuietTaskContext step(task);
            return step.WaitSignal(never, 60000) == LWait::Stopped && step.ShouldStop();
        },
    };
    for (const auto& wait : waits) {
        std::atomic<bool> stopped = false;
        LThread thread;
        ASSERT_TRUE(thread.StartThread([&](LTaskContext& task) { stopped = wait(task); }));
        // This may come before the thread has reached its wait; the stop must work then too.
        thread.SignalStop();
        EXPECT_TRUE(thread.Finished().Wait(10000));
        EXPECT_TRUE(stopped);
    }
}

TEST(Thread, StartsAgainWithoutStaleSignals) {
    LThread thread;
    EXPECT_TRUE(thread.Finished().IsSet()) << "nothing to wait for";
    // Must return at once for a thread that was never started.
    thread.StopAndWait();
    for (int round = 0; round < 100; ++round) {
        LSignalObject go;
        // Starts with a value that differs from the expected one, so a task that never ran is
        // noticed.
        LWait result = LWait::TimedOut;
        ASSERT_TRUE(thread.StartThread([&](LTaskContext& task) { result = task.WaitSignal(go); }));
        // The first task still waits for `go`, so the second start must be refused and its work
        // never run.
        EXPECT_FALSE(thread.StartThread([](LTaskContext&) { FAIL(); }, LThreadPriority::Background))
            << "it runs already";
        EXPECT_FALSE(thread.Finished().IsSet());
        go.Set();
        ASSERT_TRUE(thread.Finished().Wait(10000));
        EXPECT_EQ(result, LWait::Ready);
        EXPECT_FALSE(thread.IsRunning());
        // Stops a thread that has already ended. If the request were kept, the next round's wait
        // would return Stopped instead of Ready.
        thread.SignalStop();
    }
}

TEST(Thread, PriorityIsRemembered) {
    EXPECT_EQ(GetThreadPriority(), LThreadPriority::Normal);
    LThreadPriority before = {}, after = {};
    // The two signals fix the order: `before` is read before the change, and `after` once
    // SetThreadPriority has returned.
    LSignalObject begun, changed;
    LThread thread;
    thread.StartThread(
        [&](LTaskContext& task) {
            before = GetThreadPriority();
            begun.Set();
            task.WaitSignal(changed);
            after = GetThreadPriority();
        },
        LThreadPriority::Background);
    begun.Wait();
    thread.SetThreadPriority(LThreadPriority::RealTime);
    changed.Set();
    thread.Finished().Wait();
    EXPECT_EQ(before, LThreadPriority::Background);
    EXPECT_EQ(after, LThreadPriority::RealTime);
}

TEST(DetachedThreads, ThousandsEndByThemselvesOrAreStopped) {
    const auto alive = std::make_shared<int>();  // every piece of work holds it
    std::atomic<int> ended = 0;
    int started = 0;
    {
        LDetachedThreadsOwner owner;
        for (int i = 0; i < 2000; ++i) {
            // One in fifty, 40 in all, sleeps until it is stopped; the rest end by themselves.
            const bool waits = i % 50 == 0;
            started += owner.StartDetachedThread([&ended, alive, waits](LTaskContext& task) {
                if (waits) task.Sleep(UINT32_MAX);
                ++ended;
            });
            if (i % 400 == 0) {
                owner.StopAll();
                EXPECT_EQ(ended, started);
                // One reference left means that the work objects are destroyed too, not just their
                // threads ended.
                EXPECT_EQ(alive.use_count(), 1);
                EXPECT_TRUE(owner.IsEmpty());
            }
        }
    }
    // The last StopAll came at i = 1600. The 399 threads started since then, seven of them
    // sleeping, are left to the owner's destructor.
    EXPECT_EQ(started, 2000);
    EXPECT_EQ(ended, 2000);
    EXPECT_EQ(alive.use_count(), 1);
}

TEST(DetachedThreads, StoppedWorkStartsNoMore) {
    LDetachedThreadsOwner owner;
    std::atomic<int> running = 0;
    // A std::function and not auto, because the work starts itself again by name.
    std::function<void(LTaskContext&)> heir = [&](LTaskContext& task) {
        ++running;
        task.Sleep(UINT32_MAX);
        // Runs while StopAll waits, so the owner must refuse it. Otherwise each stopped thread
        // would leave a new one and StopAll would have no end.
        owner.StartDetachedThread(heir);  // would go on for ever
        --running;
    };
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(owner.StartDetachedThread(heir));
    owner.StopAll();
    EXPECT_EQ(running, 0);
    EXPECT_TRUE(owner.StartDetachedThread([](LTaskContext&) {})) << "after it all is as before";
}
