/*
 * Checks that chapter marks stay sorted, distinct and limited in number, and that times are
 * written with frames.
 */
#include "media/chapters.h"

#include <gmock/gmock.h>

TEST(Chapters, KeepOneMarkAFrame) {
    LChapterList chapters;
    EXPECT_TRUE(chapters.Insert(1000));
    EXPECT_TRUE(chapters.Insert(500));
    EXPECT_FALSE(chapters.Insert(1000));
    // Falls into the same 40 ms frame as 1000.
    EXPECT_FALSE(chapters.Insert(1010));
    EXPECT_THAT(chapters.GetTimes(), testing::ElementsAre(500, 1000));
    for (int i = 2; i < 200; ++i) chapters.Insert(i * 1000);
    EXPECT_EQ(chapters.GetTimes().size(), LChapterList::kMost);
}

TEST(Chapters, CountFramesInTheirTexts) {
    const LChapterList chapters;
    // The remaining 40 ms are one frame at 25 per second.
    EXPECT_EQ(chapters.FormatTime(3723040), "1:02:03.01");
    EXPECT_EQ(chapters.FormatTime(999), "0:00:00.25");
    EXPECT_EQ(chapters.FormatTime(-1000), "-0:00:01.00");
}
