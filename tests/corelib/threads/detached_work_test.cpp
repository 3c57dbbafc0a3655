/*
 * Work that blocks where no stop request reaches it must not hold up its task: RunDetached returns
 * Cancelled, and the work later sees from isStopped that its result is unwanted.
 */
#include "corelib/threads/detached_work.h"

#include <gtest/gtest.h>

#include "corelib/threads/thread.h"

TEST(DetachedWork, IsNotWaitedForOnceTheTaskIsStopped) {
    struct Disk {  // owned by the work, which ends last
        LSignalObject answers, isDone;
        std::atomic<bool> wasReplaced = false;
    };
    const auto disk = std::make_shared<Disk>();
    LThread thread;
    ASSERT_TRUE(thread.StartThread([disk](LTaskContext& task) {
        const LResult result = RunDetached(task, [disk](const std::atomic<bool>& isStopped) {
            disk->answers.Wait();
            disk->wasReplaced = !isStopped;
            disk->isDone.Set();
            return true;
        });
        EXPECT_EQ(result, LResult::Cancelled);
    }));
    thread.StopAndWait();
    // Set after StopAndWait has returned; a RunDetached that waited for the work would hang there.
    disk->answers.Set();
    EXPECT_TRUE(disk->isDone.Wait(10'000));
    EXPECT_FALSE(disk->wasReplaced);
}
