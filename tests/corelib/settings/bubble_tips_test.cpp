/*
 * Checks that a tip shows once in a run and no longer once its stored count is 3. Asking with
 * false as the second argument neither counts nor uses up the showing, and a stored 2 becomes 3.
 */
#include "corelib/settings/bubble_tips.h"

#include <gtest/gtest.h>

#include "corelib/settings/settings.h"

TEST(BubbleTips, ShowOnceARunAndInThreeRuns) {
    const auto shown = [](const char* key) { return ReadSettingInt("Settings", key, 0); };
    EXPECT_TRUE(ShouldShowBubbleTip("TipOfTest", false));
    EXPECT_EQ(shown("TipOfTest"), 0);
    EXPECT_TRUE(ShouldShowBubbleTip("TipOfTest"));
    EXPECT_FALSE(ShouldShowBubbleTip("TipOfTest"));
    EXPECT_EQ(shown("TipOfTest"), 1);

    WriteSetting("Settings", "OldTipOfTest", "2");
    EXPECT_TRUE(ShouldShowBubbleTip("OldTipOfTest"));
    EXPECT_EQ(shown("OldTipOfTest"), 3);
    WriteSetting("Settings", "KnownTipOfTest", "3");
    EXPECT_FALSE(ShouldShowBubbleTip("KnownTipOfTest"));
}
