/*
 * Runs the statistics code against real settings, with the opener of web addresses replaced by one
 * that only notes them down. A test sets back the install date, makes runs and compares the pages
 * opened. What one run stores decides about the next, so calls within a test depend on their
 * order.
 */
#include "app/program/run_statistics.h"

#include <ctime>

#include <gmock/gmock.h>

#include "corelib/os/program.h"
#include "corelib/settings/settings.h"
#include "corelib/text/strings.h"
#include "platform/desktop.h"
#include "platform/loop.h"
#include "platform/testing.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int kDay = 86'400;

class RunStatistics : public testing::Test {
protected:
    // Counts left by an earlier test would shift the results. TakeUntil shortens rest, so the
    // address is taken before the remaining query is copied.
    RunStatistics() {
        DeleteSettingSection("Settings");
        WriteSetting("ServiceHosts", "MakerSite", "maker.example");
        platform::setUrlOpener([this](const std::string& url) {
            std::string_view rest = url;
            opened_.emplace_back(TakeUntil(rest, "?"));
            query_ = rest;
            return true;
        });
    }
    // The opener holds `this`, so it mustn't outlive the fixture; a quiet run may have left
    // autostart on for the test program.
    ~RunStatistics() override {
        DeleteSettingSection("ServiceHosts");
        platform::setUrlOpener({});
        platform::setAutostart(GetExecutablePath(), false);
    }

    // Records a run that began 100 seconds ago. The list is emptied first, so the result holds
    // only what this run opened.
    std::vector<std::string> OpenedByRun(int daysSinceInstall, bool quiet = false) {
        WriteSettingNumber("Settings", "InstallDateFirst", time(nullptr) - int64_t{daysSinceInstall} * kDay);
        opened_.clear();
        RecordRunStatistics(time(nullptr) - 100, quiet);
        return opened_;
    }

    std::vector<std::string> opened_;  // addresses without their queries
    std::string query_;                // of the last address
};

}  // namespace

TEST_F(RunStatistics, ThanksOnceAndAfterHalfAYearAndAYear) {
    constexpr char kThanks[] = "https://maker.example/software/ru/thanks.html";
    constexpr char kLongTerm[] = "https://maker.example/software/ru/thanksforusing.html";
    EXPECT_THAT(OpenedByRun(1, true), IsEmpty());
    EXPECT_THAT(OpenedByRun(1), ElementsAre(kThanks));
    EXPECT_THAT(OpenedByRun(179), IsEmpty());
    EXPECT_THAT(OpenedByRun(200), ElementsAre(kLongTerm));
    EXPECT_THAT(OpenedByRun(300), IsEmpty());
    EXPECT_THAT(OpenedByRun(370), ElementsAre(kLongTerm));
    EXPECT_THAT(OpenedByRun(800), IsEmpty());
    EXPECT_EQ(ReadSetting("Settings", "Runs"), "6");
    EXPECT_EQ(ReadSetting("Settings", "FirstRunDurationSeconds"), "100");
    // Seven runs of 100 seconds count as two minutes each, 7 * 2 = 14; their sum, 700 seconds, is
    // less than 12 minutes.
    EXPECT_EQ(ReadSetting("Settings", "MinutesRunSinceLastInstall"), "14");
}

TEST_F(RunStatistics, ThanksAfterTheNextLogInWhenTheSessionEnds) {
    const std::string program = GetExecutablePath();
    OpenedByRun(1, true);
    EXPECT_TRUE(platform::isAutostart(program));
    for (const bool isFirst : {true, false}) {
        opened_.clear();
        ThankAfterLogIn();
        EXPECT_EQ(opened_.size(), isFirst ? 1 : 0);
        EXPECT_FALSE(platform::isAutostart(program));
    }
}

TEST_F(RunStatistics, WithoutASiteNothingOpensAndNothingIsAsked) {
    DeleteSettingSection("ServiceHosts");
    // This makes the next run the ninth, which asks for a rating if there is a site.
    WriteSetting("Settings", "Runs", "8");
    EXPECT_THAT(OpenedByRun(200), IsEmpty());
    EXPECT_FALSE(SettingExists("Settings", "Thanks"));
    OpenedByRun(1, true);
    EXPECT_FALSE(platform::isAutostart(GetExecutablePath()));
}

TEST_F(RunStatistics, TheNinthRunIsRated) {
    const platform::App app("test");
    WriteSetting("Settings", "Thanks", "1");
    WriteSetting("Settings", "Runs", "8");
    EXPECT_EQ(platform::runDriven([this](platform::Driver& user) {
                  // The run is posted, so that onMain can return while the question is open and
                  // the driver can click.
                  user.onMain([this] { platform::post([this] { OpenedByRun(1); }); });
                  user.click({.tag = 202});  // the third choice
              }),
              0);
    EXPECT_THAT(opened_, ElementsAre("https://maker.example/software/rateit.html"));
    EXPECT_THAT(query_, testing::HasSubstr("&rating=3&"));
}
