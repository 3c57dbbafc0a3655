/*
 * Checks that uses and choices are counted in settings sections of their own, and that requests
 * for help reach the function given to SetHelpOpener.
 */
#include "corelib/settings/usage.h"

#include <gtest/gtest.h>

#include "corelib/os/help.h"
#include "corelib/settings/settings.h"

TEST(Usage, Counted) {
    IncrementUsageCounter("polyline");
    IncrementUsageCounter("polyline");
    SetUsageChoice("export", 3);
    EXPECT_EQ(ReadSetting("UsageStats", "polyline"), "2");
    EXPECT_EQ(ReadSetting("UsageStatsChoice", "export"), "3");
}

TEST(Help, ReachesItsOpener) {
    std::string opened;
    OpenHelpTopic("nobody listens");
    SetHelpOpener([&](LHelpPage kind, const std::string& name) { opened += name + std::to_string(int(kind)) + " "; });
    OpenHelpTopic("index");
    OpenKnowledgeBaseArticle(10231);
    OpenPage("+animation/tutorial");
    SetHelpOpener({});
    // Each entry is the name followed by the number of its page kind, so "102311" is article 10231
    // with kind 1. The request made before an opener was set is not among them.
    EXPECT_EQ(opened, "index0 102311 +animation/tutorial2 ");
    EXPECT_EQ(ReadSettingInt("Software", "HelpOpens", 0), 2);
}
