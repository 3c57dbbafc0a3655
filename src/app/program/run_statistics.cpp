/*
 * Keeps counters and flags in the settings and decides at the end of a run which of the maker's
 * pages to open. RecordRunStatistics adds the duration first, then opens due pages and counts the
 * run at last. If the desktop session is ending, it only arranges an automatic start, and
 * ThankAfterLogIn opens the page in the next session and removes that start again.
 */
#include "app/program/run_statistics.h"

#include <ctime>

#include "app/page_queries.h"
#include "app/program/web_links.h"
#include "corelib/os/program.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "dialogs/command_link_dialog.h"
#include "platform/desktop.h"

namespace {

constexpr char kSettings[] = "Settings";

// A missing key reads as 0, so counters start at 0 and flags start unset.
int Read(const char* key) { return ReadSettingInt(kSettings, key, 0); }
void Add(const char* key, int64_t more) { WriteSettingNumber(kSettings, key, Read(key) + more); }

// Opens a page that the user hasn't asked for. Returns false, without a message, if it has no address or can't be
// opened.
bool OpenMakerPage(std::string page, const std::string& more = {}) {
    // Must come before the queries are appended, since they would make an empty address look
    // usable.
    if (page.empty()) return false;
    AppendReferralQuery(page);
    AppendUsageQuery(page);
    page += more;
    AppendRefData(page);
    return platform::openUrl(page);
}

std::string GetThanksPage() { return BuildMakerUrl(LMakerHost::Site, "/software/ru/thanks.html"); }

void OpenThanksPage() {
    // The flag is set only after the page has opened, so a failed attempt is repeated at the end
    // of a later run.
    if (!Read("Thanks") && OpenMakerPage(GetThanksPage())) WriteSetting(kSettings, "Thanks", "1");
}

// No page can open while the desktop session ends. Instead, the program starts once with the next session.
constexpr char kThanksAtLogIn[] = "MacLaunchAtLogin";

void ThankAtNextLogIn() {
    // If the program already starts with the session, nothing is arranged: ThankAfterLogIn would
    // otherwise remove a start that wasn't set here.
    if (Read("Thanks") || GetThanksPage().empty() || platform::isAutostart(GetExecutablePath())) return;
    if (platform::setAutostart(GetExecutablePath(), true)) WriteSetting(kSettings, kThanksAtLogIn, "1");
}

// Opens the page once after half a year, and again after a year.
void OpenLongTermThanksPage() {
    constexpr int kHalfYear = 180, kYear = 365;
    const int days = DaysSinceInstall(), thankedAt = Read("LongTermDays");
    // With nothing stored, day 200 passes the limit of 180 and stores 200. The next limit is 365,
    // and once 365 or more is stored, no page follows. A user first reached on day 400 sees just
    // one page.
    if (days < (thankedAt < kHalfYear ? kHalfYear : kYear) || thankedAt >= kYear) return;
    // The current run is added by hand, because CountRun comes later in RecordRunStatistics.
    if (OpenMakerPage(BuildMakerUrl(LMakerHost::Site, "/software/ru/thanksforusing.html"),
                      FormatString("&days=%d&runs=%d", days, Read("Runs") + 1))) {
        WriteSettingNumber(kSettings, "LongTermDays", days);
    }
}

void ShowRatingPrompt() {
    constexpr int kBest = 5000;
    std::string page = BuildMakerUrl(LMakerHost::Site, "/software/rateit.html");
    // Without a host there is nowhere to send the answer, so the user isn't asked.
    if (page.empty()) return;
    LCommandLinkDialog dialog{
        .title = "Поставить рейтинг Morvane",
        .message = "Нравится Morvane?",
        .choices = {{kBest, "Мне нравится", "Это очень хорошая программа"},
                    {kBest + 1, "Нормальная", "Сойдет"},
                    {kBest + 2, "Могло быть и лучше", "Пользоваться можно, но здесь есть, над чем поработать."},
                    {kBest + 3, "Не нравится", "Если вам не нравится Morvane"}}};
    const int choice = dialog.DoModal(nullptr);
    // The choices have the ids 5000 to 5003, and become the ratings 1 (best) to 4: for 5001 it is
    // 2. A smaller result means that the dialog was closed without a choice.
    if (choice < kBest) return;
    const auto read = [](const char* key) { return ReadSetting("Software", key); };
    AppendFormat(page,
                 "?software=Morvane&appname=%U&version=7.55&rating=%d&buyoffer=animation&os=Mac&lang=ru&appbits=64"
                 "&base=animation&domain=tessalysoftware",
                 "Morvane Редактор анимации", choice - kBest + 1);
    if (!read("Ref").empty()) page += "&ref=" + read("Ref");
    AppendMailAccount(page);
    AppendFormat(page, "&instby=%s&iid=%s", ReadSetting("Software", "InstalledBy", "dl"), read("IID"));
    if (!read("SVar").empty()) page += "&svar=" + read("SVar");
    AppendRefData(page);
    AppendUsageQuery(page);
    platform::openUrl(page);
}

// The prompt depends on the counter being exactly 9 after it was raised, so it comes up in one run
// and isn't repeated.
void CountRun() {
    constexpr int kRatedRun = 9;
    Add("Runs", 1);
    Add("RunsSinceLastInstall", 1);
    if (Read("Runs") == kRatedRun) ShowRatingPrompt();
}

}  // namespace

void RecordRunStatistics(LDateTime start, bool quiet) {
    const int64_t seconds = time(nullptr) - start;
    if (!Read("FirstRunDurationSeconds")) WriteSettingNumber(kSettings, "FirstRunDurationSeconds", seconds);
    // Rounds to the nearest minute: 29 seconds add 0, 30 add 1, and 90 add 2.
    Add("MinutesRunSinceLastInstall", (seconds + 30) / 60);
    // Returns before CountRun, so a run that ends with the session adds its minutes, but not to
    // the number of runs.
    if (quiet) return ThankAtNextLogIn();
    OpenLongTermThanksPage();
    OpenThanksPage();
    CountRun();
}

void ThankAfterLogIn() {
    if (!Read(kThanksAtLogIn)) return;
    if (platform::isAutostart(GetExecutablePath())) {
        OpenThanksPage();
        platform::setAutostart(GetExecutablePath(), false);
    }
    // Cleared even if the automatic start has been removed in the meantime; then no page opens.
    WriteSetting(kSettings, kThanksAtLogIn, "0");
}
