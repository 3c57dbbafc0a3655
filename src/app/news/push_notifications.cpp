/*
 * Loads a list of messages, drops those not meant for this system and version, and offers one that
 * is due to the `show` callback. The load_ timer starts a thread for LoadList, which refreshes the
 * local copy of the list, fills notifications_ and only then starts next_. That timer runs
 * ShowNext, which starts it again until a message is shown. The message stays in current_ until a
 * command from ListCommands answers it; Remember then stores the answer in the settings, where
 * IsDue finds it.
 */
#include "app/news/push_notifications.h"

#include <algorithm>
#include <climits>
#include <ctime>

#include "app/news/update_check.h"
#include "app/program/web_links.h"
#include "corelib/files/file.h"
#include "corelib/files/path.h"
#include "corelib/os/folders.h"
#include "corelib/os/program.h"
#include "corelib/settings/settings.h"
#include "corelib/text/format.h"
#include "corelib/text/param_map.h"
#include "corelib/text/strings.h"
#include "net/http/client.h"

namespace {

enum Command { kFirstButton = 811, kSecondButton, kClose };

constexpr char kSection[] = "PushNotifications", kPolled[] = "Polled", kViewed[] = "Viewed",
               kRemindLater[] = "RemindLater";
constexpr int kSecondsBetweenPolls = 7 * 24 * 3600, kSecondsUntilReminder = 12 * 3600;
constexpr double kSecondsBetweenLooks = 60;
constexpr size_t kMostBytes = 259;  // of an id or a text
constexpr uint64_t kLargestList = 1 << 20;
constexpr int kRevision = 100'001;

constexpr std::string_view kKeys[] = {"id",       "os",        "osmin",  "osmax",      "appmin",
                                      "appmax",   "svnmin",    "svnmax", "datemin",    "datemax",
                                      "btn1act",  "btn2act",   "body",   "regdaysmin", "regdaysmax",
                                      "btn1data", "btn1label", "vital",  "btn2data",   "btn2label"};

// Both ends belong to the range, and a missing limit doesn't restrict it, apart from negative
// values.
bool IsInRange(const LParamMap& record, const std::string& key, int value) {
    return value >= record.GetInt(key + "min", 0) && value <= record.GetInt(key + "max", INT_MAX);
}

// "vital=a,b" lists the keys that a program must know to understand the record.
bool IsUnderstood(const LParamMap& record) {
    const std::string vital = record.GetString("vital");
    for (LCsvReader key(vital); !key.AtEnd() && !key.Field().empty(); key.NextField()) {
        // An unknown key matters only if the record has it: "vital=body,foo" rejects a record with
        // a "foo" and accepts one without it.
        if (record.Has(key.Field()) && !std::ranges::count(kKeys, key.Field())) return false;
    }
    return true;
}

// Each message has its own section, so its answer doesn't affect the others.
std::string SectionOf(const LPushNotificationData& notification) {
    return FormatString("%s/%U", kSection, notification.id);
}

std::string BuildListUrl() { return BuildMakerUrl(LMakerHost::Downloads, "/components/ru/notifications/morvane.txt"); }
std::string GetListPath() { return JoinPath(GetAppDataFolder(), "notifications-ru.txt"); }

// Downloads the list at most once a week. If that fails, the old list is kept.
void UpdateList(LTaskContext& task) {
    const LDateTime now = time(nullptr), polled = ReadSettingNumber(kSection, kPolled, 0);
    if (polled > 0 && now - polled <= kSecondsBetweenPolls) return;
    LHttpReply reply;
    const LHttpRequest request{.url = BuildListUrl(), .largestReply = kLargestList};
    // A cancelled download isn't noted, so the next start tries again. One that failed is noted
    // like a success and waits for the next week.
    if (LHttpClient().Download(task, request, GetListPath(), reply) == LResult::Cancelled) return;
    WriteSettingNumber(kSection, kPolled, now);
}

}  // namespace

