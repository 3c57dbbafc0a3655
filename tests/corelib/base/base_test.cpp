/*
 * Checks small building blocks: counted pointers, a notifier, conversions of sizes and times, and
 * an order for numbers.
 */
#include <algorithm>
#include <limits>
#include <memory>

#include <gmock/gmock.h>

#include "corelib/base/counted.h"
#include "corelib/base/geometry.h"
#include "corelib/base/notifier.h"
#include "corelib/base/order.h"

TEST(Counted, LastPointerDeletes) {
    struct Thing : LCounted {
        explicit Thing(int& alive) : alive_(alive) { ++alive_; }
        ~Thing() override { --alive_; }
        int& alive_;
    };
    int alive = 0;
    LCountedPtr<Thing> first = MakeCounted<Thing>(alive);
    {
        // The pointer is to the base type, so the count must be shared between pointer types and
        // the deletion must reach the destructor of Thing.
        const LCountedPtr<LCounted> second = first;
        first = nullptr;
        EXPECT_EQ(alive, 1);
    }
    EXPECT_EQ(alive, 0);
}

// The first callback disconnects one that is still waiting in the same round and connects a new
// one. The new one misses the round in which it was added: there is no 101, and 102 comes from the
// second call. The last callback destroys the notifier while it is calling, and the connections
// outlive it.
TEST(Notifier, CallbacksMayDoAnything) {
    auto notifier = std::make_unique<LNotifier<int>>();
    std::vector<int> calls;
    LConnection second, late;
    LConnection first = notifier->Connect([&](int value) {
        calls.push_back(value);
        second.Disconnect();
        if (value == 1) late = notifier->Connect([&](int v) { calls.push_back(v + 100); });
    });
    second = notifier->Connect([&](int) { ADD_FAILURE() << "disconnected before its turn"; });
    notifier->Notify(1);
    notifier->Notify(2);
    EXPECT_THAT(calls, testing::ElementsAre(1, 2, 102));

    LConnection destroyer = notifier->Connect([&](int) { notifier.reset(); });
    notifier->Notify(3);
    EXPECT_EQ(notifier, nullptr);
}

TEST(Geometry, FitAndConvert) {
    // 100 * 1080 / 1920 is 56.25, cut to 56. In the next line the width would be 0.1 and is raised
    // to 1, while a side of zero gives an empty size.
    EXPECT_EQ(FitSizeKeepingAspect({1920, 1080}, {100, 100}), (LSize{100, 56}));
    EXPECT_EQ(FitSizeKeepingAspect({1, 1000}, {100, 100}), (LSize{1, 100}));
    EXPECT_EQ(FitSizeKeepingAspect({0, 10}, {100, 100}), LSize());
    EXPECT_EQ(WrapAngle360(-90), 270);
    EXPECT_EQ(UnitsToMilliseconds(1, 3), 333);
    EXPECT_EQ(UnitsToMilliseconds(INT64_MAX / 1000, 1), INT64_MAX / 1000 * 1000) << "no overflow on the way";
    EXPECT_EQ(MillisecondsToSamples(999, 8000), 7992);
}

TEST(Order, WhatIsNoNumberComesLast) {
    const double none = std::numeric_limits<double>::quiet_NaN();
    std::vector<double> numbers = {2, none, -1, none, 0.5, -1};
    std::ranges::stable_sort(numbers, LNumberLess());
    // Only the first four are compared, because a NaN isn't equal even to itself.
    EXPECT_EQ(std::vector(numbers.begin(), numbers.begin() + 4), (std::vector<double>{-1, -1, 0.5, 2}));
}
