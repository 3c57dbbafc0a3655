/*
 * Checks the addresses and query strings that the program builds for the maker's web pages. The
 * settings, the EMAIL variable and the counts file are shared by the process, so the tests set
 * them step by step, compare the result after each step and clear away what could disturb the next
 * test.
 */
#include <gmock/gmock.h>

#include "app/page_queries.h"
#include "app/program/web_links.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/settings/settings.h"

using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

TEST(Pages, LieOnTheMakersSites) {
    DeleteSettingSection("Settings");  // earlier tests may have counted runs
    EXPECT_EQ(BuildPageUrl("+ru/index"), "") << "no site is set up";
    EXPECT_THAT(BuildHelpUrl("samples"), EndsWith("/help/samples.html"));
    EXPECT_THAT(BuildHelpUrl("nothing"), EndsWith("/help/index.html"));
    EXPECT_THAT(BuildArticleUrl("10231"), EndsWith("/help/formats.html"));
    WriteSetting("ServiceHosts", "MakerSite", "one.example");
    WriteSetting("ServiceHosts", "MakerSecondSite", "two.example");
    WriteSetting("ServiceHosts", "MakerHelp", "help.example");
    EXPECT_EQ(BuildPageUrl("+ru/index"), "https://one.example/ru/index.html");
    EXPECT_EQ(BuildPageUrl("ru/index"), "https://one.example/ru/index.html");
    EXPECT_EQ(BuildPageUrl("animation/ru/support"), "https://two.example/animation/ru/support.html");
    const std::string help = BuildHelpUrl("nothing");
    EXPECT_THAT(help, StartsWith("http://help.example/help/en/morvane/mac/nothing.html?software=Morvane&"));
    EXPECT_TRUE(help.ends_with("&days=0&runs=1")) << help;
    EXPECT_THAT(BuildNewsletterUrl(), EndsWith("&lang=ru"));
    // The address is added as soon as the variable is set, with @ encoded as %40.
    setenv("EMAIL", "anna@example.org", 1);
    EXPECT_THAT(BuildNewsletterUrl(), EndsWith("&lang=ru&email=anna%40example.org"));
    unsetenv("EMAIL");
    DeleteSettingSection("ServiceHosts");
}

TEST(Pages, HearWhatWasUsed) {
    const auto usage = [] {
        std::string query;
        AppendUsageQuery(query);
        return query;
    };
    const std::string counts = JoinPath(GetCachesFolder(), "MorvaneCounts.txt");
    const auto writeCounts = [&](std::vector<uint32_t> words) {
        EXPECT_TRUE(WriteWholeFile(counts, {reinterpret_cast<const char*>(words.data()), words.size() * 4}));
    };
    DeleteSettingSection("UsageStats");
    DeleteSettingSection("UsageStatsChoice");
    // A setting in the section that isn't a count of a used feature must not appear in the query.
    WriteSetting("UsageStats", "LastFailed", "x");
    EXPECT_EQ(usage(), "");
    writeCounts({2, 0, 0, 5, 5});
    EXPECT_EQ(usage(), "");
    // After the mark 0xFFFFFFFF come pairs of an id and a count. 0x1A2 with 300 becomes 01A2FF:
    // four hex digits, then two for the count, capped at 255. The pair with id 0 adds nothing. The
    // earlier file began with 2 and was ignored.
    writeCounts({0xFFFFFFFF, 0x1A2, 300, 0, 7});
    EXPECT_EQ(usage(), "&usage=01A2FF");
    WriteSetting("UsageStats", "polyline", "3");
    WriteSetting("UsageStatsChoice", "export", "2");
    EXPECT_EQ(usage(), "&usage=01A2FF&usagestats=polyline(3)&usechoice=export(2)");
}

TEST(Pages, HearOfTheMachineAndTheCrash) {
    EXPECT_THAT(BuildSystemInfoQuery(), StartsWith("%26memphys%3D"));
    EXPECT_THAT(BuildCrashDataQuery("a.crash"), StartsWith("dump%3Da.crash%26memfrhp%3D"));
    EXPECT_THAT(BuildCrashDataQuery(""), StartsWith("memfrhp%3D"));
    EXPECT_EQ(BuildReferralQuery(), "");
    WriteSetting("RDF", "Time", "1");
    WriteSetting("RDF", "ID", "a b");
    // The value is encoded twice: the blank becomes %20, and its percent sign then becomes %25.
    EXPECT_EQ(BuildReferralQuery(), "id%3Da%2520b%26th%3D%26cs%3D");
    DeleteSettingSection("RDF");
}
