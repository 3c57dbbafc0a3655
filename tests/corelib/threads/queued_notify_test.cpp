/*
 * Checks how calls made on worker threads reach the main thread. The fixture replaces the main
 * loop by a global queue: posting appends to it, and Turn runs what has gathered, so a test
 * decides when delivery happens. That makes order, detaching, merging and destruction during
 * delivery repeatable, except where a test races a worker on purpose.
 */
#include "corelib/threads/queued_notify.h"

#include <mutex>
#include <numeric>
#include <thread>
#include <vector>

#include <gmock/gmock.h>

#include "corelib/threads/main_thread.h"

namespace {

using testing::ElementsAre;

// Guards the queue, since workers append to it while the main thread empties it.
std::mutex queueLock;
std::vector<std::function<void()>> queue;
const std::thread::id mainThread = std::this_thread::get_id();

// Simulates a main loop, which runs its queued calls in Turn().
class QueuedNotify : public testing::Test {
protected:
    QueuedNotify() {
        SetMainThreadHooks({.post =
                                [](std::function<void()> call) {
                                    std::lock_guard guard(queueLock);
                                    queue.push_back(std::move(call));
                                },
                            .isMain = [] { return std::this_thread::get_id() == mainThread; }});
    }
    ~QueuedNotify() override {
        // The queue outlives the fixture, so leftover calls are run here rather than in the next
        // test. The hooks are still set, in case such a call posts again.
        Turn();
        SetMainThreadHooks({});
    }

    void Turn() {
        std::vector<std::function<void()>> calls;
        {
            std::lock_guard guard(queueLock);
            // The calls are taken out first and run without the lock, because a call that posts
            // would otherwise lock the mutex twice. What it posts waits for the next Turn.
            calls.swap(queue);
        }
        for (const auto& call : calls) call();
    }
};

}  // namespace

TEST_F(QueuedNotify, ArrivesInOrderUntilDetached) {
    LQueuedNotifyDataHandler handler;
    std::vector<int> seen;
    std::thread([&] {
        // The calls run in Turn on the main thread, so the vector needs no lock.
        for (int i = 0; i < 1000; ++i) handler.PostNotifyData([&seen, i] { seen.push_back(i); });
    }).join();
    EXPECT_TRUE(seen.empty());
    // Detach runs in the middle of a Turn, with the next call already taken from the queue. That
    // one must still be suppressed.
    handler.PostNotifyData([&] { handler.Detach(); });
    handler.PostNotifyData([&] { ADD_FAILURE() << "detached meanwhile"; });
    Turn();
    std::vector<int> all(1000);
    std::iota(all.begin(), all.end(), 0);
    EXPECT_EQ(seen, all);
}

TEST_F(QueuedNotify, WorkersMayPostWhileTheObjectGoes) {
    for (int round = 0; round < 200; ++round) {
        auto data = std::make_unique<int>(0);
        auto handler = std::make_unique<LQueuedNotifyDataHandler>();
        // The worker holds a link and not the handler, so it may go on posting after the handler
        // is destroyed.
        std::thread worker([link = handler->Link(), target = data.get()] {
            for (int i = 0; i < 50; ++i) link.PostNotifyData([target] { ++*target; });
        });
        Turn();
        // The handler goes before the data, since its end is what stops calls that hold the bare
        // pointer.
        handler.reset();
        data.reset();  // a late delivery would write here
        Turn();
        worker.join();
    }
}

TEST_F(QueuedNotify, WakeUpsMerge) {
    int calls = 0;
    // Declared apart from its creation because the callback refers to it. The third call destroys
    // the object from inside its own callback.
    std::unique_ptr<LThreadQueuedNotify> notify;
    notify = std::make_unique<LThreadQueuedNotify>([&] {
        if (++calls == 3) notify.reset();
    });
    notify->Notify();
    EXPECT_EQ(calls, 1) << "on the main thread at once";
    for (int i = 0; i < 2; ++i) {
        std::thread([&] {
            // Two wake-ups before one Turn give one call, so the count goes from 1 to 2 and then
            // to 3.
            notify->Notify();
            notify->Notify();
        }).join();
        Turn();
        EXPECT_EQ(calls, 2 + i);
    }
    EXPECT_FALSE(notify);
}

TEST_F(QueuedNotify, ReportsOfAWorkerReachTheWaitingTask) {
    struct Recorder : LPlainTaskContext {
        void SetStatus(const std::string& text) override { reports.push_back(text); }
        void SetStatusLine(const std::string& text, unsigned line) override {
            reports.push_back(text + std::to_string(line));
        }
        void SetProgress(double fraction) override { reports.push_back(std::to_string(fraction)); }
        std::vector<std::string> reports;
    } receiver;
    LPlainTaskContext worker;
    LQueuedNotifyDataHandler handler;
    LPostingTaskContext task(worker, handler.Link(), receiver);
    // Three kinds of report are mixed to show that they share one order. std::to_string writes six
    // decimals, hence "0.500000" below.
    task.SetStatusLine("line ", 1);
    task.SetProgress(0.5);
    task.SetStatus("text");
    EXPECT_TRUE(receiver.reports.empty());
    Turn();
    EXPECT_THAT(receiver.reports, ElementsAre("line 1", "0.500000", "text"));
}
