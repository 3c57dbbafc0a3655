#include "corelib/os/blocks.h"

#include <cstring>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

// Threads allocate, mark and free blocks of many sizes. A block with two owners would get the mark of another thread.
TEST(Blocks, BelongToOneOwnerAtATime) {
    const auto work = [](unsigned char mark) {
        std::vector<std::pair<std::shared_ptr<void>, size_t>> held(5);
        for (size_t i = 0; i < 300; ++i) {
            auto& [block, size] = held[i % held.size()];
            const auto* const bytes = static_cast<const unsigned char*>(block.get());
            if (block) {
                ASSERT_EQ(bytes[0], mark);
                ASSERT_EQ(bytes[size - 1], mark);
            }
            size = (i * 7919 + mark) % 9'000'000 + 1;
            block = NewBlock(size);
            ASSERT_NE(block, nullptr);
            ASSERT_EQ(reinterpret_cast<uintptr_t>(block.get()) % kBlockAlignment, 0u);
            auto* const fresh = static_cast<unsigned char*>(block.get());
            fresh[0] = fresh[size - 1] = mark;
        }
    };
    std::vector<std::jthread> threads;
    for (unsigned char mark = 1; mark <= 4; ++mark) threads.emplace_back(work, mark);
}
