/*
 * Checks that a title joins its clips' chapter marks and subtitles on one timeline, shifted by
 * each clip's start.
 */
#include "disc/authoring/video_object.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
class Title : public MVDiscVideoObject {};
}  // namespace

TEST(DiscVideoObject, TakesTheMarksOfItsClips) {
    Title title;
    title.clips.resize(3);
    title.clips[0].chapters.Insert(0);
    title.clips[1].chapters.Insert(0);
    title.clips[1].chapters.Insert(2000);
    title.clips[1].subtitles = {{.language = "ru", .entries = {{.start = 100, .duration = 50, .text = "б"}}}};
    title.clips[2].subtitles = {{.language = "ru", .entries = {{.start = 0, .duration = 50, .text = "в"}}}};
    title.NextSegment(0, 0);
    title.NextSegment(1, 5000);
    title.NextSegment(2, 9000);
    // The first clip's mark at 0 is left out, while the second gives 0 + 5000 and 2000 + 5000.
    EXPECT_THAT(title.chapters.GetTimes(), ElementsAre(5000, 7000));
    // Tracks of the same language become one.
    ASSERT_EQ(title.subtitles.size(), 1U);
    ASSERT_EQ(title.subtitles[0].entries.size(), 2U);
    EXPECT_EQ(title.subtitles[0].entries[0].start, 5100);
    EXPECT_EQ(title.subtitles[0].entries[1].text, "в");
}
