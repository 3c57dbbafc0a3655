/*
 * Checks the way from frame numbers to timecodes and back, and the times that users type. Rates
 * near 30 and 60 skip some frame numbers so that the timecode keeps up with the clock.
 */
#include "model/timecode.h"

#include <gtest/gtest.h>

TEST(Timecode, NumbersOfFrames) {
    // At 29.97 each minute but the tenth skips two numbers: 1799 is 59.29 and 1800 is 1:00.02. Ten
    // minutes thus have 18000 - 18 = 17982 frames, and a day has 144 times as many.
    const struct {
        int64_t frame;
        double rate;
        const char* text;
    } cases[] = {
        {1800, 30, "00:01:00.00"},           {1799, 29.97, "00:00:59.29"},          {1800, 29.97, "00:01:00.02"},
        {17982, 29.97, "00:10:00.00"},       {3600, 59.94, "00:01:00.04"},          {2589408, 29.97, "00:00:00.00"},
        {25 * 3600 * 25, 25, "25:00:00.00"}, {1800, 30000 / 1001.0, "00:01:00.02"},
    };
    for (const auto& c : cases) EXPECT_EQ(FramesToTimecode(c.frame, c.rate).ToText(), c.text) << c.rate;
    EXPECT_EQ(FormatTimecode(-500, 30), "00:00:00.00");
    EXPECT_EQ(FormatTimecode(1480, 25), "00:00:01.12");
}

TEST(Timecode, FramesComeBack) {
    for (const double rate : {24.0, 25.0, 29.97, 59.94}) {
        // At 29.97 this gives 2589400, which stays below frame 2589408, where the timecode begins
        // at zero again.
        const auto framesOfDay = static_cast<int64_t>(rate * 86'400) / 10 * 10;
        for (int64_t frame = 0; frame < framesOfDay; ++frame) {
            ASSERT_EQ(TimecodeToFrames(FramesToTimecode(frame, rate), rate), frame) << rate;
        }
    }
}

TEST(Timecode, Typed) {
    // The part behind the point counts frames: 12 of 40 ms make 480. Nothing behind an empty part
    // or a third colon is counted.
    const struct {
        const char* text;
        int64_t time;
    } valid[] = {{"1.12", 1480},    {"2:03", 123'000}, {" 5 ", 5000},    {"1:2:3.04", 3'723'160},
                 {"1:2.3", 62'120}, {"1::2", 1000},    {"0:90", 90'000}, {"1:2:3:4", 3'723'000}};
    for (const auto& c : valid) {
        int64_t time = -1;
        EXPECT_EQ(ParseTimeText(c.text, 25, time), MVTimeError::None) << c.text;
        EXPECT_EQ(time, c.time) << c.text;
    }
    int64_t time = 7;
    EXPECT_EQ(ParseTimeText("8.3", 24, time), MVTimeError::None);
    EXPECT_EQ(time, 8125) << "where the cursor would stand on that frame";

    for (const char* text : {"", "  ", ":", ".5"}) {
        EXPECT_EQ(ParseTimeText(text, 25, time), MVTimeError::BadFormat) << text;
    }
    for (const char* text : {"1:2a", "1-2", "1 2", "1,5"}) {
        EXPECT_EQ(ParseTimeText(text, 25, time), MVTimeError::BadCharacters) << text;
    }
    EXPECT_EQ(time, 8125) << "errors leave it";
}
