/*
 * Checks that times are moved to the nearest frame of a rate, and that a time already on a frame
 * stays there.
 */
#include "model/time_math.h"

#include <gtest/gtest.h>

TEST(TimeMath, TimesOnFrames) {
    EXPECT_EQ(TimeOnFrame(1010, 30), 1000);
    // 1020 ms are 30.6 frames, so frame 31 is nearest, at 1033.3 ms.
    EXPECT_EQ(TimeOnFrame(1020, 30), 1033);
    EXPECT_EQ(TimeOnFrame(3500, 25), 3520);
    EXPECT_EQ(TimeOnFrame(4100, 25), 4120) << "all halves go up, so that sounds stay with their images";
    EXPECT_EQ(KeyTimeOnFrame(1000, 29.97), 1001);
    EXPECT_EQ(KeyTimeOnFrame(-33, 30), -34) << "a key before the origin";
    EXPECT_EQ(TimeOnFrame(1000, 0), 0);
    EXPECT_EQ(RoundToInteger(-2.5), -3);
    EXPECT_EQ(RoundToInteger(1e300), INT64_MAX);
}

TEST(TimeMath, FramesStayWhereTheyAre) {
    for (const double rate : {23.976, 24.0, 25.0, 29.97, 30.0, 50.0, 59.94, 60.0}) {
        // Ten hours in steps of 997 ms, which meet the frames at ever different distances.
        for (int64_t time = 0; time < 36'000'000; time += 997) {
            const int64_t onFrame = TimeOnFrame(static_cast<double>(time), rate);
            ASSERT_EQ(TimeOnFrame(static_cast<double>(onFrame), rate), onFrame) << rate;
            const double key = KeyTimeOnFrame(static_cast<double>(-time), rate);
            ASSERT_EQ(KeyTimeOnFrame(key, rate), key) << rate;
        }
    }
}
