/*
 * Checks that requests for too much memory give null and modest ones succeed.
 */
#include "corelib/os/memory.h"

#include <gtest/gtest.h>

TEST(Memory, LargeBuffersNeedTwiceTheirSize) {
    EXPECT_GT(GetAvailableMemory(), 1'000'000u);
    EXPECT_LT(GetAvailableMemory(), UINT64_MAX) << "found in the system's figures";
    EXPECT_EQ(NewBufferChecked(GetAvailableMemory()), nullptr);
    // 2^61 + 1 elements of 8 bytes would wrap round to 8 bytes in 64 bits.
    EXPECT_EQ(NewBufferChecked<double>(UINT64_MAX / 8 + 2), nullptr) << "8 bytes each: too many to count";
    EXPECT_NE(NewBufferChecked<float>(300'000), nullptr);
}
