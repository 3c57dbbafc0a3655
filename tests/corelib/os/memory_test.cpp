#include "corelib/os/memory.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

TEST(Memory, LargeBuffersNeedTwiceTheirSize) {
    rlimit before{};
    ASSERT_EQ(getrlimit(RLIMIT_DATA, &before), 0);
    const rlimit tight{1, before.rlim_max};
    GetAvailableMemory();  // what it needs itself lies ready after this
    ASSERT_EQ(setrlimit(RLIMIT_DATA, &tight), 0);
    const uint64_t available = GetAvailableMemory();
    const bool small = HasMemoryFor(1'000'000), large = HasMemoryFor(1'000'001);
    setrlimit(RLIMIT_DATA, &before);
    EXPECT_EQ(available, 0u) << "more in use than the limit allows";
    EXPECT_TRUE(small);
    EXPECT_FALSE(large);

    EXPECT_GT(GetAvailableMemory(), 1'000'000u);
    EXPECT_EQ(NewBufferChecked(GetAvailableMemory()), nullptr);
    EXPECT_EQ(NewBufferChecked<double>(UINT64_MAX / 8 + 2), nullptr) << "8 bytes each: too many to count";
    EXPECT_NE(NewBufferChecked<float>(300'000), nullptr);
}
