/*
 * Eight threads compete for one named lock, while counters prove that no two are inside together
 * and that all get a turn.
 */
#include "corelib/files/lock.h"

#include <atomic>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

TEST(InterProcessLock, OneAtATime) {
    std::atomic<int> inside = 0, turns = 0;
    {
        // Each jthread joins when destroyed, so the block ends before turns is read.
        std::vector<std::jthread> threads;
        for (int i = 0; i < 8; ++i) {
            threads.emplace_back([&] {
                const LInterProcessLock lock("test");
                EXPECT_EQ(++inside, 1);
                std::this_thread::sleep_for(std::chrono::milliseconds(2));
                --inside;
                ++turns;
            });
        }
    }
    EXPECT_EQ(turns, 8);
}