std::optional<LPushNotificationData> ParseNotificationRecord(std::string_view line) {
    const LParamMap record(line);
    LPushNotificationData data{
        .id = record.GetString("id"),
        .body = std::string(CutText(record.GetString("body"), kMostBytes)),
        .from = ParseDateTime(record.GetString("datemin")),
        .until = ParseDateTime(record.GetString("datemax"), "23:59:59"),
    };
    const bool isForUs = record.GetString("os") != "win" && IsInRange(record, "os", kServedSystem) &&
                         IsInRange(record, "app", ParseVersion(kProgramVersion)) &&
                         IsInRange(record, "svn", kRevision) && IsUnderstood(record);
    // A long body is cut, but a long id is refused: cut ids could become equal, and their messages
    // would then share one section.
    if (!isForUs || data.id.empty() || data.id.size() > kMostBytes || data.body.empty()) return {};
    // Buttons without a title or with another action are left out. If "btn1" is dropped, "btn2"
    // becomes the button with index 0.
    for (const std::string name : {"btn1", "btn2"}) {
        const std::string action = record.GetString(name + "act"), page = record.GetString(name + "data");
        const std::string title(CutText(record.GetString(name + "label"), kMostBytes));
        if (title.empty()) continue;
        if (action == "webpage" && !page.empty()) data.buttons.push_back({title, page});
        if (action == "later") data.buttons.push_back({title, {}});
    }
    return data;
}

bool LPushNotificationData::IsDue(LDateTime now) const {
    const std::string section = SectionOf(*this);
    const int64_t putOff = ReadSettingNumber(section, kRemindLater, 0);
    // A message postponed at second 1000 is due again from 1000 + 43,200 = 44,200. One marked as
    // viewed doesn't come back.
    return now >= from && (!until || now <= until) && ReadSettingNumber(section, kViewed, 0) <= 0 &&
           (putOff <= 0 || now >= putOff + kSecondsUntilReminder);
}

void LPushNotificationClient::Start(double seconds) {
    if (ReadSettingInt("Settings", "Runs", 0) > 1 && !BuildListUrl().empty()) load_.start(seconds);
}

void LPushNotificationClient::Stop() {
    // Stopped before the thread is signalled, so that the timer can't start it afterwards.
    load_.stop();
    thread_.SignalStop();
    next_.stop();
}

void LPushNotificationClient::LoadList(LTaskContext& task) {
    UpdateList(task);
    LFile list;
    // Reads the local copy whatever became of the download, so an older list still serves without
    // a connection.
    if (!list.Open(GetListPath(), LFile::Read)) return;
    constexpr size_t kMostNotifications = 1000;
    for (std::string line; notifications_.size() < kMostNotifications && list.ReadLine(line);) {
        if (task.ShouldStop()) return;
        if (auto notification = ParseNotificationRecord(line)) notifications_.push_back(std::move(*notification));
    }
    // Started after the last change to notifications_, as ShowNext reads the list without a lock.
    if (!notifications_.empty()) next_.start(0);
}

// Tries again until a message could be shown: the user may be in a dialog or in another program.
void LPushNotificationClient::ShowNext() {
    const LDateTime now = time(nullptr);
    const auto next = std::ranges::find_if(notifications_, [&](const auto& each) { return each.IsDue(now); });
    // Keeps looking, because a message can become due while the program runs, when its first day
    // comes or its delay ends.
    if (next == notifications_.end()) return next_.start(kSecondsBetweenLooks);
    std::vector<LInfoBar::Button> buttons;
    for (const LPushNotificationData::Button& button : next->buttons) {
        // The size before the insertion is the index, so the commands are 811 and 812. A record
        // yields at most two buttons, so kClose isn't reached.
        buttons.push_back({button.title, kFirstButton + static_cast<int>(buttons.size())});
    }
    current_ = *next;
    if (!show(current_.body, buttons, kClose)) next_.start(kSecondsBetweenLooks);
}

void LPushNotificationClient::OnButton(size_t index) {
    if (index >= current_.buttons.size()) return;
    // Copied because Remember clears current_, and the address is still needed after that.
    const std::string page = current_.buttons[index].page;
    Remember(page.empty() ? kRemindLater : kViewed);
    if (!page.empty()) OpenForeignAddress(page);
}

void LPushNotificationClient::Remember(const char* answer) {
    // The id is empty before a message is shown and after it is answered, so a second answer
    // changes nothing.
    if (current_.id.empty()) return;
    const std::string section = SectionOf(current_);
    // Removes the earlier answer; otherwise the time of a postponement would remain beside the new
    // entry.
    DeleteSettingSection(section);
    WriteSettingNumber(section, answer, time(nullptr));
    current_ = {};
}

std::vector<MVCommand> LPushNotificationClient::ListCommands() {
    // The commands capture `this`, so the client has to outlive the table that holds them.
    return {{.id = kFirstButton,
             .lastId = kSecondButton,
             .run = [this](MVEditorSession&, int index) { OnButton(static_cast<size_t>(index)); }},
            {.id = kClose, .run = [this](MVEditorSession&) { Remember(kViewed); }}};
}
